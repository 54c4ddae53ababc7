// A parameter that only names a picture.
#pragma once

#include <functional>

#include "DeviceModel/ValuelessParameter.h"

class CImageParameter : public CValuelessParameter {
public:
    CImageParameter(IVirtualMemory& memory, std::uint32_t id, const _bstr_t& name)
        : CValuelessParameter(KIND_IMAGE, memory, id, name) {}

    // A text key or a path.
    void SetImagePath(const _bstr_t& path) { ChangeAttribute(m_imagePath, path); }
    _bstr_t GetImagePath() const {
        CAutoLock lock(&m_memory.GetLock());
        return m_choose ? m_choose() : m_imagePath;
    }
    // For a picture that follows from values of the device. These grow old without notice, so it is chosen
    // anew for everybody who asks.
    void SetChoice(std::function<_bstr_t()> choose) { m_choose = std::move(choose); }
    // Pages are told when it is another one by now.
    void ChooseAgain() { SetImagePath(GetImagePath()); }

private:
    _bstr_t m_imagePath;
    std::function<_bstr_t()> m_choose;
};

// A parameter that only names a picture.
#pragma once

#include "DeviceModel/ValuelessParameter.h"

class CImageParameter : public CValuelessParameter {
public:
    CImageParameter(IVirtualMemory& memory, std::uint32_t id, const _bstr_t& name)
        : CValuelessParameter(KIND_IMAGE, memory, id, name) {}

    // A text key or a path.
    void SetImagePath(const _bstr_t& path) { ChangeAttribute(m_imagePath, path); }
    _bstr_t GetImagePath() const {
        CAutoLock lock(&m_memory.GetLock());
        return m_imagePath;
    }

private:
    _bstr_t m_imagePath;
};

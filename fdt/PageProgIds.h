// The user controls that show the pages, by ProgID.
#pragma once

#include "platform/BStr.h"

inline constexpr const OLECHAR* OFFLINE_PAGE = u"CorvaneFFOffline.UICtrl";
inline constexpr const OLECHAR* ONLINE_PAGE = u"CorvaneFFOnline.UICtrl";
inline constexpr const OLECHAR* OBSERVE_PAGE = u"Marrowby11.UICtrl";
inline constexpr const OLECHAR* ABOUT_PAGE = u"Fenwold11.UICtrl";
inline constexpr const OLECHAR* EXPLORER_PAGE = u"Ombrelle.ExplorerView";

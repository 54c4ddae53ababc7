// What user controls ask for with IParameterAccess::ManageEditSession. They know the numbers; those that are
// missing mean nothing.
#pragma once

#include <cstdint>

enum EditSessionKind : std::int32_t {
    EDIT_PREPARE_ONLINE = 0,
    EDIT_CONSISTENCY = 1,
    EDIT_APPLY = 2,
    EDIT_DISCARD = 3,
    EDIT_READ_PARAMETER = 4,
    EDIT_WRITE_PARAMETER = 5,
    EDIT_CANCEL_READS = 6,
    EDIT_CANCEL_WRITES = 7,
    EDIT_PRINT = 8,
    EDIT_USER_DOCUMENTATION = 9,
    EDIT_PRE_EDIT_ACTION = 12,
    EDIT_POST_EDIT_ACTION = 13,
    EDIT_CLOSING = 14,
    EDIT_APPLY_VALUE = 15,
    EDIT_NAVIGATION_LAYOUT = 16,
    EDIT_SM_IDENTIFY = 18,
    EDIT_SM_FIND_TAG = 19,
    EDIT_FMS_STATUS = 20,
    EDIT_FMS_GET_OD = 21,
    EDIT_FMS_IDENTIFY = 22,
    EDIT_READ_VIEW = 23,
    EDIT_READ_BUS_INFORMATION = 24,
    EDIT_WRITE_ARRAY_ELEMENT = 25,
};

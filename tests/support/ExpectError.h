// Expects the statement to throw the system's exception with this code and these details.
#pragma once

#include <gtest/gtest.h>

#include "foundation/Exception.h"

#define EXPECT_ERROR(statement, code, details)           \
    try {                                                \
        statement;                                       \
        ADD_FAILURE() << #statement " throws nothing";   \
    } catch (const CBaseException& error) {              \
        EXPECT_EQ(error.GetCode(), code) << #statement;  \
        EXPECT_EQ(error.GetDetails(), _bstr_t(details)); \
    }

// A module that serves no class and only brings its type library. Its own source file defines the resources;
// TypeLibraryServer.cpp exports what every such module does.
#pragma once

#include "platform/ModuleResources.h"

extern const ModuleResources resources;

template <class... Interfaces>
TypeLibraryDescription DescribeInterfaces(const TypeLibraryId& id, const _bstr_t& name, const _bstr_t& help) {
    return {id, 0, name, help, {DescribeInterfaceType(DescriptionOf<Interfaces>(), {})...}};
}

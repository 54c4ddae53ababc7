/*
 * Follows COM objects from creation to destruction, alone and as part of an outer object. CPart
 * counts its final releases in a global, and the module's own count, asked through
 * CanUnloadModule, tells whether an object is left. The fixture resets the globals before each
 * test and expects afterwards that nothing holds the module.
 */
#include "platform/ComObject.h"

#include <gtest/gtest.h>

namespace {

struct IFirst : IUnknown {
    static constexpr IID iid = "A1B2C3D4-0000-4000-8000-000000000001"_guid;
    virtual int First() = 0;
};
struct ISecond : IUnknown {
    static constexpr IID iid = "A1B2C3D4-0000-4000-8000-000000000002"_guid;
    virtual int Second() = 0;
};
struct IThird : ISecond {
    static constexpr IID iid = "A1B2C3D4-0000-4000-8000-000000000003"_guid;
};

int releases = 0;
HRESULT constructed = S_OK;

// ISecond is reached through IThird, which derives from it, so the map says which base answers for
// it.
class CPart : public ComObjectRoot, public IFirst, public IThird {
public:
    using Interfaces = InterfaceMap<IFirst, AnsweredBy<ISecond, IThird>, IThird>;

    ~CPart() { EXPECT_EQ(S_FALSE, CanUnloadModule()) << "its own code still runs"; }
    // Gives back a reference to itself, which must not end the new object.
    HRESULT FinalConstruct() {
        const ComPtr<IFirst> self(this);
        return constructed;
    }
    void FinalRelease() {
        ++releases;
        // Takes and gives back a reference during the end, which must not start the destruction a
        // second time. The count of releases would show it.
        const ComPtr<IUnknown> last = GetControllingUnknown();
    }
    int First() override { return 1; }
    int Second() override { return 2; }
};

// Answers for IUnknown itself and passes other questions to the part. Release only counts, because
// the object lives on the stack.
class Outer : public IUnknown {
public:
    HRESULT QueryInterface(const IID& iid, void** object) override {
        if (iid != IUnknown::iid)
            return part->QueryInterface(iid, object);
        AddRef();
        *object = this;
        return S_OK;
    }
    ULONG AddRef() override { return ++references; }
    ULONG Release() override { return --references; }

    ComPtr<IUnknown> part;
    ULONG references = 1;
};

class ComObjects : public testing::Test {
protected:
    ComObjects() {
        releases = 0;
        constructed = S_OK;
    }
    ~ComObjects() override { EXPECT_EQ(S_OK, CanUnloadModule()); }
};

}  // namespace

TEST_F(ComObjects, AnswerTheInterfacesOfTheirMap) {
    ComPtr<IFirst> first;
    ASSERT_EQ(S_OK, CreateComObject<CPart>(nullptr, IFirst::iid, first.OutVoid()));
    const auto second = first.Query<ISecond>();
    EXPECT_EQ(2, second->Second());
    // Both interfaces share one base, so the pointers are equal.
    EXPECT_EQ(static_cast<void*>(second.Get()), static_cast<void*>(first.Query<IThird>().Get()));
    // COM recognises an object by its IUnknown, which must be the same from whichever interface it
    // is asked.
    EXPECT_EQ(first.Query<IUnknown>(), second.Query<IUnknown>());
    EXPECT_EQ(nullptr, first.Query<IClassFactory>());
    EXPECT_EQ(S_FALSE, CanUnloadModule());
    EXPECT_EQ(0, releases);
    first.Reset();
}

TEST_F(ComObjects, AsAPartBelongToTheOuterObject) {
    Outer outer;
    void* refused = &outer;
    // A part may only be created through IUnknown, since the outer object needs the one interface
    // that is not passed on to itself.
    EXPECT_EQ(CLASS_E_NOAGGREGATION, CreateComObject<CPart>(&outer, IFirst::iid, &refused));
    EXPECT_EQ(nullptr, refused);

    ASSERT_EQ(S_OK, CreateComObject<CPart>(&outer, IUnknown::iid, outer.part.OutVoid()));
    // The part does not count its pointer to the outer object. Otherwise the two would keep each
    // other alive.
    EXPECT_EQ(1u, outer.references);
    {
        const auto first = outer.part.Query<IFirst>();
        // Other interfaces of the part count on the outer object.
        EXPECT_EQ(2u, outer.references);
        EXPECT_EQ(&outer, first.Query<IUnknown>().Get());
        EXPECT_EQ(2, first.Query<ISecond>()->Second());
    }
    EXPECT_EQ(0, releases);
    outer.part.Reset();
    EXPECT_EQ(1, releases);
}

TEST_F(ComObjects, AreDestroyedWhenTheirFinalConstructionFails) {
    constructed = E_FAIL;
    void* object = nullptr;
    EXPECT_EQ(E_FAIL, CreateComObject<CPart>(nullptr, IFirst::iid, &object));
    EXPECT_EQ(nullptr, object);
    // The final release also runs for an object whose final construction failed.
    EXPECT_EQ(1, releases);
    EXPECT_THROW(MakeComObject<CPart>(), _com_error);
    EXPECT_EQ(2, releases);
}

TEST_F(ComObjects, AreDestroyedWhenTheAskedInterfaceIsMissing) {
    void* object = nullptr;
    EXPECT_EQ(E_NOINTERFACE, CreateComObject<CPart>(nullptr, IClassFactory::iid, &object));
    // The object was complete before the question failed, so it has to be ended again.
    EXPECT_EQ(1, releases);
}

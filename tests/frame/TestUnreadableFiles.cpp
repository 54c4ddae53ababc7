// Files beside the library that cannot be read for a moment: a virus scanner or an update holds them.
#include "tests/support/InstalledCopy.h"
#include "tests/support/InstalledDtm.h"

namespace {

class UnreadableFiles : InstalledCopy, public InstalledDtm {
protected:
    UnreadableFiles() : InstalledDtm(installation.DrivePath()) {}

    std::filesystem::path Installed(const char* file) const { return installation.Path() / file; }
};

}  // namespace

TEST_F(UnreadableFiles, AreReadAgainWhenTheDtmNeedsThem) {
    const ComPtr<IDtm> intact = CreateConfigured();
    const _bstr_t expected = GetParameters(intact)->xml();
    for (const char* file : {"XML/DTMInfo.xml", "XML/FdtFFH1ManagementTemplate.xml"}) {
        const std::filesystem::path held = Installed("held");
        std::filesystem::rename(Installed(file), held);
        ComPtr<IDtm> dtm = CreateInFrame();
        std::filesystem::rename(held, Installed(file));
        EXPECT_TRUE(Ask(*dtm, &IDtm::InitNew, GetDeviceType(dtm)).value) << file;
        EXPECT_TRUE(Configure(dtm, u"planningEngineer"));
        EXPECT_EQ(expected, GetParameters(dtm)->xml()) << file;
        EXPECT_TRUE(Ask(*dtm, &IDtm::PrepareToRelease).value);
    }
    EXPECT_TRUE(Ask(*intact, &IDtm::PrepareToRelease).value);
}

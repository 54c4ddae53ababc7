// Files beside the library that cannot be read for a moment: a virus scanner or an update holds them.
#include "tests/support/InstalledCopy.h"
#include "tests/support/InstalledDtm.h"

namespace {

class UnreadableFiles : protected InstalledCopy, public InstalledDtm {
protected:
    // Base classes are constructed in the order in which they are listed, so the copy exists when
    // its path is passed on here. Exchanging the two would use it before its construction.
    UnreadableFiles() : InstalledDtm(installation.DrivePath()) {}

    std::filesystem::path Installed(const char* file) const { return installation.Path() / file; }
};

}  // namespace

TEST_F(UnreadableFiles, AreReadAgainWhenTheDtmNeedsThem) {
    const ComPtr<IDtm> intact = CreateConfigured();
    const _bstr_t expected = GetParameters(intact)->xml();
    for (const char* file : {"XML/DTMInfo.xml", "XML/FdtFFH1ManagementTemplate.xml"}) {
        const std::filesystem::path held = Installed("held");
        // The file is away only while the DTM is created and is back before InitNew. A failed
        // first attempt must not be remembered, so the parameters have to equal those of the
        // intact DTM.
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

// A transfer that reaches no setting would seem to have succeeded.
TEST_F(UnreadableFiles, NeedTheBlocksWithTheSettingsOfTheValve) {
    constexpr const char* file = "CFF/ValveActuator.cff";
    const std::string capabilities = installation.Read(file);
    for (const std::string block : {"Resource Block]", "Transducer Block 1]"}) {
        std::string others = capabilities;
        // Replaces one letter, so "Resource Block]" becomes "Former resource Block]" and is no
        // longer found. Each round starts from the intact text and lacks just one block, for which
        // InitNew has to fail.
        others.replace(others.find(block), 1, "Former r");
        installation.Write(file, others);
        const ComPtr<IDtm> dtm = CreateInFrame();
        EXPECT_FALSE(Ask(*dtm, &IDtm::InitNew, GetDeviceType(dtm)).value) << block;
        EXPECT_TRUE(Ask(*dtm, &IDtm::PrepareToRelease).value);
    }
}

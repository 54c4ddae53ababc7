/*
 * Checks the binary storage of values. CStreamWrapper reads and writes numbers, texts and variants
 * on a COM stream, CopyStream moves bytes between streams, and CRepository saves its items through
 * the wrapper and loads them again. Helpers build streams from byte strings and turn exceptions
 * into short texts that can be compared. Reads and writes that fail or move too few bytes must end
 * in an error, and damaged input must be refused without huge allocations.
 */
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <random>

#include "foundation/Conversions.h"
#include "foundation/Exception.h"
#include "foundation/Repository.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/FaultyStream.h"

namespace {

using namespace std::string_literals;

// The error code and details of what the action throws; "0" when nothing is.
template <class Action>
_bstr_t Failure(Action action) {
    try {
        action();
        return u"0";
    } catch (const CBaseException& error) {
        // An error without details leaves the blank at the end, as in "528 " below.
        return CConversions::to_string(error.GetCode()) + u" " + error.GetDetails();
    } catch (const _com_error& error) {
        return CConversions::to_string(error.Error());
    }
}

long PeakMemoryInMegabytes() {
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    // Linux reports this value in kilobytes. It is the peak of the whole process, so memory used
    // by earlier tests counts too.
    return usage.ru_maxrss / 1024;
}

CStreamWrapper Wrap(std::string_view bytes) {
    return CStreamWrapper(CreateStreamWith(bytes));
}

TEST(StreamWrapper, ReportsStreamErrorsWithTheirResult) {
    CStreamWrapper none(nullptr);
    EXPECT_EQ(Failure([&] { none.ReadDWORD(); }), u"528 ");
    EXPECT_EQ(Failure([&] { none.WriteString(u"x"); }), u"528 ");
    // -2147024809 is E_INVALIDARG, the HRESULT that the failing call gave.
    EXPECT_EQ(Failure([&] { none.ReadVariant(); }), u"522 -2147024809");
    EXPECT_EQ(Failure([&] { none.ResetSeekPointer(); }), CConversions::to_string(E_POINTER));
    // The 1 is S_FALSE. It stands for a read that ended early, whether nothing or three of the
    // four bytes were there.
    EXPECT_EQ(Failure([&] { Wrap("").ReadDWORD(); }), u"522 1");
    EXPECT_EQ(Failure([&] { Wrap("abc").ReadDWORD(); }), u"522 1");
    // This stream moves three bytes and still reports S_OK, so the wrapper has to compare the
    // count and cannot rely on the result alone.
    CStreamWrapper hiding(CreateFaultyStream(CreateStreamWith("abcd"), {3, S_OK}, {3, S_OK}));
    EXPECT_EQ(Failure([&] { hiding.ReadDWORD(); }), u"522 1");
    EXPECT_EQ(Failure([&] { hiding.WriteDWORD(1); }), u"522 1");
}

TEST(StreamWrapper, RemembersItsPosition) {
    // The s suffix keeps the zero bytes; a plain literal would end at the first of them.
    CStreamWrapper stream = Wrap("\1\0\0\0\2\0\0\0"s);
    EXPECT_EQ(stream.ReadDWORD(), 1u);
    EXPECT_EQ(stream.StoreSeekPointer(), 4u);
    EXPECT_EQ(stream.ReadDWORD(), 2u);
    // Both numbers have been read, so this is 8, while the stored position is still 4 and leads
    // back to the second number.
    EXPECT_EQ(stream.GetOwnDataSizeInBytes(), 8u);
    stream.RestoreSeekPointer();
    EXPECT_EQ(stream.ReadDWORD(), 2u);
}

TEST(StreamWrapper, FindsWhereTheDataBegin) {
    const struct {
        std::int64_t position;
        DWORD found;
        // A stream at its start is taken without a word. One in the middle keeps its position with
        // one warning; one at its end, 8 of 8 bytes, goes back to 0 with two.
        std::size_t warnings;
    } cases[] = {{0, 0, 0}, {4, 4, 1}, {8, 0, 2}};
    for (const auto& [position, found, warnings] : cases) {
        const CapturedLog log;
        const auto content = CreateStreamWith("12345678");
        content->Seek(position, STREAM_SEEK_SET, nullptr);
        CStreamWrapper stream(content);
        stream.FindInitialReadPosition();
        EXPECT_EQ(stream.GetOwnDataSizeInBytes(), found);
        EXPECT_EQ(log.Records().size(), warnings);
    }
}

TEST(StreamWrapper, VariantsComeBackAsTheyWere) {
    _variant_t date(41000.25);
    // A date is stored as a double, so changing the type is enough to turn the number into one.
    date.vt = VT_DATE;
    _variant_t byte(0xAB);
    byte.vt = VT_UI1;
    const struct {
        _variant_t value;
        std::string bytes;
    } cases[] = {
        {_variant_t(true), "\x0B\0\xFF\xFF"s},
        {byte, "\x11\0\xAB"s},
        {date, "\7\0\0\0\0\0\x08\x05\xE4\x40"s},
        {u"x", "\x08\0\4\0\0\0x\0\0\0"s},
        {u"", "\x08\0\2\0\0\0\0\0"s},
        {_variant_t(), "\0\0\2\0\0\0\0\0"s},
        {_variant_t(static_cast<IUnknown*>(nullptr)), "\x0D\0"s + std::string(16, '\0')},
    };
    for (const auto& [value, bytes] : cases) {
        const auto content = CreateStreamWith("");
        CStreamWrapper stream(content);
        stream.WriteVariant(value);
        EXPECT_EQ(ReadWholeStream(content), bytes) << value.vt;
        stream.ResetSeekPointer();
        const _variant_t back = stream.ReadVariant();
        // Written behind the first copy. The bytes appear twice only if reading gave the same type
        // and value back and stopped exactly at the end.
        stream.WriteVariant(back);
        EXPECT_EQ(ReadWholeStream(content), bytes + bytes) << value.vt;
    }
}

TEST(StreamWrapper, DamagedVariantsAreRefused) {
    const std::string damaged[] = {
        "\3"s,
        "\3\0\1\0"s,                        // cut off
        "\x08\0\xFE\xFF\xFF\xFFx\0"s,       // negative size
        "\x08\0\3\0\0\0x\0\0"s,             // odd size
        "\x08\0\2\0\0\0x\0"s,               // no terminator
        "\x0D\0"s + std::string(16, '\1'),  // an object of a class that the stream names
        "\x09\0\0\0"s,
        "\x0C\0\4\0\0\0x\0\0\0"s,  // a type that no text converts to
    };
    // The details differ from row to row, so just the code is compared. The difference of the
    // addresses names the row that failed.
    for (const std::string& bytes : damaged)
        EXPECT_EQ(Failure([&] { Wrap(bytes).ReadVariant(); }).str().substr(0, 4), u"522 ")
            << &bytes - damaged;
    // A null variant is refused when it is written, with the same code.
    EXPECT_EQ(Failure([] { Wrap("").WriteVariant(_variant_t::Null()); }).str().substr(0, 4), u"522 ");
}

TEST(CopyStream, CopiesEverythingOrFails) {
    const std::string content(200000, 'x');
    const auto copy = [&](StreamFault reading, StreamFault writing) {
        const auto target = CreateStreamWith("");
        // Reading and writing can fail separately: each fault gives the number of bytes that still
        // pass and the result reported then.
        CopyStream(CreateFaultyStream(CreateStreamWith(content), reading),
                   CreateFaultyStream(target, {}, writing), static_cast<DWORD>(content.size()));
        // Comparing inside EXPECT_TRUE keeps a failure from printing 200000 characters.
        EXPECT_TRUE(ReadWholeStream(target) == content);
    };
    EXPECT_EQ(Failure([&] { copy({}, {}); }), u"0");
    // A single missing byte must be noticed on either side, although the stream reports success.
    EXPECT_EQ(Failure([&] { copy({199999, S_OK}, {}); }), u"522 1");
    EXPECT_EQ(Failure([&] { copy({}, {199999, S_OK}); }), u"522 1");
    // A real error keeps its own result: -2147024891 is E_ACCESSDENIED.
    EXPECT_EQ(Failure([&] { copy({}, {150000, E_ACCESSDENIED}); }), u"522 -2147024891");
    // A size far beyond the two bytes that exist must end as a short read.
    EXPECT_EQ(Failure([&] { CopyStream(CreateStreamWith("ab"), CreateStreamWith(""), 0xFFFFFFFF); }),
              u"522 1");
}

TEST(Repository, IsStoredInKeyOrder) {
    CRepository repository;
    // Set in the order B, A, but stored as A, B.
    repository.SetItem(u"B", 2);
    repository.SetItem(u"A", u"x");
    const auto content = CreateStreamWith("");
    CStreamWrapper stream(content);
    repository.Save(stream);
    // The number of items comes first, then key and variant in turn. A key is stored with its size
    // in bytes but without a terminator, so "A" takes 2, whereas the text in a variant includes
    // its own.
    EXPECT_EQ(ReadWholeStream(content),
              "\2\0\0\0"
              "\2\0\0\0A\0\x08\0\4\0\0\0x\0\0\0"
              "\2\0\0\0B\0\3\0\2\0\0\0"s);
    // Saving does not clear the mark for changes; loading, below, does.
    EXPECT_TRUE(repository.IsDirty());

    CRepository loaded;
    // Load adds to what is there: C survives beside the loaded A and B.
    loaded.SetItem(u"C", 3);
    stream.ResetSeekPointer();
    loaded.Load(stream);
    EXPECT_FALSE(loaded.IsDirty());
    EXPECT_EQ(loaded.GetItem(u"A").ToText(), u"x");
    EXPECT_EQ(loaded.GetItem(u"B").lVal, 2);
    EXPECT_EQ(loaded.GetItem(u"C").lVal, 3);
    EXPECT_THROW(loaded.GetItem(u"D"), CTextException);
}

// Damaged project files end in an error, never in a crash or a huge allocation.
TEST(Repository, SurvivesDamagedStreams) {
    CRepository repository;
    repository.SetItem(u"text", std::u16string(50, u'x').c_str());
    repository.SetItem(u"number", 1.5);
    repository.SetItem(u"object", static_cast<IUnknown*>(nullptr));
    const auto content = CreateStreamWith("");
    CStreamWrapper stream(content);
    repository.Save(stream);
    const std::string sound = ReadWholeStream(content);
    // The fixed seed makes a failing round repeatable.
    std::mt19937 random(20240229);
    int refused = 0;
    for (int round = 0; round < 5000; ++round) {
        // About a quarter of the rounds cut the stream short; up to three bytes are then replaced.
        std::string damaged = sound.substr(0, random() % 4 == 0 ? random() % sound.size() : sound.size());
        for (std::size_t i = random() % 4; i != 0 && !damaged.empty(); --i)
            damaged[random() % damaged.size()] = static_cast<char>(random());
        // Damage inside a text may still load, so a round without an error is fine. Other
        // exceptions, such as std::bad_alloc, are not caught here and fail the test.
        try {
            CRepository loaded;
            CStreamWrapper reader = Wrap(damaged);
            loaded.Load(reader);
        } catch (const CBaseException&) {
            ++refused;
        } catch (const CTextException&) {
            ++refused;
        }
    }
    // Shows that the damage really reached the checks and was not harmless in each round.
    EXPECT_GT(refused, 0);
    // A damaged length that was used for an allocation before being compared with the stream would
    // push the peak over this bound.
    EXPECT_LT(PeakMemoryInMegabytes(), 1000);
}

}  // namespace

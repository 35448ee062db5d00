/*
 * Pins down the one accepted form of a patch manifest, and which paths count as code. Member and
 * List build JSON from raw pieces, Read parses it and turns success or refusal into one line of
 * text, and the tables compare that line. Messages with positions depend on the exact text that
 * List builds, so changing its layout moves them.
 */
using System.Text;
using Tq5.Security;

namespace Security.Tests;

public sealed class PatchManifestTests {
    /// <summary>
    /// 64 lower-case digits, as the parser wants; the final letter gives the upper-case test
    /// something to change.
    /// </summary>
    static readonly string digest = new string('0', 63) + "a";

    /// <summary>
    /// Size is inserted as text, not as a number, so that malformed forms such as 01 or -1 can be
    /// written.
    /// </summary>
    static string Member(string path, string size = "1") => $$"""{"path":"{{path}}","size":{{size}},"sha256":"{{digest}}"}""";
    static string List(string members, string version = "1.1.3", string patch = "3") =>
        $$"""{"schema":"tq5-android-patch-manifest/v1","version":"{{version}}","patch":{{patch}},"members":[{{members}}]}""";

    /// <summary>
    /// Gives the patch and the paths, or the message of the refusal. Latin1 turns each character up
    /// to 0xff into one byte, which lets a case spell out a byte order mark. Other exceptions pass
    /// through and fail the test.
    /// </summary>
    static string Read(string json) {
        try {
            var manifest = PatchManifestParser.Parse(Encoding.Latin1.GetBytes(json));
            return $"{manifest.Patch}: {string.Join(' ', manifest.Members.Select(static member => member.Path))}";
        } catch (PatchManifestException e) { return e.Message; }
    }

    /// <summary>
    /// Version.txt is reserved only at the top, in any case, but names ending in .tmp also in
    /// subfolders. A part suffix needs digits to the end and a name before it: b.part12 is refused,
    /// while b.part, b.part1x and .part3 pass.
    /// </summary>
    [Theory]
    [InlineData("a.lua", "3: a.lua")]
    [InlineData("sub/Version.txt", "3: sub/Version.txt")]
    [InlineData("a/b.part", "3: a/b.part")]
    [InlineData("a/b.part1x", "3: a/b.part1x")]
    [InlineData(".part3", "3: .part3")]
    [InlineData("", "MemberPathInvalid: length")]
    [InlineData("a b", "MemberPathInvalid: character in a b")]
    [InlineData("C:/a", "MemberPathInvalid: character in C:/a")]
    [InlineData("a/../b", "MemberPathInvalid: segment in a/../b")]
    [InlineData("/a", "MemberPathInvalid: segment in /a")]
    [InlineData("a//b", "MemberPathInvalid: segment in a//b")]
    [InlineData("Version.txt.", "MemberPathInvalid: segment in Version.txt.")]
    [InlineData("version.TXT", "MemberReserved: version.TXT")]
    [InlineData("sub/x.tmp", "MemberReserved: sub/x.tmp")]
    [InlineData("a/b.part12", "MemberReserved: a/b.part12")]
    [InlineData("TQ5-patch-manifest.sig", "MemberReserved: TQ5-patch-manifest.sig")]
    public void Names_stay_in_the_folder_and_off_the_records(string path, string result) => Assert.Equal(result, Read(List(Member(path))));

    /// <summary>
    /// Positions count bytes from 0. An empty list opens its bracket at 80, so its content starts
    /// at 81, and a member "a" has its size 19 further on, at 100. Blanks and \n may stand between
    /// tokens, tabs and \r may not. Paths must rise strictly in ordinal order, so an equal
    /// neighbour is an order fault; names differing only in case are duplicates even with another
    /// between them, as in B, C, b.
    /// </summary>
    public static TheoryData<string, string> Lists => new() {
        { List(""), "3: " },
        { List(Member("a") + "\n , " + Member("b")), "3: a b" },
        { List(Member("a", "4294967295")), "3: a" },
        { List(Member("a", "4294967296")), "JsonInvalid: size a" },
        { List(Member("a", "01")), "JsonInvalid: leading zero at 100" },
        { List(Member("a", "1234567890123456")), "JsonInvalid: integer too long at 100" },
        { List(Member("a", "-1")), "JsonInvalid: expected integer at 100" },
        { List(Member("a")).Replace("000a", "000A"), "JsonInvalid: sha256 a" },
        { List(Member("b") + "," + Member("a")), "MemberOrder: a" },
        { List(Member("a") + "," + Member("a")), "MemberOrder: a" },
        { List(Member("a/B.lua") + "," + Member("a/b.lua")), "MemberDuplicate: a/b.lua" },
        { List(Member("B") + "," + Member("C") + "," + Member("b")), "MemberDuplicate: b" },
        { List("", "1.1.03"), "VersionInvalid: 1.1.03" },
        { List("", "1.1.0", "0"), "VersionInvalid: patch field 0 vs version 1.1.0" },
        { List("", "1.1.3", "4"), "VersionInvalid: patch field 4 vs version 1.1.3" },
        { List("").Replace("/v1", "/v2"), "SchemaMismatch: tq5-android-patch-manifest/v2" },
        { List("").Replace("\"version\"", "\"patch\""), "JsonInvalid: expected key version got patch" },
        { List("") + " x", "JsonInvalid: trailing data at 84" },
        { List("")[..^1], "JsonInvalid: expected '}' at 82" },
        { List("").Replace("1.1.3", "1\\u002e1.3"), "JsonInvalid: escape or control in string at 54" },
        { List("\t"), "JsonInvalid: byte 0x09 at 81" },
        { List("\r\n"), "JsonInvalid: byte 0x0d at 81" },
        { "\u00ef\u00bb\u00bf" + List(""), "JsonInvalid: BOM" },
        { "", "JsonInvalid: expected '{' at 0" }
    };

    [Theory]
    [MemberData(nameof(Lists))]
    public void A_list_has_one_valid_form(string json, string result) => Assert.Equal(result, Read(json));

    /// <summary>
    /// Code is the default: a path escapes it only by a known bundle ending, in any case, so an
    /// unfamiliar suffix such as .korean counts as code. The LuaOverride folder makes even a bundle
    /// code.
    /// </summary>
    [Theory]
    [InlineData("x.BUNDLE", false)]
    [InlineData("3f/3fac7ff7.bundle.pc_hd", false)]
    [InlineData("3f/3fac7ff7.bundle.lua", true)]
    [InlineData("3f/town.bundle.korean", true)]
    [InlineData("3f/3fac7ff7.bundle.so.1", true)]
    [InlineData("LuaOverride/x.bundle", true)]
    [InlineData("a/tables.bytes", true)]
    [InlineData("", false)]
    public void All_but_bundles_counts_as_code(string path, bool isCode) => Assert.Equal(isCode, PatchPathRules.IsCodeKind(path));
}

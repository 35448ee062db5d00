/*
 * Reads, packs, prints and compares program versions. Channel is the highest group of the packed
 * number, followed by MajorVersion, CurCode and PatchVersion; GetVersionInteger builds it and
 * Parse takes it apart. Dotted text goes in through the string constructor, packed text through
 * ConvertNumVersion and then Parse. The comparison operators work on the packed number, whereas
 * Equals and GetHashCode take in LuaHotfixVer too, so == can be true where Equals is false.
 */
using System.Globalization;

namespace Vexmoor;

/// <summary>
/// A version of five numbers, written a.b.c.d.e. Versions are ordered by their packed number: six digits each of the first
/// four, read as one. The script hotfix, the fifth, counts for <see cref="Equals(AppVersion)"/> only.
/// </summary>
public readonly struct AppVersion : IEquatable<AppVersion>, IComparable<AppVersion> {
    public const int singleMaxNum = 6, versionNum = 4;
    /// <summary>
    /// Ten to the power of singleMaxNum. Change both together, or packed numbers and padded text
    /// stop agreeing.
    /// </summary>
    const uint GroupSize = 1_000_000;

    public readonly uint Channel, MajorVersion, CurCode, PatchVersion, LuaHotfixVer;

    /// <summary>
    /// The channel comes last here, though it stands first in text and in the packed number.
    /// </summary>
    public AppVersion(uint majorVersion, uint curCode, uint patchVersion, uint luaHotfixVer, uint channel) {
        Channel = channel;
        MajorVersion = majorVersion;
        CurCode = curCode;
        PatchVersion = patchVersion;
        LuaHotfixVer = luaHotfixVer;
    }

    /// <summary>From dotted text; what is missing or no number is 0.</summary>
    public AppVersion(string? version) {
        // Pieces are read by place, so "3.4" is channel 3 and major 4, and "1.x.3" gives 1, 0, 3,
        // 0, 0. A sixth piece is ignored.
        string[] pieces = (version ?? "").Split('.');
        Channel = Number(0);
        MajorVersion = Number(1);
        CurCode = Number(2);
        PatchVersion = Number(3);
        LuaHotfixVer = Number(4);

        uint Number(int piece) =>
            piece < pieces.Length && uint.TryParse(pieces[piece], NumberStyles.Integer, CultureInfo.InvariantCulture, out uint number) ? number : 0;
    }

    /// <summary>From a packed number; digits above the fourth group are dropped.</summary>
    public static AppVersion Parse(decimal version) {
        version = Math.Max(0, decimal.Truncate(version));
        // The order of these calls matters, as each cuts the lowest six digits off version:
        // 1000002000003000004 gives patch 4, code 3, major 2 and channel 1.
        uint patch = NextGroup(), code = NextGroup(), major = NextGroup(), channel = NextGroup();
        return new AppVersion(major, code, patch, 0, channel);

        uint NextGroup() {
            uint group = (uint)(version % GroupSize);
            version = decimal.Truncate(version / GroupSize);
            return group;
        }
    }

    /// <summary>Six digits for each number and at least four numbers: "1.2.3.4" gives "000001.000002.000003.000004".</summary>
    public static string GetStandardStrVersion(string buildVer) {
        string[] pieces = buildVer.Split('.');
        // Missing numbers are filled in front, unlike in the constructor: "3.4" gives
        // "000000.000000.000003.000004". A piece that is too long keeps its last six characters.
        var missing = Enumerable.Repeat("", Math.Max(0, versionNum - pieces.Length));
        return string.Join('.', missing.Concat(pieces).Select(piece => piece[Math.Max(0, piece.Length - singleMaxNum)..].PadLeft(singleMaxNum, '0')));
    }

    public static decimal ConvertNumVersion(string ver) =>
        decimal.TryParse(ver, NumberStyles.AllowLeadingWhite | NumberStyles.AllowTrailingWhite, CultureInfo.InvariantCulture, out decimal number) ? number : 0;

    public string GetShowVersion() => $"{Channel}.{MajorVersion}.{CurCode}.{PatchVersion}";
    public string GetCurVersion() => GetShowVersion();
    public string GetCodeVersion() => $"{Channel}.{MajorVersion}.{CurCode}.0";
    public string GetMainVersion() => Channel.ToString(CultureInfo.InvariantCulture);

    /// <summary>
    /// The cast makes the sum decimal, which holds all 24 digits exactly; in uint the first product
    /// would overflow above channel 4294. Numbers must stay below 1000000, which itself packs as 0.
    /// </summary>
    public decimal GetVersionInteger() =>
        ((Channel % GroupSize * (decimal)GroupSize + MajorVersion % GroupSize) * GroupSize + CurCode % GroupSize) * GroupSize + PatchVersion % GroupSize;

    /// <summary>The packed number as text, the form that manifests keep.</summary>
    public override string ToString() => GetVersionInteger().ToString(CultureInfo.InvariantCulture);

    public int CompareTo(AppVersion other) => GetVersionInteger().CompareTo(other.GetVersionInteger());
    public static bool operator <(AppVersion a, AppVersion b) => a.CompareTo(b) < 0;
    public static bool operator >(AppVersion a, AppVersion b) => a.CompareTo(b) > 0;
    public static bool operator <=(AppVersion a, AppVersion b) => a.CompareTo(b) <= 0;
    public static bool operator >=(AppVersion a, AppVersion b) => a.CompareTo(b) >= 0;
    public static bool operator ==(AppVersion a, AppVersion b) => a.CompareTo(b) == 0;
    public static bool operator !=(AppVersion a, AppVersion b) => a.CompareTo(b) != 0;

    public bool Equals(AppVersion other) =>
        Channel == other.Channel && MajorVersion == other.MajorVersion && CurCode == other.CurCode
        && PatchVersion == other.PatchVersion && LuaHotfixVer == other.LuaHotfixVer;

    public override bool Equals(object? obj) => obj is AppVersion other && Equals(other);

    public override int GetHashCode() {
        uint hash = Channel;
        hash = hash * 397 ^ MajorVersion;
        hash = hash * 397 ^ CurCode;
        hash = hash * 397 ^ PatchVersion;
        return (int)(hash * 397 ^ LuaHotfixVer);
    }
}

/*
 * Turns the text of a script into camera data by matching braces and patterns. Section cuts out
 * the table, Entries splits it into numbered entries, and Read picks the values of one entry by
 * name. What is absent gets a fallback value, while a malformed number throws and is caught by
 * MM_MiniMapInfo.ParseCameraData.
 */
using System.Globalization;
using System.Numerics;
using System.Text.RegularExpressions;
using Engine.Maths;

namespace Client.Hud;

/// <summary>Reads the table "MiniMapInfo" of a script by its look, without running the script.</summary>
static partial class MiniMapInfoText {
    /// <summary>
    /// It is searched for exactly as written, spaces included.
    /// </summary>
    public const string Start = "MiniMapInfo = {";
    const string Number = @"\s*([\d.-]+)";

    [GeneratedRegex(@"\[\s*(\d+)\s*\]\s*=\s*(-?\d+\.?\d*)")]
    private static partial Regex Element { get; }

    /// <summary>The table, up to the brace that ends it; empty when there is none.</summary>
    public static string Section(string text, int start) => EndOf(text, start) is >= 0 and var end ? text[start..end] : "";

    /// <summary>What stands in the braces of each numbered entry.</summary>
    public static List<string> Entries(string section) {
        var entries = new List<string>();
        for (int at = 0; ;) {
            foreach (char sign in "[]={") {
                // Each sign is sought from the place of the one before, which ends at the brace
                // that opens an entry. From "{[1]={a={2}},[2]={b}}" come "{a={2}}" and "{b}".
                at = section.IndexOf(sign, at);
                if (at < 0) return entries;
            }
            int end = EndOf(section, at);
            if (end >= 0) entries.Add(section[at..end]);
            // Going on behind the entry keeps numbered elements inside it, such as those of a
            // matrix, from being taken for entries. A brace that is never closed is stepped over
            // by one character.
            at = end >= 0 ? end : at + 1;
        }
    }

    public static MiniMapCameraData Read(string entry) => new() {
        m_iCamPixelWidth = Whole(entry, "CamPixelWidth"), m_iCamPixelHeight = Whole(entry, "CamPixelHeight"),
        m_kCameraPos = Numbers(entry, "CameraPos", "xyz") is [var x, var y, var z] ? new(x, y, z) : default,
        m_kCameraRotation = Numbers(entry, "CameraRotation", "xyzw") is [var a, var b, var c, var d] ? new(a, b, c, d) : Quaternion.Identity,
        m_fOrthographicSize = Find(entry, "CameraOrthographicSize" + @"\s*=" + Number) is { Success: true } size ? Parse(size.Groups[1]) : 0,
        m_fAspect = Find(entry, "CameraAspect" + @"\s*=" + Number) is { Success: true } aspect ? Parse(aspect.Groups[1]) : 0,
        m_P = Matrix(entry, "P")
    };

    static int Whole(string entry, string name) =>
        Find(entry, name + @"\s*=\s*(\d+)") is { Success: true } found ? int.Parse(found.Groups[1].ValueSpan, CultureInfo.InvariantCulture) : 0;

    /// <summary>
    /// The parts have to stand in the given order with commas between them: "{x = 1, y = 2, z = 3}"
    /// gives 1, 2, 3, and any other order gives null.
    /// </summary>
    static float[]? Numbers(string entry, string name, string parts) {
        var found = Find(entry, name + @"\s*=\s*\{\s*" + string.Join(@",\s*", parts.Select(static part => part + @"\s*=" + Number)) + @"\s*\}");
        return found.Success ? [.. found.Groups.Values.Skip(1).Select(Parse)] : null;
    }

    // Element by element, column after column.
    static Matrix4 Matrix(string entry, string name) {
        if (Find(entry, name + @"\s*=\s*\{([^}]+)\}") is not { Success: true } found) return Matrix4.Identity;
        var matrix = new Matrix4();
        // Index 6 goes to [2, 1]; an index of 16 or more is ignored.
        foreach (Match element in Element.Matches(found.Groups[1].Value))
            if (int.TryParse(element.Groups[1].ValueSpan, CultureInfo.InvariantCulture, out int i) && i < 16) matrix[i % 4, i / 4] = Parse(element.Groups[2]);
        return matrix;
    }

    static Match Find(string entry, string pattern) => Regex.Match(entry, pattern, RegexOptions.CultureInvariant);

    /// <summary>
    /// The invariant culture keeps the dot as the decimal sign whatever the language of the device.
    /// Exponents are refused.
    /// </summary>
    static float Parse(Group number) =>
        float.Parse(number.ValueSpan, NumberStyles.AllowLeadingSign | NumberStyles.AllowDecimalPoint, CultureInfo.InvariantCulture);

    // Behind the brace that closes the first one from there on.
    static int EndOf(string text, int from) {
        // Counts every brace, even one in a string or comment of the script. In "{a{b}}" the depth
        // goes 1, 2, 1, 0 and the result is 6.
        int depth = 0;
        for (int i = from; i < text.Length; i++) {
            if (text[i] == '{') depth++;
            else if (text[i] == '}' && --depth == 0) return i + 1;
        }
        return -1;
    }
}

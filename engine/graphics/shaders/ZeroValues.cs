using System.Text;
using System.Text.RegularExpressions;

namespace Engine.Graphics;

/// <summary>
/// Which values of a draw are 0, of those that shaders ask for, as in "if (_Gloss > 0)". Without a graphics card both ways of every branch are
/// worked out for each pixel, so there a shorter program takes the place of the whole one. A bit for each: first those of the light, then the file's own.
/// </summary>
internal static partial class ZeroValues {
    const int MostOfLight = 20, Most = 64;
    const string lamps = "light.lampCount.x", liveLamps = "light.lampCount.y", nearLamps = "light._FakerLightCount.x";

    // In the words of shaders, with their places among the shared ones. They change with the weather and the view, not from draw to draw.
    static readonly (string Text, int Place, int Part)[] ofLight = [
        ("light.sunDirection.w", -1, 0), (lamps, -1, 1), (liveLamps, -1, 2), ("light.lampCount.z", -1, 3),
        .. ((string[])[
            "_isRain.x", "_RainMaskIntensity.x", "_SnowTransition.x", "_BlindEnable.x", "HeightFog_Intensity.x",
            "_Saturation.x", "_CloudTexSpeedDarkness.z", "_FogEndDistance.x", "_BaseDensity.x", nearLamps[6..]])
            .Select(static text => ("light." + text, SharedValues.IndexOf(text[..^2]), "xyzw".IndexOf(text[^1])))
    ];

    // Loops over few lamps are written out: each costs a third then. Beyond the last lamp there is darkness, so a few more do no harm.
    static readonly (int Of, string Text, int Count)[] few = [
        .. (((string Text, int Count)[])[(lamps, 4), (liveLamps, 2), (liveLamps, 4), (nearLamps, 2), (nearLamps, 5), (nearLamps, 8)])
            .Select(static few => (Array.FindIndex(ofLight, l => l.Text == few.Text), few.Text, few.Count))
    ];

    public static ulong Of(in LightConstants light) {
        ulong zeros = 0;
        for (int i = 0; i < ofLight.Length; i++) if (Number(light, i) == 0) zeros |= 1ul << i;
        int last = -1;                                  // the first form that is long enough
        for (int i = 0; i < few.Length; i++) {
            if (few[i].Of == last || Number(light, few[i].Of) is var number && (number == 0 || number > few[i].Count)) continue;
            zeros |= 1ul << ofLight.Length + i;
            last = few[i].Of;
        }
        return zeros;
    }

    static float Number(in LightConstants light, int index) {
        var (_, place, part) = ofLight[index];
        return place >= 0 ? light.Shared[place][part] : part == 0 ? light.SunDirection.W : light.LampCount[part - 1];
    }

    public static ulong Of(ShaderFile file, ReadOnlySpan<byte> constants) {
        ulong zeros = 0;
        int bit = MostOfLight;
        foreach (var v in file.SingleConstants) {
            if (bit == Most) break;
            if (!constants.Slice(v.Offset, v.Numbers.Size).ContainsAnyExcept((byte)0)) zeros |= 1ul << bit;
            bit++;
        }
        return zeros;
    }

    /// <summary>Those that a program asks for.</summary>
    public static ulong AskedIn(ShaderFile file, string text) {
        ulong asked = 0;
        for (int i = 0; i < ofLight.Length; i++) if (text.Contains(ofLight[i].Text)) asked |= 1ul << i;
        for (int i = 0; i < few.Length; i++) if (text.Contains(few[i].Text)) asked |= 1ul << ofLight.Length + i;
        var names = Question.Matches(text).Select(static m => m.Groups[1].Value).ToHashSet();
        int bit = MostOfLight;
        foreach (var v in file.SingleConstants) if (bit < Most && names.Contains(v.Name)) asked |= 1ul << bit++; else bit++;
        return asked;
    }

    // "_Gloss > 0", "_HighResUVRect.z > 0", "_clusterSpace == 0".
    [GeneratedRegex(@"\b(\w+)(?:\.[xyzw])? *(?:[<>]|[=!<>]=) *0\b(?!\.)")]
    private static partial Regex Question { get; }

    /// <summary>The text of a stage with 0 in their place. The compiler finds what comes of it.</summary>
    public static string Without(ShaderFile file, string text, ulong zeros) {
        var shorter = new StringBuilder(text);
        for (int i = 0; i < ofLight.Length; i++) if ((zeros >> i & 1) != 0) shorter.Replace(ofLight[i].Text, "0.0");
        for (int i = 0; i < few.Length; i++) if ((zeros >> ofLight.Length + i & 1) != 0) shorter.Replace(few[i].Text, few[i].Count + ".0");
        if (zeros >> MostOfLight == 0) return shorter.ToString();
        const string block = " engine_Values {";
        text = shorter.ToString();
        int end = text.IndexOf(block, StringComparison.Ordinal);
        if (end < 0) return text;
        end = text.IndexOf("};\n", end, StringComparison.Ordinal) + 3;
        var names = new StringBuilder();
        int bit = MostOfLight;
        foreach (var v in file.SingleConstants) if (bit < Most && (zeros >> bit++ & 1) != 0) names.Append($"#define {v.Name} {v.Type}(0)\n");
        return text.Insert(end, names.ToString());
    }
}

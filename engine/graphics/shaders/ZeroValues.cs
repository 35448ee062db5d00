using System.Text;
using System.Text.RegularExpressions;

namespace Engine.Graphics;

/// <summary>
/// Which values of a draw are 0, of those that shaders ask for, as in "if (_Gloss > 0)". Without a graphics card both ways of every branch are
/// worked out for each pixel, so there a shorter program takes the place of the whole one. A bit for each: first those of the light, then the file's own.
/// </summary>
internal static partial class ZeroValues {
    const int MostOfLight = 16, Most = 64;

    // In the words of shaders, with their places among the shared ones. They change with the weather, neither from draw to draw nor with the view.
    static readonly (string Text, int Place, int Part)[] ofLight = [
        ("light.sunDirection.w", -1, 0), ("light.lampCount.x", -1, 1), ("light.lampCount.y", -1, 2), ("light.lampCount.z", -1, 3),
        ("light._FakerLightCount.x", -1, 4),
        .. ((string[])[
            "_isRain.x", "_RainMaskIntensity.x", "_SnowTransition.x", "_BlindEnable.x", "HeightFog_Intensity.x",
            "_Saturation.x", "_CloudTexSpeedDarkness.z", "_FogEndDistance.x", "_BaseDensity.x"])
            .Select(static text => ("light." + text, SharedValues.IndexOf(text[..^2]), "xyzw".IndexOf(text[^1])))
    ];

    /// <summary>Lamps: how many there are of each kind, whether the view sees them or not; last those of the game's own.</summary>
    public static ulong Of(in LightConstants light, Vector4 lamps) {
        ulong zeros = 0;
        for (int i = 0; i < ofLight.Length; i++) {
            var (_, place, part) = ofLight[i];
            float number = place >= 0 ? light.Shared[place][part] : part == 0 ? light.SunDirection.W : lamps[part - 1];
            if (number == 0) zeros |= 1ul << i;
        }
        return zeros;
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

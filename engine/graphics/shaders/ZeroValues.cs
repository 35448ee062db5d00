using System.Text;
using System.Text.RegularExpressions;

namespace Engine.Graphics;

/// <summary>
/// Which values of a draw are 0, of those that shaders ask for, as in "if (_Gloss > 0)". Without a graphics card both ways of every branch are
/// worked out for each pixel, so there a shorter program takes the place of the whole one. A bit for each: first those of the light, then the file's own,
/// then its textures that nobody has given: a look into an even one costs as much as any other.
/// </summary>
internal static partial class ZeroValues {
    const int MostOfLight = 16, Most = 64;

    // In the words of shaders, with their places among the shared ones. They change with the weather, neither from draw to draw nor with the view.
    static readonly (string Text, int Place, int Part)[] ofLight = [
        ("light.sunDirection.w", -1, 0), ("light.lampCount.x", -1, 1), ("light.lampCount.y", -1, 2), ("light.lampCount.z", -1, 3),
        ("light.lampCount.w", -1, 1),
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

    public static UInt128 Of(ShaderFile file, ReadOnlySpan<byte> constants, ReadOnlySpan<BoundObject> objects) {
        UInt128 zeros = 0;
        int bit = MostOfLight;
        foreach (var v in file.SingleConstants) {
            if (bit == Most) break;
            if (!constants.Slice(v.Offset, v.Numbers.Size).ContainsAnyExcept((byte)0)) zeros |= UInt128.One << bit;
            bit++;
        }
        // One for every shader may come and go with the view.
        var global = (GlobalValues)ShaderValues.Global;
        for (int i = 0; i < objects.Length; i++) {
            var v = file.BoundValues[i];
            if (objects[i].Object == null && CanBeEven(v, i) && !global.Knows(v.Id)) zeros |= UInt128.One << (Most + i);
        }
        return zeros;
    }

    static bool CanBeEven(ShaderValue v, int place) => v is { Use: ValueUse.Texture, Length: 0 } && v.Type[0] == 's' && place < Most;

    /// <summary>Those that a program asks for.</summary>
    public static UInt128 AskedIn(ShaderFile file, string text) {
        UInt128 asked = 0;
        for (int i = 0; i < ofLight.Length; i++) if (text.Contains(ofLight[i].Text)) asked |= UInt128.One << i;
        var names = Question.Matches(text).Select(static m => m.Groups[1].Value).ToHashSet();
        int bit = MostOfLight;
        foreach (var v in file.SingleConstants) if (bit < Most && names.Contains(v.Name)) asked |= UInt128.One << bit++; else bit++;
        names = Reading.Matches(text).Select(static m => m.Groups[1].Value).ToHashSet();
        var bound = file.BoundValues;
        for (int i = 0; i < bound.Length; i++) if (CanBeEven(bound[i], i) && names.Contains(bound[i].Name)) asked |= UInt128.One << (Most + i);
        return asked;
    }

    // "_Gloss > 0", "_HighResUVRect.z > 0", "_clusterSpace == 0".
    [GeneratedRegex(@"\b(\w+)(?:\.[xyzw])? *(?:[<>]|[=!<>]=) *0\b(?!\.)")]
    private static partial Regex Question { get; }

    // "texture(_MainTex, uv)", with all that stands between the brackets.
    [GeneratedRegex(@"\btexture(?:Lod)?\((\w+),(?>[^()]+|\((?<open>)|\)(?<-open>))*(?(open)(?!))\)")]
    private static partial Regex Reading { get; }

    // As BuiltInGraphics has them.
    static string EvenColour(ShaderValue v) => v.DefaultTexture switch {
        "black" => "vec4(0, 0, 0, 1)", "grey" => "vec4(vec3(0.2158605), 1)", "normal" => "vec4(vec2(128.0 / 255), 1, 1)", _ => "vec4(1)"
    };

    /// <summary>The text of a stage with 0 in their place. The compiler finds what comes of it.</summary>
    public static string Without(ShaderFile file, string text, UInt128 zeros) {
        if (zeros >> Most != 0) {
            var even = file.BoundValues.Where((_, i) => i < Most && (zeros >> (Most + i) & 1) != 0).ToDictionary(static v => v.Name, EvenColour);
            text = Reading.Replace(text, m => even.GetValueOrDefault(m.Groups[1].Value, m.Value));
        }
        var shorter = new StringBuilder(text);
        for (int i = 0; i < ofLight.Length; i++) if ((zeros >> i & 1) != 0) shorter.Replace(ofLight[i].Text, "0.0");
        if ((ulong)zeros >> MostOfLight == 0) return shorter.ToString();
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

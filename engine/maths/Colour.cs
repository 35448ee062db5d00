using System.Globalization;
using System.Numerics;

namespace Engine.Maths;

/// <summary>A colour of red, green, blue and opacity, each usually 0 to 1.</summary>
public record struct Colour(float R, float G, float B, float A = 1) {
    /// <summary>White.</summary>
    public static Colour White => new(1, 1, 1);
    /// <summary>Black.</summary>
    public static Colour Black => new(0, 0, 0);
    /// <summary>Nothing to be seen: all zeros.</summary>
    public static Colour Clear => default;

    /// <summary>Reads "#RGB", "#RGBA", "#RRGGBB" or "#RRGGBBAA".</summary>
    public static bool TryParse(string? text, out Colour colour) => TryParse(text.AsSpan(), out colour);

    internal static bool TryParse(ReadOnlySpan<char> text, out Colour colour) {
        colour = White;
        if (text.Length is not (4 or 5 or 7 or 9) || text[0] != '#') return false;
        if (!uint.TryParse(text[1..], NumberStyles.AllowHexSpecifier, CultureInfo.InvariantCulture, out uint bits)) return false;
        int digits = text.Length - 1;
        if (digits is 3 or 6) bits = digits == 3 ? bits << 4 | 0xF : bits << 8 | 0xFF;
        colour = digits < 5
            ? new Colour32((byte)((bits >> 12 & 15) * 17), (byte)((bits >> 8 & 15) * 17), (byte)((bits >> 4 & 15) * 17), (byte)((bits & 15) * 17))
            : new Colour32((byte)(bits >> 24), (byte)(bits >> 16), (byte)(bits >> 8), (byte)bits);
        return true;
    }
    /// <summary>Reads "#RGB", "#RGBA", "#RRGGBB" or "#RRGGBBAA"; throws on anything else.</summary>
    public static Colour Parse(string text) =>
        TryParse(text, out var colour) ? colour : throw new FormatException($"\"{text}\" is no colour: write it as #RRGGBB or #RRGGBBAA.");
    /// <summary>The colour as "#RRGGBBAA".</summary>
    public readonly string ToHex() {
        Colour32 c = this;
        return $"#{c.R:X2}{c.G:X2}{c.B:X2}{c.A:X2}";
    }

    /// <summary>Light intensities, out of the gamma values that images and colour pickers use.</summary>
    public readonly Colour Linear => new(ToLinear(R), ToLinear(G), ToLinear(B), A);
    /// <summary>Gamma values, out of light intensities.</summary>
    public readonly Colour Gamma => new(ToGamma(R), ToGamma(G), ToGamma(B), A);

    internal static float ToLinear(float value) => value <= 0.04045f ? value / 12.92f : MathF.Pow((value + 0.055f) / 1.055f, 2.4f);
    static float ToGamma(float value) => value <= 0.0031308f ? value * 12.92f : 1.055f * MathF.Pow(value, 1 / 2.4f) - 0.055f;

    /// <summary>From a to b; t is held to 0..1.</summary>
    public static Colour Lerp(Colour a, Colour b, float t) => (Colour)Vector4.Lerp(a, b, Calc.Clamp(t, 0, 1));
    /// <summary>Each part added.</summary>
    public static Colour operator +(Colour a, Colour b) => new(a.R + b.R, a.G + b.G, a.B + b.B, a.A + b.A);
    /// <summary>Each part multiplied.</summary>
    public static Colour operator *(Colour a, Colour b) => new(a.R * b.R, a.G * b.G, a.B * b.B, a.A * b.A);
    /// <summary>Each part multiplied, opacity too.</summary>
    public static Colour operator *(Colour a, float factor) => new(a.R * factor, a.G * factor, a.B * factor, a.A * factor);

    /// <summary>The same four numbers.</summary>
    public static implicit operator Vector4(Colour c) => new(c.R, c.G, c.B, c.A);
    /// <summary>The same four numbers.</summary>
    public static explicit operator Colour(Vector4 v) => new(v.X, v.Y, v.Z, v.W);

    /// <summary>The four numbers.</summary>
    public override readonly string ToString() => $"({R}, {G}, {B}, {A})";
}

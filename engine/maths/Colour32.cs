namespace Engine.Maths;

/// <summary>A colour in four bytes: red, green, blue, opacity.</summary>
public record struct Colour32(byte R, byte G, byte B, byte A = 255) {
    /// <summary>The nearest colour in bytes.</summary>
    public static implicit operator Colour32(Colour c) => new(ToByte(c.R), ToByte(c.G), ToByte(c.B), ToByte(c.A));
    /// <summary>The same colour in floats.</summary>
    public static implicit operator Colour(Colour32 c) => new(c.R / 255f, c.G / 255f, c.B / 255f, c.A / 255f);

    static byte ToByte(float value) => (byte)MathF.Round(Calc.Clamp(value, 0, 1) * 255);

    /// <summary>The four numbers.</summary>
    public override readonly string ToString() => $"({R}, {G}, {B}, {A})";
}

using Silk.NET.OpenGL;

namespace Engine.Graphics;

/// <summary>How the pixels of a texture lie in memory.</summary>
public enum TextureFormat {
    /// <summary>One byte.</summary>
    R8,
    /// <summary>Two bytes.</summary>
    Rg8,
    /// <summary>Three bytes; can hold colours.</summary>
    Rgb8,
    /// <summary>Four bytes; can hold colours.</summary>
    Rgba8,
    /// <summary>16 bits: 5, 6 and 5.</summary>
    Rgb565,
    /// <summary>16 bits: four each.</summary>
    Rgba4444,
    /// <summary>One number of 16 bits.</summary>
    R16,
    /// <summary>Two numbers of 16 bits.</summary>
    Rg16,
    /// <summary>One float.</summary>
    R32Float,
    /// <summary>Four half floats.</summary>
    Rgba16Float,
    /// <summary>Four floats.</summary>
    Rgba32Float,
    /// <summary>One whole number.</summary>
    R32Uint,
    /// <summary>Four whole numbers.</summary>
    Rgba32Uint,
    /// <summary>Blocks of 4 x 4 pixels in 8 bytes, without half-transparent ones.</summary>
    Bc1,
    /// <summary>Blocks of 4 x 4 pixels in 16 bytes.</summary>
    Bc3,
    /// <summary>Blocks of 4 x 4 pixels in 16 bytes, the best quality.</summary>
    Bc7,
    /// <summary>Works everywhere: on a desktop its blocks are those of <see cref="Bc7"/>.</summary>
    Astc4x4,
    /// <summary>Blocks of 5 x 5 pixels in 16 bytes. Ask <see cref="Gpu.Supports"/>.</summary>
    Astc5x5,
    /// <summary>Blocks of 6 x 6 pixels in 16 bytes. Ask <see cref="Gpu.Supports"/>.</summary>
    Astc6x6,
    /// <summary>Blocks of 8 x 8 pixels in 16 bytes. Ask <see cref="Gpu.Supports"/>.</summary>
    Astc8x8,
}

/// <summary>How a texture is read between its pixels.</summary>
public enum TextureFilter {
    /// <summary>The nearest pixel.</summary>
    Point,
    /// <summary>Between neighbours.</summary>
    Bilinear,
    /// <summary>Between neighbours and mips.</summary>
    Trilinear,
}

/// <summary>What lies beyond the edge of a texture.</summary>
public enum TextureWrap {
    /// <summary>The texture again.</summary>
    Repeat,
    /// <summary>The last pixel.</summary>
    Clamp,
    /// <summary>The texture again, mirrored each time.</summary>
    Mirror,
}

/// <summary>Facts about a format: blocks of so many pixels a side, in so many bytes, and what OpenGL calls it.</summary>
internal readonly record struct FormatInfo(
    int Block, int Bytes, InternalFormat Linear, InternalFormat Colours, PixelFormat Pixels, PixelType Type, bool IsTarget) {
    const PixelFormat none = 0;

    static readonly FormatInfo[] all = [
        new(1, 1, InternalFormat.R8, 0, PixelFormat.Red, PixelType.UnsignedByte, true),
        new(1, 2, InternalFormat.RG8, 0, PixelFormat.RG, PixelType.UnsignedByte, true),
        new(1, 3, InternalFormat.Rgb8, InternalFormat.Srgb8, PixelFormat.Rgb, PixelType.UnsignedByte, false),
        new(1, 4, InternalFormat.Rgba8, InternalFormat.Srgb8Alpha8, PixelFormat.Rgba, PixelType.UnsignedByte, true),
        new(1, 2, InternalFormat.Rgb565, 0, PixelFormat.Rgb, PixelType.UnsignedShort565, true),
        new(1, 2, InternalFormat.Rgba4, 0, PixelFormat.Rgba, PixelType.UnsignedShort4444, true),
        new(1, 2, InternalFormat.R16, 0, PixelFormat.Red, PixelType.UnsignedShort, true),
        new(1, 4, InternalFormat.RG16, 0, PixelFormat.RG, PixelType.UnsignedShort, true),
        new(1, 4, InternalFormat.R32f, 0, PixelFormat.Red, PixelType.Float, true),
        new(1, 8, InternalFormat.Rgba16f, 0, PixelFormat.Rgba, PixelType.HalfFloat, true),
        new(1, 16, InternalFormat.Rgba32f, 0, PixelFormat.Rgba, PixelType.Float, true),
        new(1, 4, InternalFormat.R32ui, 0, PixelFormat.RedInteger, PixelType.UnsignedInt, true),
        new(1, 16, InternalFormat.Rgba32ui, 0, PixelFormat.RgbaInteger, PixelType.UnsignedInt, true),
        new(4, 8, InternalFormat.CompressedRgbaS3TCDxt1Ext, InternalFormat.CompressedSrgbAlphaS3TCDxt1Ext, none, 0, false),
        new(4, 16, InternalFormat.CompressedRgbaS3TCDxt5Ext, InternalFormat.CompressedSrgbAlphaS3TCDxt5Ext, none, 0, false),
        new(4, 16, InternalFormat.CompressedRgbaBptcUnorm, InternalFormat.CompressedSrgbAlphaBptcUnorm, none, 0, false),
        new(4, 16, InternalFormat.CompressedRgbaBptcUnorm, InternalFormat.CompressedSrgbAlphaBptcUnorm, none, 0, false),
        new(5, 16, InternalFormat.CompressedRgbaAstc5x5Khr, InternalFormat.CompressedSrgb8Alpha8Astc5x5Khr, none, 0, false),
        new(6, 16, InternalFormat.CompressedRgbaAstc6x6Khr, InternalFormat.CompressedSrgb8Alpha8Astc6x6Khr, none, 0, false),
        new(8, 16, InternalFormat.CompressedRgbaAstc8x8Khr, InternalFormat.CompressedSrgb8Alpha8Astc8x8Khr, none, 0, false),
    ];

    public static FormatInfo Of(TextureFormat format) => all[(int)format];

    public bool IsBlocks => Block > 1;
    public bool IsInteger => Pixels is PixelFormat.RedInteger or PixelFormat.RgbaInteger;
    public bool HoldsColours => Colours != 0;

    /// <summary>Bytes of a picture of this size, without gaps.</summary>
    public long Size(int width, int height) => (long)Row(width) * Rows(height);
    public int Row(int width) => (width + Block - 1) / Block * Bytes;
    public int Rows(int height) => (height + Block - 1) / Block;
}

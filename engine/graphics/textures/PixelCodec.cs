/*
 * Turns one pixel at the start of a byte span into a colour and back, by a switch over its format.
 * Read and Write must agree on offsets, bit places and scale for each format, so a change to a
 * case in one needs its match in the other. Both keep no state and leave finding the pixel to the
 * caller, whose span must hold all its bytes.
 */
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Engine.Graphics;

/// <summary>Single pixels of the plain formats, to and from colours.</summary>
internal static class PixelCodec {
    /// <summary>
    /// Channels that the format lacks come back as 0, and a lacking alpha as 1.
    /// </summary>
    public static Colour Read(TextureFormat format, ReadOnlySpan<byte> p) {
        switch (format) {
            case TextureFormat.R8: return new(p[0] / 255f, 0, 0, 1);
            case TextureFormat.Rg8: return new(p[0] / 255f, p[1] / 255f, 0, 1);
            case TextureFormat.Rgb8: return new(p[0] / 255f, p[1] / 255f, p[2] / 255f, 1);
            case TextureFormat.Rgba8: return new(p[0] / 255f, p[1] / 255f, p[2] / 255f, p[3] / 255f);
            // Widened to int, so the shifts bring in zeros: 0xF800 gives 31, 0, 0, which is pure
            // red.
            case TextureFormat.Rgb565: { int v = As<ushort>(p); return new((v >> 11) / 31f, (v >> 5 & 63) / 63f, (v & 31) / 31f, 1); }
            case TextureFormat.Rgba4444: { int v = As<ushort>(p); return new((v >> 12) / 15f, (v >> 8 & 15) / 15f, (v >> 4 & 15) / 15f, (v & 15) / 15f); }
            case TextureFormat.R16: return new(As<ushort>(p) / 65535f, 0, 0, 1);
            case TextureFormat.Rg16: return new(As<ushort>(p) / 65535f, As<ushort>(p[2..]) / 65535f, 0, 1);
            case TextureFormat.R32Float: return new(As<float>(p), 0, 0, 1);
            case TextureFormat.Rgba16Float: return new((float)As<Half>(p), (float)As<Half>(p[2..]), (float)As<Half>(p[4..]), (float)As<Half>(p[6..]));
            case TextureFormat.Rgba32Float: return (Colour)As<Vector4>(p);
            // Whole numbers are not scaled to 0..1; above 16777216 a float can't hold each of
            // them, so 16777217 reads as 16777216.
            case TextureFormat.R32Uint: return new(As<uint>(p), 0, 0, 1);
            // Whatever has no case above counts as four uints, 16 bytes.
            default: return new(As<uint>(p), As<uint>(p[4..]), As<uint>(p[8..]), As<uint>(p[12..]));
        }
    }

    /// <summary>
    /// Channels that the format lacks are dropped.
    /// </summary>
    public static void Write(TextureFormat format, Span<byte> p, Colour c) {
        switch (format) {
            case TextureFormat.R8: p[0] = (byte)To(c.R, 255); break;
            case TextureFormat.Rg8: (p[0], p[1]) = ((byte)To(c.R, 255), (byte)To(c.G, 255)); break;
            case TextureFormat.Rgb8: (p[0], p[1], p[2]) = ((byte)To(c.R, 255), (byte)To(c.G, 255), (byte)To(c.B, 255)); break;
            case TextureFormat.Rgba8: (p[0], p[1], p[2], p[3]) = ((byte)To(c.R, 255), (byte)To(c.G, 255), (byte)To(c.B, 255), (byte)To(c.A, 255)); break;
            case TextureFormat.Rgb565: Put(p, (ushort)(To(c.R, 31) << 11 | To(c.G, 63) << 5 | To(c.B, 31))); break;
            case TextureFormat.Rgba4444: Put(p, (ushort)(To(c.R, 15) << 12 | To(c.G, 15) << 8 | To(c.B, 15) << 4 | To(c.A, 15))); break;
            case TextureFormat.R16: Put(p, (ushort)To(c.R, 65535)); break;
            case TextureFormat.Rg16: Put(p, (ushort)To(c.R, 65535)); Put(p[2..], (ushort)To(c.G, 65535)); break;
            case TextureFormat.R32Float: Put(p, c.R); break;
            // Float formats skip To, so values below 0 or above 1 are kept.
            case TextureFormat.Rgba16Float: Put(p, (Half)c.R); Put(p[2..], (Half)c.G); Put(p[4..], (Half)c.B); Put(p[6..], (Half)c.A); break;
            case TextureFormat.Rgba32Float: Put(p, (Vector4)c); break;
            // The cast cuts off the fraction: 2.7 is stored as 2.
            case TextureFormat.R32Uint: Put(p, (uint)c.R); break;
            default: Put(p, (uint)c.R); Put(p[4..], (uint)c.G); Put(p[8..], (uint)c.B); Put(p[12..], (uint)c.A); break;
        }
    }

    /// <summary>
    /// The added half makes the cast round to the nearest step: 0.5 of 31 is 15.5, stored as 16 and
    /// read back as about 0.516.
    /// </summary>
    static int To(float value, int most) => (int)(Math.Clamp(value, 0, 1) * most + 0.5f);
    /// <summary>
    /// Takes the bytes in the machine's own order, as Put writes them.
    /// </summary>
    static T As<T>(ReadOnlySpan<byte> p) where T : unmanaged => MemoryMarshal.Read<T>(p);
    static void Put<T>(Span<byte> p, T value) where T : unmanaged => Unsafe.WriteUnaligned(ref p[0], value);
}

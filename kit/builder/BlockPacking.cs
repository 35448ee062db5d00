using BCnEncoder.Encoder;
using BCnEncoder.Shared;
using Engine.Graphics;

namespace Builder;

/// <summary>Texture compression: packs pictures into blocks that the GPU reads as they are.</summary>
static class BlockPacking {
    /// <summary>From RGBA pixels, the lowest row first.</summary>
    public static byte[] Pack(ReadOnlySpan<byte> pixels, int width, int height, TextureFormat format) {
        var encoder = new BcEncoder();
        encoder.OutputOptions.GenerateMipMaps = false;
        encoder.OutputOptions.Quality = CompressionQuality.Balanced;
        encoder.OutputOptions.Format = format switch {
            TextureFormat.Bc1 => CompressionFormat.Bc1,
            TextureFormat.Bc3 => CompressionFormat.Bc3,
            TextureFormat.Bc7 => CompressionFormat.Bc7,
            _ => throw new NotSupportedException($"Nobody here packs {format}"),
        };
        return encoder.EncodeToRawBytes(pixels, width, height, PixelFormat.Rgba32, 0, out _, out _);
    }
}

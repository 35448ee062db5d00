using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Tests;
using Vexmoor.GPUDrivenTerrain;

namespace Client.Stage;

public sealed class TextureCompressorTests() : EngineTest(new AppOptions { Mode = AppMode.OffScreen, Width = 32, Height = 32 }) {
    /// <summary>Packed by the shader, read back through the graphics card's own reader of the format.</summary>
    [Theory]
    [InlineData(5)]
    [InlineData(6)]
    public void What_is_packed_looks_as_before(int block) {
        if (!GPUTextureCompressor.Supports(block)) return;              // few desktop cards read it
        int side = block * 8;
        var picture = new Texture2D(side, side, linear: true);
        for (int y = 0; y < side; y++)
            for (int x = 0; x < side; x++) {
                float t = (MathF.Sin(x * 0.7f) * MathF.Cos(y * 0.5f) + 1) / 2;
                picture.SetPixel(x, y, y < block ? new(1, 1, 1) : x < block ? new(0, 0, 0) : new(0.2f + t * 0.4f, 0.6f - t * 0.2f, 0.3f + x / (float)side * 0.2f));
            }
        picture.Upload();
        using var compressor = new GPUTextureCompressor(Asset.Parse<Shader>(File.ReadAllText(Path.Combine(TerrainSelectionTests.Project(), "content/game/terrain/compress.glsl"))));
        compressor.Init(block);
        var packed = GPUTextureCompressor.CreateAstcTexture(GPUTextureCompressor.FormatOf(block), side * 2, side, 1, srgb: false);
        using var commands = CommandList.Take();
        var drawn = RenderTexture.Rent(side, side, linear: true);
        commands.Blit(picture, drawn);
        compressor.CompressTextureToPos(commands, drawn, packed, 0, side, 0, mip: false);
        drawn.Return();
        var seen = Texture2D.CopyOf(packed);
        double worst = 0, sum = 0;
        for (int y = 0; y < side; y++)
            for (int x = 0; x < side; x++) {
                Colour a = picture.GetPixel(x, y), b = seen.GetPixel(side + x, y);
                float off = Math.Max(Math.Abs(a.R - b.R), Math.Max(Math.Abs(a.G - b.G), Math.Abs(a.B - b.B)));
                (worst, sum) = (Math.Max(worst, off), sum + off);
            }
        Assert.True(worst < 0.12 && sum / (side * side) < 0.025, $"off by {worst:0.000}, {sum / (side * side):0.000} on average");
        Assert.Equal(8 * block, compressor.AlignSize(100, 64, true));
    }
}

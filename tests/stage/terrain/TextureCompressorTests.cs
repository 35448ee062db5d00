/*
 * Checks the packing of textures into ASTC blocks on the graphics card by reading the result back
 * and comparing colours. One test packs a single picture for each block size; the other bakes the
 * same terrain plain and packed and compares the levels and the horizon. Both return early, and so
 * pass, where the card cannot read the block size. The terrain is steered through static
 * delegates, which are cleared after each test.
 */
using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Tests;
using Vexmoor.GPUDrivenTerrain;

namespace Client.Stage;

public sealed class TextureCompressorTests() : EngineTest(new AppOptions { Mode = AppMode.OffScreen, Width = 32, Height = 32 }) {
    // The delegates set in the ground test belong to the process, not to a terrain, so tests that
    // run later would otherwise still see them.
    public override void Dispose() {
        TerrainSwitches.Forget();
        base.Dispose();
    }

    /// <summary>Packed by the shader, read back through the graphics card's own reader of the format.</summary>
    [Theory]
    [InlineData(4)]
    [InlineData(5)]
    [InlineData(6)]
    public void What_is_packed_looks_as_before(int block) {
        if (!GPUTextureCompressor.Supports(block)) return;              // few desktop cards read it
        // Eight blocks each way: 32, 40 or 48 pixels.
        int side = block * 8;
        var picture = new Texture2D(side, side, linear: true);
        for (int y = 0; y < side; y++)
            for (int x = 0; x < side; x++) {
                float t = (MathF.Sin(x * 0.7f) * MathF.Cos(y * 0.5f) + 1) / 2;
                var mixed = new Colour(0.2f + t * 0.4f, 0.6f - t * 0.2f, 0.3f + x / (float)side * 0.2f);
                // The first row of blocks is white and the first column below it black, so flat
                // blocks at both extremes are tried. The rest changes smoothly, with red rising
                // while green falls.
                picture.SetPixel(x, y, y < block ? new(1, 1, 1) : x < block ? new(0, 0, 0) : mixed);
            }
        picture.Upload();
        using var compressor = new GPUTextureCompressor();
        compressor.Init(block);
        // Twice as wide as the picture, so that the copy can land in the right half, away from the
        // origin.
        var packed = GPUTextureCompressor.CreateAstcTexture(GPUTextureCompressor.FormatOf(block), side * 2, side, 1, srgb: false);
        using var commands = CommandList.Take();
        var drawn = RenderTexture.Rent(side, side, linear: true);
        commands.Blit(picture, drawn);
        var layers = GPUTextureCompressor.CreateAstcTextureArray(packed.Format, side, side, 1, 2, srgb: false);
        // Packed into the second of two layers rather than the first, so a layer index that is
        // ignored does not go unnoticed.
        compressor.CompressTextureToPos(commands, drawn, layers, 1, 0, 0, mip: false);
        CommandList.Now.Copy(layers, new(0, 0, side, side), packed, side, 0, 0, 1);
        drawn.Return();
        var seen = Texture2D.CopyOf(packed);
        double worst = 0, sum = 0;
        for (int y = 0; y < side; y++)
            for (int x = 0; x < side; x++) {
                Colour a = picture.GetPixel(x, y), b = seen.GetPixel(side + x, y);
                // The error of a pixel is that of its worst channel, so a shift in one colour is
                // not averaged away by the other two.
                float off = Math.Max(Math.Abs(a.R - b.R), Math.Max(Math.Abs(a.G - b.G), Math.Abs(a.B - b.B)));
                (worst, sum) = (Math.Max(worst, off), sum + off);
            }
        Assert.True(worst < 0.12 && sum / (side * side) < 0.025, $"off by {worst:0.000}, {sum / (side * side):0.000} on average");
        // Gives 64 for blocks of 4, 40 for 5 and 48 for 6. Each is a whole number of blocks;
        // sixteen blocks of 5 or 6 would be 80 or 96, more than 64.
        Assert.Equal((block == 4 ? 16 : 8) * block, compressor.AlignSize(100, 64, true));
        GPUTextureCompressor.GetTextureInfo(packed, out var format, out bool isColour, out int mips, out int width, out _);
        Assert.Equal((GPUTextureCompressor.FormatOf(block), false, 1, side * 2), (format, isColour, mips, width));
    }

    // Paths start at the content folder of the project, so engine shaders are reached through
    // "..".
    static string Text(string file) => File.ReadAllText(Path.Combine(TerrainSelectionTests.Project(), "content", file));

    /// <summary>Two levels and the horizon, baked as they are and packed: every place shows the same ground.</summary>
    [Fact]
    public void Packed_ground_lies_where_the_plain_one_does() {
        if (!GPUTextureCompressor.Supports(6)) return;
        // The includes are put in by hand, as the shader is parsed from bare text. The searched
        // strings must match the source to the letter, quotes included, or Replace leaves the line
        // as it was.
        string ground = Text("game/terrain/ground.glsl").Replace("#include materials/terrain-layers.glsl", Text("materials/terrain-layers.glsl"))
            .Replace("#include \"sun-depth.glsl\"", Text("../engine/builtin/shaders/sun-depth.glsl"));
        var material = new Material(Asset.Parse<Shader>(ground));
        var (cover, atlas) = (new Texture2D(1, 1, linear: true), new Texture2D(256, 256, linear: true));
        // Full weight in red and none elsewhere: the first layer alone covers the ground.
        cover.SetPixel(0, 0, new(1, 0, 0, 0));
        cover.Upload();
        // Red climbs with x and green with y from 0.2 to nearly 1, starting over every 64 texels
        // because 64 / 80 = 0.8. That is the layer size set below, and a shifted place shows as
        // another colour.
        for (int y = 0; y < 256; y++) for (int x = 0; x < 256; x++) atlas.SetPixel(x, y, new(0.2f + x / 80f % 0.8f, 0.2f + y / 80f % 0.8f, 0.4f, 0.5f));
        atlas.Upload();
        material.SetTexture("_SplatMap0", cover);
        material.SetTexture("_SplatAtlas", atlas);
        material.SetInt("_SplatCount", 1);
        material.SetFloat("_SplatSize", 64);
        material.SetVectors("_tilingOffset", [new(1, 1, 0, 0)]);
        material.SetVectors("_TintColor", [Vector4.One]);
        material.SetVector("_TerrainDataSize", new(384, 0, 384, 0));
        var asset = new GPUDrivenTerrainAsset { terrainSize = new(384, 10, 384), terrainMaterial = material };
        // The delegates must be set before Bake makes a terrain. The centre is off the middle of
        // the 384 wide ground, so swapped axes would not cancel out.
        GPUDrivenTerrainBase.CenterPositionDel = static () => new(190, 0, 120);
        GPUDrivenTerrainBase.RVTTextureFormat = static () => TextureFormat.Rgba8;
        GPUDrivenTerrainBase.EnableHorizonViewRVT = static () => true;
        GPUDrivenTerrainBase.ClipmapMaxLevel = GPUDrivenTerrainBase.ClipmapBasePixelsPerMeter = static () => 2;
        GPUDrivenTerrainBase.ClipmapScrollingPatchLimit = static () => 0;
        var (plain, packed) = (Bake(false), Bake(true));
        for (int i = 0; i < plain.Length; i++) {
            float off = 0, darkest = 1, brightest = 0;
            for (int y = 0; y < 64; y++)
                for (int x = 0; x < 64; x++) {
                    Colour a = At(plain[i], x, y), b = At(packed[i], x, y);
                    off += (Math.Abs(a.R - b.R) + Math.Abs(a.G - b.G) + Math.Abs(a.B - b.B)) / (3 * 64 * 64);
                    (darkest, brightest) = (Math.Min(darkest, a.R), Math.Max(brightest, a.R));
                }
            // Two blank pictures would agree perfectly, so the red of the plain one must also vary
            // by more than 0.1.
            Assert.True(off < 0.01 && brightest - darkest > 0.1, $"{i}: off by {off:0.000}, from {darkest:0.00} to {brightest:0.00}");
        }

        // Sets the switch before the terrain is made. The pictures are copied out before the
        // return, since the terrain is disposed on leaving.
        Texture2D[] Bake(bool isPacked) {
            GPUDrivenTerrainBase.EnableASTC = () => isPacked;
            using var terrain = new GPUDrivenTerrainBase(asset, GPUComputeMode.CPUInstance);
            terrain.ApplySettings(new() { localToWorldTransform = Matrix4.Identity });
            terrain.RuntimeBake(null!);
            Assert.All(terrain.clipmapVTs, level => Assert.Equal(isPacked, level.AstcRVT != null));
            var levels = terrain.clipmapVTs.Select(static level => Texture2D.CopyOf((Texture?)level.AstcRVT ?? level.RVT!));
            return [.. levels, Texture2D.CopyOf(terrain.horizonBakeTexture!)];
        }

        // Reads by share of the width and height, so a packed picture need not have the same size
        // as the plain one.
        static Colour At(Texture2D picture, int x, int y) => picture.GetPixel(picture.Width * x / 64, picture.Height * y / 64);
    }
}

/*
 * Writes a small terrain record to bytes, reads it back and hands it with its assets to the
 * terrain manager, as loading would. Load does this for nearly all tests and ends with one Update,
 * after which the tests look at the controller, its terrain and the error that was told. Faults
 * fall into three kinds: some are told while the ground stays, some leave the terrain disabled,
 * and a false atlas count throws out of Load before Update is reached.
 */
using System.Numerics;
using System.Runtime.InteropServices;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Tests;
using Format;
using Vexmoor;
using Vexmoor.CustomScene.Runtime;
using Vexmoor.GPUDrivenTerrain;

namespace Client.Stage;

/// <summary>A terrain out of its file and package: what is wrong is told, and the ground is there whenever that is possible.</summary>
public sealed class TerrainLoadingTests : EngineTest {
    /// <summary>
    /// Field initialisers run before the base constructor, so this manager is constructed before
    /// EngineTest has set anything up.
    /// </summary>
    readonly GPUDrivenTerrainCustomFormatManager terrains = new(true);

    /// <summary>
    /// The manager goes first, while the shared instance and the engine are still there; the base
    /// comes last.
    /// </summary>
    public override void Dispose() {
        terrains.Dispose();
        GPUDrivenTerrainManager.DestroyInstance();
        TerrainSwitches.Forget();
        base.Dispose();
    }

    // Patches of 8 metres: one node of 2 x 2 at the only level.
    static Texture2D Heights(int side, float low = 0, float high = 1, float error = 0) {
        // The name matters: the expected error messages quote it with "_Copied" after it.
        var texture = new Texture2D(side, side, TextureFormat.Rgba16Float, linear: true) { Name = $"heights {side}" };
        var pixels = MemoryMarshal.Cast<byte, Half>(texture.Pixels.Span);
        // A pixel is four halves, hence the step of 4: lowest height, highest height and error,
        // with the fourth left as it is.
        for (int i = 0; i < pixels.Length; i += 4) (pixels[i], pixels[i + 1], pixels[i + 2]) = ((Half)low, (Half)high, (Half)error);
        return texture;
    }

    /// <summary>
    /// The indices in the record point into this array: 0 is the shader, 1 and 2 are the two levels
    /// of the min-max heights, 3 is the height map. Without a map of its own the terrain uses the
    /// first level for that as well, so a test that spoils only one of them must pass both.
    /// </summary>
    void Load(Texture2D first, int atlasLevels = 0, int maxLOD = 0, bool hasShader = true, Texture2D? heightMap = null) {
        Engine.EngineObject?[] assets = [hasShader ? Shader.Find("Standard") : null, first, Heights(1), heightMap ?? first];
        var material = new MaterialData.Source {
            ShaderAssetIndex = hasShader ? 0 : -1,
            FloatProperties = new() { ["_SplatCount"] = 0 },
            TextureProperties = new() {
                ["_HeightMap"] = new() { TextureIndex = 3 }, ["_Again"] = new() { TextureIndex = 3 }, ["_None"] = new() { TextureIndex = -1 },
            },
        };
        byte[] bytes = DataFileWriter.Write(new GPUDrivenTerrainData.Source {
            terrainRenderData = { localToWorldTransform = Matrix4.Identity },
            terrainAssetData = {
                terrainName = "bay", maxLOD = maxLOD, terrainSize = new(16, 10, 16), patchQuadNum = 8, nodePatchNum = 2,
                heightmapPixelError = 5, quadAccuracy = 1, terrainMaterial = material, bakedTerrainMaterial = material,
                minMaxHeightMipmap = [new() { TextureIndex = 1 }, new() { TextureIndex = 2 }],
            },
            terrainSetterData = { atlasMipCount = atlasLevels }
        });
        // The file reads straight from the pinned array, so file and layer are declared inside the
        // fixed block and are disposed before the pin ends. Update comes after that, so whatever
        // it needs must have been taken from the record in AddGPUDrivenTerrain.
        unsafe {
            fixed (byte* at = bytes) {
                using var file = DataFile.FromUnmanagedBuffer((nint)at, bytes.Length, false);
                using var layer = file.GetDataLayer(0);
                var package = new CustomAssets { assets = [.. assets.Select(static (asset, i) => new CustomAsset { index = i, asset = asset })] };
                terrains.AddGPUDrivenTerrain(package, layer.GetRootObject<GPUDrivenTerrainData>());
            }
        }
        terrains.Update();
    }

    [Fact]
    public void A_sound_terrain_comes_back_in_another_mode_and_after_the_drawing_has_begun_anew() {
        Load(Heights(2));
        var controller = terrains.componentControllerList.Single();
        var terrain = controller.GetTerrainBase()!;
        Assert.True(terrain.enable);
        Assert.Equal(GPUComputeMode.CPUInstance, terrain.computeMode);
        // Both properties name texture 3 and must share one object; index -1 stands for no
        // texture.
        Assert.Same(terrain.GetTextureFromMaterial("_HeightMap"), terrain.GetTextureFromMaterial("_Again"));
        Assert.Null(terrain.GetTextureFromMaterial("_None"));
        // A changed mode takes effect at the next Update, which makes a new terrain. Asking for
        // GPU here ends in the CPU class, still enabled.
        controller.computeMode = GPUComputeMode.GPU;            // there are no kernels
        terrains.Update();
        Assert.True(controller.GetTerrainBase() is GPUDrivenTerrainCPUMock { enable: true } other && other != terrain);
        // With the shared instance disposed, the next Update has to bring an enabled terrain back
        // by itself.
        GPUDrivenTerrainManager.Instance!.Dispose();
        terrains.Update();
        Assert.True(controller.GetTerrainBase()!.enable);
        Assert.False(terrains.SetTerrainLightmapAndShadowSDF("sea", null, default, null));
    }

    [Fact]
    public void Heights_that_are_no_numbers_are_told_and_the_ground_stays() {
        // The height map is passed separately and is sound, so the message can only come from the
        // min-max heights.
        Load(Heights(2, float.NaN), heightMap: Heights(2));
        Assert.Contains("the heights at pixel 0, 0 of \"heights 2_Copied\" are <NaN", TakeError());
        Assert.True(terrains.componentControllerList.Single().GetTerrainBase()!.enable);
    }

    [Theory]
    [InlineData(3, 0, "must have dimensions that are powers of two. Terrain \"bay\", 3 x 3 pixels")]
    [InlineData(2, 1, "MinMaxHeightMipmap has 2 levels from 2 pixels on; 3 from 4 on are needed. Terrain \"bay\"")]
    public void Heights_that_do_not_fit_leave_the_terrain_out(int side, int maxLOD, string fault) {
        // Side 3 is no power of two. In the second case maxLOD 1 needs one level more than maxLOD
        // 0, so 4, 2 and 1 pixels, while Load supplies only 2 and 1.
        Load(Heights(side), maxLOD: maxLOD);
        Assert.Contains(fault, TakeError());
        for (int i = 0; i < 3; i++) terrains.Update();          // it says so once
        Assert.False(terrains.componentControllerList.Single().GetTerrainBase()!.enable);
    }

    /// <summary>Neither seen nor stood on would be a place without a height: it gets that of its neighbour.</summary>
    [Fact]
    public void Holes_in_the_heights_are_told_and_filled() {
        var heights = new Texture2D(4, 4, TextureFormat.R32Float, linear: true) { Name = "hills" };
        // Pixel 6 is (2, 1) and pixel 9 is (1, 2). Each other pixel holds i / 16, which a float
        // stores exactly, so the filled values can be compared without tolerance.
        for (int i = 0; i < 16; i++) heights.SetPixel(i % 4, i / 4, new(i == 6 ? float.NaN : i == 9 ? -10000 : i / 16f, 0, 0));
        heights.Upload();
        Load(Heights(2), heightMap: heights);
        Assert.Equal("\"hills_Copied\" has 2 places without a height from 0 to 1, the first at pixel 2, 1: NaN", TakeError());
        var map = terrains.componentControllerList.Single().GetTerrainBase()!.GetTextureFromMaterial("_HeightMap")!;
        // Each hole takes the value to its left: pixel 6 gets 5 / 16 and pixel 9 gets 8 / 16.
        // Pixel 15 was sound and must be unchanged.
        Assert.Equal([5 / 16f, 8 / 16f, 15 / 16f], [map.GetPixel(2, 1).R, map.GetPixel(1, 2).R, map.GetPixel(3, 3).R]);
    }

    [Fact]
    public void A_record_that_is_none_makes_no_terrain() {
        // A default record is told as an error and not thrown, and the Update after it must cope
        // with what was added.
        terrains.AddGPUDrivenTerrain(new CustomAssets { assets = [] }, default);
        Assert.Equal("terrainAsset is null", TakeError());
        terrains.Update();
    }

    [Fact]
    public void An_atlas_with_too_few_levels_is_refused() {
        // The exception leaves Load before its Update, and the count of 0 shows that no half-added
        // terrain stays behind.
        var fault = Assert.Throws<InvalidDataException>(() => Load(Heights(2), atlasLevels: 3));
        Assert.Equal("A terrain claims an atlas of 3 levels and has 0", fault.Message);
        Assert.Equal(0, terrains.TerrainCount);
    }
}

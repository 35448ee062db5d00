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
    readonly GPUDrivenTerrainCustomFormatManager terrains = new(true);

    public override void Dispose() {
        terrains.Dispose();
        GPUDrivenTerrainManager.DestroyInstance();
        GPUDrivenTerrainBase.EnableASTC = null;
        base.Dispose();
    }

    // Patches of 8 metres: one node of 2 x 2 at the only level.
    static Texture2D Heights(int side, float low = 0, float high = 1, float error = 0) {
        var texture = new Texture2D(side, side, TextureFormat.Rgba16Float, linear: true) { Name = $"heights {side}" };
        var pixels = MemoryMarshal.Cast<byte, Half>(texture.Pixels.Span);
        for (int i = 0; i < pixels.Length; i += 4) (pixels[i], pixels[i + 1], pixels[i + 2]) = ((Half)low, (Half)high, (Half)error);
        return texture;
    }

    void Load(Texture2D first, int atlasLevels = 0, int maxLOD = 0, bool hasShader = true) {
        Engine.EngineObject?[] assets = [hasShader ? Shader.Find("Standard") : null, first, Heights(1)];
        var material = new MaterialData.Source { ShaderAssetIndex = hasShader ? 0 : -1, FloatProperties = new() { ["_SplatCount"] = 0 }, TextureProperties = new() { ["_HeightMap"] = new() { TextureIndex = 1 }, ["_Again"] = new() { TextureIndex = 1 }, ["_None"] = new() { TextureIndex = -1 } } };
        byte[] bytes = DataFileWriter.Write(new GPUDrivenTerrainData.Source {
            terrainRenderData = { localToWorldTransform = Matrix4.Identity },
            terrainAssetData = { terrainName = "bay", maxLOD = maxLOD, terrainSize = new(16, 10, 16), patchQuadNum = 8, nodePatchNum = 2, heightmapPixelError = 5, quadAccuracy = 1, terrainMaterial = material, bakedTerrainMaterial = material, minMaxHeightMipmap = [new() { TextureIndex = 1 }, new() { TextureIndex = 2 }] },
            terrainSetterData = { atlasMipCount = atlasLevels }
        });
        unsafe {
            fixed (byte* at = bytes) {
                using var file = DataFile.FromUnmanagedBuffer((nint)at, bytes.Length, false);
                using var layer = file.GetDataLayer(0);
                terrains.AddGPUDrivenTerrain(new CustomAssets { assets = [.. assets.Select(static (asset, i) => new CustomAsset { index = i, asset = asset })] }, layer.GetRootObject<GPUDrivenTerrainData>());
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
        Assert.Same(terrain.GetTextureFromMaterial("_HeightMap"), terrain.GetTextureFromMaterial("_Again"));
        Assert.Null(terrain.GetTextureFromMaterial("_None"));
        controller.computeMode = GPUComputeMode.GPU;            // there are no kernels
        terrains.Update();
        Assert.True(controller.GetTerrainBase() is GPUDrivenTerrainCPUMock { enable: true } other && other != terrain);
        GPUDrivenTerrainManager.Instance!.Dispose();
        terrains.Update();
        Assert.True(controller.GetTerrainBase()!.enable);
        Assert.False(terrains.SetTerrainLightmapAndShadowSDF("sea", null, default, null));
    }

    [Fact]
    public void Heights_that_are_no_numbers_are_told_and_the_ground_stays() {
        Load(Heights(2, float.NaN));
        Assert.Contains("the heights at pixel 0, 0 of \"heights 2_Copied\" are <NaN", TakeError());
        Assert.True(terrains.componentControllerList.Single().GetTerrainBase()!.enable);
    }

    [Theory]
    [InlineData(3, 0, "must have dimensions that are powers of two. Terrain \"bay\", 3 x 3 pixels")]
    [InlineData(2, 1, "MinMaxHeightMipmap has 2 levels from 2 pixels on; 3 from 4 on are needed. Terrain \"bay\"")]
    public void Heights_that_do_not_fit_leave_the_terrain_out(int side, int maxLOD, string fault) {
        Load(Heights(side), maxLOD: maxLOD);
        Assert.Contains(fault, TakeError());
        Assert.False(terrains.componentControllerList.Single().GetTerrainBase()!.enable);
    }

    [Fact]
    public void An_atlas_with_too_few_levels_is_refused() {
        var fault = Assert.Throws<InvalidDataException>(() => Load(Heights(2), atlasLevels: 3));
        Assert.Equal("A terrain claims an atlas of 3 levels and has 0", fault.Message);
        Assert.Equal(0, terrains.TerrainCount);
    }
}

/*
 * Bakes a small clipmap terrain frame by frame and counts the frames until the first two entries
 * of LTRBs are rectangles with some width.
 */
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Tests;
using Vexmoor.GPUDrivenTerrain;

namespace Client.Stage;

public sealed class ClipmapTests() : EngineTest(new AppOptions { Mode = AppMode.OffScreen, Width = 32, Height = 32 }) {
    public override void Dispose() {
        TerrainSwitches.Forget();
        base.Dispose();
    }

    /// <summary>How many frames it takes until both levels, of 16 patches each, are seen as they were baked.</summary>
    [Theory]
    [InlineData(0, false, 1)]
    [InlineData(4, false, 4)]
    [InlineData(1, false, 16)]
    [InlineData(1, true, 1)]                            // made anew in each frame, and all there all the same
    public void As_many_patches_are_baked_in_a_frame_as_are_asked_for(int limit, bool isAnew, int frames) {
        // These hooks are static and outlive the terrain, so they are set before it is
        // constructed, and Dispose calls Forget even after a failed test.
        GPUDrivenTerrainBase.CenterPositionDel = static () => new(190, 0, 120);
        GPUDrivenTerrainBase.EnableHorizonViewRVT = static () => true;
        GPUDrivenTerrainBase.ClipmapMaxLevel = GPUDrivenTerrainBase.ClipmapBasePixelsPerMeter = static () => 2;
        GPUDrivenTerrainBase.ClipmapScrollingPatchLimit = () => limit;
        GPUDrivenTerrainBase.EnableDebugBake = () => isAnew;
        using var terrain = new GPUDrivenTerrainBase(
            new() { terrainSize = new(384, 10, 384), terrainMaterial = new(Shader.Find("Standard")) }, GPUComputeMode.CPUInstance);
        terrain.ApplySettings(new() { localToWorldTransform = Matrix4.Identity });
        int taken = 0;
        // The expected counts show that the limit holds for each level by itself: at 4 a frame, 16
        // patches take 4 frames for both levels, not 8. The bound of 99 turns a bake that never
        // ends into a failed assertion.
        do terrain.RuntimeBake(null!); while (++taken < 99 && !terrain.LTRBs.Take(2).All(static shown => shown.X < shown.Z));
        Assert.Equal(frames, taken);
    }
}

using System.Numerics;
using System.Runtime.InteropServices;
using Engine.Graphics;
using Engine.Maths;
using Engine.Native;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>Leaves out the patches that hills hide, and tells cameras of these hills.</summary>
sealed unsafe class PatchesInSight(NativeArray<TerrainLevel> levels, float height) {
    readonly List<RenderPatch> seen = [];
    Hills? hills;
    Matrix4? place;

    public ReadOnlySpan<RenderPatch> Patches => CollectionsMarshal.AsSpan(seen);

    /// <summary>They are in the picture that is drawn now.</summary>
    public void Show() => hills?.Show();

    public void Choose(ReadOnlySpan<RenderPatch> among, in Matrix4 place, in Horizon horizon) {
        if (this.place != place) {
            this.place = place;
            // Ground that is turned or stretched isn't looked at.
            hills = place != Matrix4.Pose(place.C3.AsVector3(), Quaternion.Identity, Vector3.One) ? null : Find(place.C3.AsVector3());
        }
        seen.Clear();
        foreach (ref readonly var patch in among) {
            ref readonly var level = ref levels.Pointer[patch.lod];
            var at = patch.position / level.PatchSize;
            var heights = level.PatchHeights[(int)at.Y * level.PatchRow + (int)at.X] * height;
            var box = GPUDrivenCPUMockUtil.GetBounds(place, patch.position, level.PatchSize / 2, heights.X, heights.Y);
            if (!horizon.Hides(box.Center, box.Extent)) seen.Add(patch);
        }
    }

    Hills Find(Vector3 corner) {
        ref readonly var finest = ref levels.Pointer[0];
        var lowest = new float[finest.PatchRow * finest.PatchRow];
        Array.Fill(lowest, float.MinValue);             // beyond its edge there is nothing
        for (int z = 0; z < finest.PatchesZ; z++)
            for (int x = 0, at = z * finest.PatchRow; x < finest.PatchesX; x++, at++) lowest[at] = finest.PatchHeights[at].X * height;
        return new(lowest, finest.PatchSize, corner);
    }
}

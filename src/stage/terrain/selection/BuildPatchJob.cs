/*
 * Turns each final node into at most Node_Patch_Num rows of as many patches, and leaves their
 * number in FlagList[3]. RunAll does this on one thread and overwrites that number; Run takes one
 * node and adds to it, so it has to be 0 before the first Run. Both need the final nodes and the
 * LodMap finished, and both leave culling and seams to AddRow.
 */
using System.Numerics;
using System.Runtime.CompilerServices;
using System.Runtime.Intrinsics;
using Engine.Jobs;
using Engine.Native;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>The patches of final nodes: those in view join the list of those that are drawn.</summary>
unsafe struct BuildPatchJob : IItemJob {
    public int Node_Patch_Num;
    public float TerrainHeight;
    public BoxesInView Boxes;
    public LodMap _LodMap;
    public NativeArray<TerrainLevel> Levels;
    public NativeArray<uint> FlagList;
    public NativeArray<UInt4> FinalNodeList;
    public NativeArray<RenderPatch> CulledPatchList;    // has room for all of the finest

    /// <summary>One node after another, straight into the list.</summary>
    public readonly void RunAll(int nodes) {
        var at = CulledPatchList.Pointer;
        for (int i = 0; i < nodes; i++) {
            ref readonly var node = ref FinalNodeList.Pointer[i];
            var coarser = _LodMap.Coarser(node.x, node.y, node.z);
            for (int row = 0; row < Node_Patch_Num; row++) at = AddRow(node, row, coarser, at);
        }
        FlagList[3] = (uint)(at - CulledPatchList.Pointer);
    }

    /// <summary>One node, while other threads add theirs.</summary>
    [SkipLocalsInit]
    public void Run(int index) {
        ref readonly var node = ref FinalNodeList.Pointer[index];
        var coarser = _LodMap.Coarser(node.x, node.y, node.z);
        // Holds one row at a time and isn't cleared, so only the first count entries mean
        // anything.
        var found = stackalloc RenderPatch[Node_Patch_Num];
        for (int row = 0; row < Node_Patch_Num; row++) {
            // Add returns the new total, so taking count off gives the first reserved slot: 2
            // patches after 10 make 12, and go to 10 and 11.
            uint count = (uint)(AddRow(node, row, coarser, found) - found), slot = Interlocked.Add(ref FlagList.Pointer[3], count) - count;
            new Span<RenderPatch>(found, (int)count).CopyTo(new(CulledPatchList.Pointer + slot, (int)count));
        }
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    readonly RenderPatch* AddRow(in UInt4 node, int row, Vector128<int> coarser, RenderPatch* at) {
        ref readonly var level = ref Levels.Pointer[node.z];
        // A node may reach past the terrain: with n = 2, node 3 covers patches 6 and 7, but only 6
        // if PatchesX is 7.
        uint n = (uint)Node_Patch_Num, firstX = node.x * n, z = node.y * n + (uint)row, end = Math.Min(firstX + n, level.PatchesX);
        if (z >= level.PatchesZ) return at;
        float size = level.PatchSize, middleZ = z * size + size / 2;
        // Coarser of (-1, 0, 1, 0) gives 1 in the third place to patches of the last column, and 0
        // elsewhere.
        bool hasSeam = Vector128.GreaterThanAny(coarser, Vector128<int>.Zero);
        for (uint x = firstX; x < end; x++) {
            float middleX = x * size + size / 2;
            // A node with w = 1 is wholly in view, so its patches skip the test.
            if (node.w != 1) {
                var height = level.PatchHeights[z * (uint)level.PatchRow + x];
                if (!Boxes.Sees(middleX, middleZ, size, height.X * TerrainHeight - 0.1f, height.Y * TerrainHeight + 0.1f, out _)) continue;
            }
            // Two wide stores, the second over the end of the first.
            Vector128.Create(middleX, middleZ, BitConverter.UInt32BitsToSingle(node.z), 0).Store((float*)at);
            (hasSeam ? Seams(coarser, x == firstX, row == 0, x == firstX + n - 1, row == n - 1) : default).Store((int*)&at->lodTrans);
            // Reached only by patches that are kept, so culled ones leave no gaps.
            at++;
        }
        return at;
    }

    // Only patches at the edge of their node meet coarser ground.
    static Vector128<int> Seams(Vector128<int> coarser, bool left, bool low, bool right, bool top) =>
        Vector128.Max(coarser, default) & Vector128.Create(left ? -1 : 0, low ? -1 : 0, right ? -1 : 0, top ? -1 : 0);
}

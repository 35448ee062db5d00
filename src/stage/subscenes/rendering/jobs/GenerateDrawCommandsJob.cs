using System.Numerics;
using System.Runtime.Intrinsics;
using System.Runtime.Intrinsics.X86;
using Engine.Graphics;
using Engine.Jobs;
using Vexmoor.CustomScene.Runtime.Rendering;

namespace Vexmoor.CustomScene.Runtime.Jobs;

/// <summary>Makes a draw of each window, with those of its instances that the view sees.</summary>
public unsafe struct GenerateDrawCommandsJob : IItemJob {
    public DrawSource* Draws;
    public ulong* Visibles;
    public BatchOutput* DrawCommands;
    public bool IsShadow;

    public void Run(int index) {
        var source = Draws[index];
        var batch = source.BatchInfo.Ptr;
        ref var key = ref batch->Key;
        DrawCommands->Draws[index] = new() {
            Batch = batch->BatchIDs[source.Window], Mesh = key.BatchMeshID, Material = key.BatchMaterialID, Part = key.SubMeshIndex, Mirrored = key.FlipWinding,
            FirstVisible = source.FirstVisible, VisibleCount = key.ShadowCastingMode == (int)(IsShadow ? ShadowMode.Off : ShadowMode.Only) ? 0 : List(batch->VisibleIndices.Pointer + source.FirstInstance, source)
        };
    }

    int List(int* bits, in DrawSource source) {
        int* to = DrawCommands->Visible + source.FirstVisible;
        int seen = 0, i = 0;
        // Eight at once: most views see none of them, or all.
        for (; Avx2.IsSupported && i + 8 <= source.Count; i += 8) {
            var at = Vector256.Load(bits + i);
            var words = Avx2.GatherVector256((int*)Visibles, at >>> 5, sizeof(int));
            uint some = Avx2.ShiftLeftLogicalVariable(words, (~at & Vector256.Create(31)).AsUInt32()).ExtractMostSignificantBits();
            if (some == 0xFF) {
                (Vector256<int>.Indices + Vector256.Create(i)).Store(to + seen);
                seen += 8;
            } else for (; some != 0; some &= some - 1) to[seen++] = i + BitOperations.TrailingZeroCount(some);
        }
        // Writes every number, and goes on only behind those that are seen.
        for (; i < source.Count; i++) {
            to[seen] = i;
            seen += (int)(Visibles[bits[i] >> 6] >> bits[i] & 1);
        }
        return seen;
    }
}

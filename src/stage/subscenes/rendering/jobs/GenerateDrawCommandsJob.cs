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
    /// <summary>0 when the view sees nothing at all, as the nearest parts of the shadows mostly do: then no list is gone through.</summary>
    public int* SeesAny;

    public void Run(int index) {
        var source = Draws[index];
        var batch = source.BatchInfo.Ptr;
        ref var key = ref batch->Key;
        bool isLeftOut = *SeesAny == 0 || key.ShadowCastingMode == (int)(IsShadow ? ShadowMode.Off : ShadowMode.Only);
        DrawCommands->Draws[index] = new() {
            Batch = batch->BatchIDs[source.Window], Mesh = key.BatchMeshID, Material = key.BatchMaterialID,
            Part = key.SubMeshIndex, Mirrored = key.FlipWinding,
            FirstVisible = source.FirstVisible,
            VisibleCount = isLeftOut ? 0 : List(batch->VisibleIndices.Pointer + source.FirstInstance, source),
        };
    }

    // Writes every number, and goes on only behind those that are seen.
    int List(int* bits, in DrawSource source) {
        int* to = DrawCommands->Visible + source.FirstVisible;
        int seen = 0;
        for (int i = 0; i < source.Count; i++) {
            to[seen] = i;
            seen += (int)(Visibles[bits[i] >> 6] >> bits[i] & 1);
        }
        return seen;
    }
}

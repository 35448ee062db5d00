/*
 * Turns visibility marks into lists: each run takes one batch, walks the stretches of
 * GrassVisibilityMask that belong to its elements, writes the marked slots from the batch's own
 * offset in Visibilities on, and stores how many there are.
 */
using Engine.Jobs;
using Engine.Native;
using Vexmoor.CustomScene.Runtime.Rendering;

namespace Vexmoor.CustomScene.Runtime.Grass;

/// <summary>Lists the grass of each batch that is marked, and takes the marks away.</summary>
public unsafe struct GrassVisibilityJob : IItemJob {
    public NativeList<PointerWrap<GrassBatch>> GrassBatches;
    public byte* GrassVisibilityMask;
    public NativeArray<VisibilityRange> VisibilityRanges;
    public int* Visibilities;

    public void Run(int index) {
        ref var range = ref VisibilityRanges[index];
        int* to = Visibilities + range.Offset;
        foreach (var layer in GrassBatches[index].Ptr->Elements) {
            if (layer.Proxy->HeapBlock.Empty) continue;
            int slot = (int)layer.Proxy->HeapBlock.begin + layer.GrassOffset, end = slot + layer.GrassCount;
            // Marks 0 0 1 1 0 from slot 10 to end 15: next is 2, slots 12 and 13 are listed, and
            // the search from 14 finds nothing more.
            while (true) {
                int next = new Span<byte>(GrassVisibilityMask + slot, end - slot).IndexOfAnyExcept((byte)0);       // most of it is out of view
                if (next < 0) break;
                for (slot += next; slot < end && GrassVisibilityMask[slot] != 0; slot++) {
                    GrassVisibilityMask[slot] = 0;
                    *to++ = slot;
                }
            }
        }
        range.Count = (int)(to - Visibilities) - range.Offset;
    }
}

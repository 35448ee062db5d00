using System.Runtime.CompilerServices;
using Engine.Native;

namespace Vexmoor.CustomScene.Runtime.Rendering;

/// <summary>Instances that one draw shows. Their data lie in windows of the instance buffer, each of them a batch of the engine.</summary>
public unsafe struct BatchInfo {
    public BatchInfoKey Key;
    /// <summary>One for each window; 0 until the engine knows it.</summary>
    public NativeList<uint> BatchIDs;
    /// <summary>-1 in none.</summary>
    public int IndexInDrawRange;
    public NativeList<PointerWrap<DrawInfo>> DrawInfos;
    /// <summary>The bit of each instance, side by side for the jobs.</summary>
    public NativeList<int> VisibleIndices;
    /// <summary>How many instances the windows hold.</summary>
    public int BufferCapacity;
    public NativeList<HeapBlock> HeapBlocks;
    public NativeShaderMetaData* ShaderMetaData;
    /// <summary>It waits for new windows or data.</summary>
    public bool IsDirty;
    /// <summary>Among these instances are all whose data the GPU doesn't have yet.</summary>
    public int FirstDirty, EndDirty;

    /// <summary>The data of some neighbours have changed.</summary>
    public void MarkDirty(int first, int count) {
        if (FirstDirty >= EndDirty) (FirstDirty, EndDirty) = (first, first + count);
        else (FirstDirty, EndDirty) = (Math.Min(FirstDirty, first), Math.Max(EndDirty, first + count));
        foreach (var drawInfo in DrawInfos.Span.Slice(first, count)) drawInfo.Ptr->Dirty = true;
    }

    public void AddDrawInfo(DrawInfo* drawInfo) {
        drawInfo->BatchInfo = (BatchInfo*)Unsafe.AsPointer(ref this);
        drawInfo->IndexInBatch = DrawInfos.Count;
        DrawInfos.Add(drawInfo);
        MarkDirty(drawInfo->IndexInBatch, 1);
        VisibleIndices.Add(drawInfo->MeshRendererProxy->VisibleIndex);
    }

    /// <summary>The last one takes the free place.</summary>
    public void RemoveDrawInfo(DrawInfo* drawInfo) {
        int place = drawInfo->IndexInBatch, last = DrawInfos.Count - 1;
        if (place != last) {
            var moved = DrawInfos[last].Ptr;
            moved->IndexInBatch = place;
            DrawInfos[place] = moved;
            MarkDirty(place, 1);
            VisibleIndices[place] = VisibleIndices[last];
        }
        DrawInfos.SetCount(last);
        VisibleIndices.SetCount(last);
        drawInfo->BatchInfo = null;
    }
}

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

    public void AddDrawInfo(DrawInfo* drawInfo) {
        drawInfo->BatchInfo = (BatchInfo*)Unsafe.AsPointer(ref this);
        (drawInfo->IndexInBatch, drawInfo->Dirty) = (DrawInfos.Count, true);
        DrawInfos.Add(drawInfo);
        VisibleIndices.Add(drawInfo->MeshRendererProxy->VisibleIndex);
    }

    /// <summary>The last one takes the free place.</summary>
    public void RemoveDrawInfo(DrawInfo* drawInfo) {
        int place = drawInfo->IndexInBatch, last = DrawInfos.Count - 1;
        if (place != last) {
            var moved = DrawInfos[last].Ptr;
            (moved->IndexInBatch, moved->Dirty) = (place, true);
            DrawInfos[place] = moved;
            VisibleIndices[place] = VisibleIndices[last];
        }
        DrawInfos.SetCount(last);
        VisibleIndices.SetCount(last);
        drawInfo->BatchInfo = null;
    }
}

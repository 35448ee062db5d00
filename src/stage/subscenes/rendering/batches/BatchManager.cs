/*
 * Groups draw infos with equal keys into batches, and batches with equal settings into draw
 * ranges, and keeps both reachable through maps of native records. Init must run before anything
 * else. Adding, removing or invalidating an instance puts its batch once on the dirty list,
 * through which later work finds what to refresh. A batch that becomes empty leaves its range,
 * gives its buffer windows back and goes into a pool, from which the next new batch is taken.
 * Dispose frees pooled records alone, so instances must be out by then.
 */
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Jobs;
using Engine.Native;

namespace Vexmoor.CustomScene.Runtime.Rendering;

/// <summary>
/// Joins the meshes of all pieces into batches: what differs only in its place and light is one draw. Their data lie in one
/// buffer of the GPU, which gets what has changed. Main thread only; jobs read the records in place.
/// </summary>
public sealed unsafe partial class BatchManager : IDisposable {
    internal const ulong MaxGPUAllocatorMemory = 1 << 30;
    /// <summary>
    /// In bytes: divided by Stride it gives 32768 elements of 16 bytes.
    /// </summary>
    internal const int GPUBufferSizeInitial = 524288;
    const int Stride = 16, MaxVisibilityCount = 66322432;

    /// <summary>A bit for each mesh renderer, from which views say what they see.</summary>
    public HeapAllocator VisibilityMaskAllocator;

    /// <summary>
    /// Hands out byte ranges up to the largest size the buffer may reach, not up to the present
    /// size of _graphicsBuffer.
    /// </summary>
    HeapAllocator _graphicsBufferAllocator;
    /// <summary>
    /// Stays null if compute uploads are off or unsupported, or if the shader isn't found.
    /// </summary>
    IBufferUploader? _uploader;
    NativeMap<BatchInfoKey, PointerWrap<BatchInfo>> _batchInfos;
    NativeMap<DrawRangeInfoKey, PointerWrap<DrawRangeInfo>> _drawRangeInfo;
    /// <summary>
    /// A batch stands in the dirty list at most once, and exactly while its IsDirty is set;
    /// RemoveBatchInfo relies on that.
    /// </summary>
    NativeList<PointerWrap<BatchInfo>> _dirtyBatchInfos, _batchInfoPool;
    NativeList<PointerWrap<DrawRangeInfo>> _drawRangeInfoPool;
    GpuBuffer _graphicsBuffer = null!;
    bool saidFull;

    /// <summary>The engine's side: meshes and materials are registered there.</summary>
    public BatchRenderer RendererGroup { get; private set; } = null!;

    public SubsceneRenderer? Renderer { get; private set; }

    /// <summary>Instance data are read through windows of limited size.</summary>
    public bool IsUsingConstantBuffer { get; private set; }

    public int ConstantBufferOffsetAlignment { get; private set; } = Stride;
    public int ConstantBufferMaxWindowSize { get; private set; } = (int)MaxGPUAllocatorMemory;

    public void Init(SubsceneRenderer renderer) {
        Renderer = renderer;
        // The smaller of 1 GB and the device's limit, rounded down to whole elements: a limit of
        // 1000 bytes would give 992.
        _graphicsBufferAllocator = new((ulong)Math.Min((long)MaxGPUAllocatorMemory, Gpu.Limit(GpuLimit.BufferBytes)) / Stride * Stride, Stride);
        VisibilityMaskAllocator = new(MaxVisibilityCount, 64);
        (_batchInfos, _drawRangeInfo) = (new(1024), new(32));
        (_dirtyBatchInfos, _batchInfoPool, _drawRangeInfoPool) = (new(32), new(128), new(32));
        (ranges, draws) = (new(32), new(1024));
        RendererGroup = new(OnPerformCulling);
        _graphicsBuffer = new(GPUBufferSizeInitial / Stride, Stride, "Scenery");
        // The switch is read just here, so changing it later doesn't affect this manager.
        if (RawBufferUploader.SupportsRawBufferUploader() && Asset.BuiltIn<ComputeProgram>("Shader/UploadBuffer") is { } shader)
            _uploader = new RawBufferUploader(shader, _graphicsBuffer);
        if (RawBufferUploader.DiagnosticsEnabled) BufferDiagnostics.ReportStart(this, _graphicsBuffer, _uploader as RawBufferUploader);
    }

    /// <summary>For devices that read instance data as constants.</summary>
    internal void UseConstantBuffer(int alignment, int windowSize) =>
        (IsUsingConstantBuffer, ConstantBufferOffsetAlignment, ConstantBufferMaxWindowSize) = (true, alignment, windowSize);

    /// <summary>Adds neighbours in memory, which stay there until they are removed.</summary>
    public void AddDrawInfos(DrawInfo* drawInfos, int num) { for (int i = 0; i < num; i++) AddDrawInfo(drawInfos + i); }

    /// <summary>From then on no job reads the piece that they belong to, even if none of it was drawn.</summary>
    public void RemoveDrawInfos(DrawInfo* drawInfos, int num) {
        // RemoveDrawInfo returns before its own wait if the info is in no batch; waiting here
        // covers a piece of which nothing was drawn.
        WaitForJobs();
        for (int i = 0; i < num; i++) RemoveDrawInfo(drawInfos + i);
    }

    /// <summary>Puts an instance into the batch of its like.</summary>
    public void AddDrawInfo(DrawInfo* drawInfo) {
        if (drawInfo->NumSubMeshes == 0) return;
        // Jobs read the records in place, so they must be done before a list changes.
        WaitForJobs();
        var renderer = drawInfo->MeshRendererProxy;
        // A difference in any of these fields needs a draw of its own. FlipWinding, for example,
        // separates a piece mirrored along one axis from an unmirrored one, though mesh and
        // material are the same.
        var key = new BatchInfoKey {
            BatchMaterialID = drawInfo->BatchMaterialID, BatchMeshID = renderer->BatchMeshID, SubMeshIndex = drawInfo->SubMeshIndex,
            LightingMode = renderer->LightingMode, ShadowCastingMode = renderer->ShadowCastingMode, ReceiveShadows = renderer->ReceiveShadows,
            FlipWinding = renderer->ObjectToWorld.HasOddNegativeScales(),
            Layer = renderer->Layer, RenderingLayerMask = renderer->RenderingLayerMask
        };
        if (!_batchInfos.TryGetValue(key, out var batch)) {
            batch = AllocateBatchInfo();
            // The key must be set before AddToDrawRange, which derives the range from it. A pooled
            // record still carries the key of its last use.
            batch.Ptr->Key = key;
            string shader = RendererGroup.GetMaterial(key.BatchMaterialID)?.Shader.Name ?? "";
            batch.Ptr->ShaderMetaData = ShaderMetaDataRegistry.Instance.GetShaderMetaData(shader, key.LightingMode, true);
            AddToDrawRange(batch.Ptr);
            _batchInfos.Add(key, batch);
        }
        batch.Ptr->AddDrawInfo(drawInfo);
        drawsChanged = true;
        MarkDirty(batch.Ptr);
    }

    /// <summary>Takes an instance out of its batch; a batch without any goes.</summary>
    public void RemoveDrawInfo(DrawInfo* drawInfo) {
        // Taken before the info leaves, because the batch is still needed afterwards to decide
        // whether it stays.
        var batch = drawInfo->BatchInfo;
        if (batch == null) return;
        WaitForJobs();
        batch->RemoveDrawInfo(drawInfo);
        drawsChanged = true;
        if (batch->DrawInfos.Count > 0) MarkDirty(batch); else RemoveBatchInfo(batch);
    }

    /// <summary>The place or light of an instance has changed.</summary>
    public void InvalidateDrawInfoData(DrawInfo* drawInfo) {
        if (drawInfo->BatchInfo == null) return;
        // Marks the data of this one instance within the batch; the call after it queues the batch
        // itself.
        drawInfo->BatchInfo->MarkDirty(drawInfo->IndexInBatch, 1);
        MarkDirty(drawInfo->BatchInfo);
    }

    /// <summary>Something has changed by which instances are joined.</summary>
    public void InvalidateDrawInfoRenderState(DrawInfo* drawInfo) {
        if (drawInfo->BatchInfo == null) return;
        // Finds the old batch by the pointer in the info, not by a key, so the renderer's settings
        // may already have changed. Adding then builds the key anew from the present settings.
        RemoveDrawInfo(drawInfo);
        AddDrawInfo(drawInfo);
    }

    void MarkDirty(BatchInfo* batch) {
        if (batch->IsDirty) return;
        batch->IsDirty = true;
        _dirtyBatchInfos.Add(batch);
    }

    /// <summary>
    /// The batch must leave the dirty list, its range and the map before it is pooled, or they
    /// would point to a record that is soon reused for other instances. Range and map are found by
    /// its key, which therefore stays untouched until then.
    /// </summary>
    void RemoveBatchInfo(BatchInfo* batch) {
        if (batch->IsDirty) TakeOut(_dirtyBatchInfos, IndexOf(_dirtyBatchInfos, batch));
        RemoveFromDrawRange(batch);
        while (batch->HeapBlocks.Count > 0) _graphicsBufferAllocator.Release(TakeWindow(batch));
        _batchInfos.Remove(batch->Key);
        FreeBatchInfo(batch);
    }

    void AddToDrawRange(BatchInfo* batch) {
        var key = batch->Key.GetDrawRangeInfoKey();
        if (!_drawRangeInfo.TryGetValue(key, out var range)) {
            range = AllocateDrawRangeInfo();
            range.Ptr->Key = key;
            _drawRangeInfo.Add(key, range);
        }
        // The count before adding is the index the batch is about to get; it later leaves the
        // range without a search.
        batch->IndexInDrawRange = range.Ptr->BatchInfos.Count;
        range.Ptr->BatchInfos.Add(batch);
    }

    void RemoveFromDrawRange(BatchInfo* batch) {
        var key = batch->Key.GetDrawRangeInfoKey();
        if (!_drawRangeInfo.TryGetValue(key, out var range)) {
            Log.Warning("Can't find draw range info");
            return;
        }
        var batches = range.Ptr->BatchInfos;
        // The last batch is told its new index before TakeOut moves it. If batch 1 of 4 leaves,
        // batch 3 becomes 1. If the leaving batch is itself the last, this changes nothing.
        batches[batches.Count - 1].Ptr->IndexInDrawRange = batch->IndexInDrawRange;
        TakeOut(batches, batch->IndexInDrawRange);
        // Comes after the swap, which still needs the old index.
        batch->IndexInDrawRange = -1;
        if (batches.Count > 0) return;
        if (_drawRangeInfo.Remove(key)) FreeDrawRangeInfo(range.Ptr); else Log.Warning("Can't remove draw range info");
    }

    /// <summary>
    /// Compares addresses one after another; gives -1 if the item isn't there.
    /// </summary>
    static int IndexOf<T>(NativeList<PointerWrap<T>> list, T* item) where T : unmanaged => list.Span.IndexOf(new PointerWrap<T>(item));

    // The last one takes the free place.
    static void TakeOut<T>(NativeList<PointerWrap<T>> list, int index) where T : unmanaged {
        // Removes without shifting, so order isn't kept: taking index 1 out of A, B, C, D leaves
        // A, D, C. The index must be valid and the list not empty.
        list[index] = list[list.Count - 1];
        list.SetCount(list.Count - 1);
    }

    // ---- records ----

    BatchInfo* AllocateBatchInfo() {
        // A reused record keeps the lists it was made with, so their memory is allocated just
        // once.
        if (Reused(_batchInfoPool) is var known && known != null) return known;
        var made = (BatchInfo*)NativeHeap.Allocate(sizeof(BatchInfo));
        (made->BatchIDs, made->DrawInfos, made->VisibleIndices, made->HeapBlocks, made->IndexInDrawRange) = (new(8), new(32), new(32), new(8), -1);
        return made;
    }

    /// <summary>
    /// HeapBlocks isn't cleared here: RemoveBatchInfo has emptied it while giving back the windows.
    /// </summary>
    void FreeBatchInfo(BatchInfo* batch) {
        batch->DrawInfos.Clear();
        batch->VisibleIndices.Clear();
        (batch->IndexInDrawRange, batch->BufferCapacity, batch->IsDirty, batch->FirstDirty, batch->EndDirty) = (-1, 0, false, 0, 0);
        _batchInfoPool.Add(batch);
    }

    DrawRangeInfo* AllocateDrawRangeInfo() {
        if (Reused(_drawRangeInfoPool) is var known && known != null) return known;
        var made = (DrawRangeInfo*)NativeHeap.Allocate(sizeof(DrawRangeInfo));
        made->BatchInfos = new(128);
        return made;
    }

    /// <summary>
    /// Its list is already empty, since RemoveFromDrawRange calls this only once no batch is left.
    /// </summary>
    void FreeDrawRangeInfo(DrawRangeInfo* range) => _drawRangeInfoPool.Add(range);

    /// <summary>
    /// Takes the record pooled last, or gives null to tell the caller to allocate one.
    /// </summary>
    static T* Reused<T>(NativeList<PointerWrap<T>> pool) where T : unmanaged {
        if (pool.Count == 0) return null;
        var last = pool[pool.Count - 1].Ptr;
        pool.SetCount(pool.Count - 1);
        return last;
    }

    /// <summary>Whoever has added instances has taken them out before.</summary>
    public void Dispose() {
        // Comes first, because jobs may still read the memory that is freed below.
        WaitForJobs();
        RendererGroup.Dispose();
        _uploader?.Dispose();
        _graphicsBuffer.DestroyNow();
        // Walks the pool, not the map: each batch gets here when its last instance is removed.
        foreach (var batch in _batchInfoPool) {
            batch.Ptr->BatchIDs.Dispose();
            batch.Ptr->DrawInfos.Dispose();
            batch.Ptr->VisibleIndices.Dispose();
            batch.Ptr->HeapBlocks.Dispose();
            NativeHeap.Free(batch.Ptr);
        }
        foreach (var range in _drawRangeInfoPool) {
            range.Ptr->BatchInfos.Dispose();
            NativeHeap.Free(range.Ptr);
        }
        _batchInfos.Dispose();
        _drawRangeInfo.Dispose();
        _dirtyBatchInfos.Dispose();
        _batchInfoPool.Dispose();
        _drawRangeInfoPool.Dispose();
        ranges.Dispose();
        draws.Dispose();
        foreach (var view in knownViews) view.Dispose();
        _graphicsBufferAllocator.Dispose();
        VisibilityMaskAllocator.Dispose();
        Renderer = null;
    }
}

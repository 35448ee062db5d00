/*
 * Gives batches their windows in the instance buffer and keeps the data there current.
 * UpdateBatches sizes the windows of dirty batches, registers new ones with the engine and lists
 * the draws again. UpdateBatchBuffers repeats this when a view is culled, then grows the buffer,
 * carries out the queued moves and sends what is dirty. That order matters: moves may reach beyond
 * the old end of the buffer, and new data must land after the old data has moved. The dirty list
 * is emptied only at the end of that second pass.
 */
using Engine;
using Engine.Graphics;
using Engine.Native;

namespace Vexmoor.CustomScene.Runtime.Rendering;

// Where the instances of a batch lie: cut into windows, each a block of the buffer that holds one array for each value.
public sealed unsafe partial class BatchManager {
    /// <summary>
    /// Byte addresses in the instance buffer. Windows get their new places at once, but their
    /// contents follow only in MoveWindows.
    /// </summary>
    readonly List<(int From, int To, int Bytes)> moves = [];

    /// <summary>
    /// Rounds down, so no instance is split: at 112 bytes each, a window of 16384 bytes holds 146.
    /// </summary>
    int InstancesPerWindow(BatchInfo* batch) => ConstantBufferMaxWindowSize / batch->ShaderMetaData->Size;

    /// <summary>
    /// The count isn't stored but read back from the length of the block. Each array's place
    /// depends on it, so a window can't change its count without moving its data.
    /// </summary>
    int InstancesInWindow(BatchInfo* batch, int window) => (int)batch->HeapBlocks[window].Length / batch->ShaderMetaData->Size;

    /// <summary>Once in each late update: gives every batch that has changed room for just its instances.</summary>
    public void UpdateBatches() {
        WaitForJobs();
        // A batch whose count is unchanged keeps its windows, and only its data are sent again.
        foreach (var batch in _dirtyBatchInfos) if (batch.Ptr->BufferCapacity != batch.Ptr->DrawInfos.Count) ReallocateBatchBuffers(batch.Ptr);
        foreach (var batch in _dirtyBatchInfos) AddBatch(batch.Ptr);
        if (drawsChanged) ListDraws();
    }

    // Full windows that are still needed stay where they are. What lay in the last one goes on to its successor.
    void ReallocateBatchBuffers(BatchInfo* batch) {
        int wanted = batch->DrawInfos.Count, size = batch->ShaderMetaData->Size;
        // With 100 per window, growing from 250 to 320 keeps two windows. The third, with 50
        // instances, is replaced by one of 100 that takes over those 50, and a fourth gets the
        // last 20. Shrinking from 250 to 120 keeps one window, and 20 instances of the second move
        // to a smaller one.
        int perWindow = InstancesPerWindow(batch), staying = Math.Min(wanted, batch->BufferCapacity) / perWindow;
        while (batch->HeapBlocks.Count > staying + 1) _graphicsBufferAllocator.Release(TakeWindow(batch));
        var last = batch->HeapBlocks.Count > staying ? TakeWindow(batch) : default;
        batch->BufferCapacity = staying * perWindow;
        drawsChanged = true;
        while (batch->BufferCapacity < wanted) {
            int count = Math.Min(wanted - batch->BufferCapacity, perWindow), known = Math.Min(count, (int)last.Length / size);
            // The old window is still held here, so the new one can't overlap it and the copy is
            // sound.
            var block = Allocate(batch, count);
            if (block.Empty && known > 0) {             // only in place of the old one
                // Giving up the old window may make room. Its data can't be copied then, so known
                // becomes 0 and the whole new window is marked dirty.
                _graphicsBufferAllocator.Release(last);
                (last, known) = (default, 0);
                block = Allocate(batch, count);
            }
            if (block.Empty) {
                LeaveUndrawn(batch);
                return;
            }
            if (known > 0) {
                // One move for each value, since its array begins elsewhere when the window holds
                // another number of instances.
                foreach (var parameter in batch->ShaderMetaData->Parameters)
                    moves.Add((Place(last, size, parameter.Offset), Place(block, size, parameter.Offset), known * parameter.Size));
                _graphicsBufferAllocator.Release(last);
                last = default;
            }
            batch->HeapBlocks.Add(block);
            batch->BatchIDs.Add(0);
            // Only instances that no move brings along have to be sent.
            batch->MarkDirty(batch->BufferCapacity + known, count - known);
            batch->BufferCapacity += count;
        }
        if (!last.Empty) _graphicsBufferAllocator.Release(last);
    }

    HeapBlock Allocate(BatchInfo* batch, int count) =>
        _graphicsBufferAllocator.Allocate((ulong)count * (ulong)batch->ShaderMetaData->Size, (uint)ConstantBufferOffsetAlignment);

    // Where the array of a value begins.
    static int Place(HeapBlock window, int size, int offset) => (int)window.begin + (int)window.Length / size * offset;

    // Until it changes again: maybe there is room then.
    void LeaveUndrawn(BatchInfo* batch) {
        while (batch->HeapBlocks.Count > 0) _graphicsBufferAllocator.Release(TakeWindow(batch));
        // Now it differs from the number of instances, so the next pass over this batch as dirty
        // tries to allocate again.
        batch->BufferCapacity = 0;
        if (!saidFull)
            Log.Error($"The {_graphicsBufferAllocator.OnePastHighestUsedAddress >> 20} MB for instances of scenery are full: some of it is not drawn");
        saidFull = true;
    }

    // Takes out the last one; its block is still in use.
    HeapBlock TakeWindow(BatchInfo* batch) {
        int last = batch->HeapBlocks.Count - 1;
        var block = batch->HeapBlocks[last];
        // 0 means that the engine was never told of this window.
        if (batch->BatchIDs[last] != 0) RendererGroup.Remove(batch->BatchIDs[last]);
        batch->HeapBlocks.SetCount(last);
        batch->BatchIDs.SetCount(last);
        return block;
    }

    // Tells the engine where the values of new windows begin.
    void AddBatch(BatchInfo* batch) {
        var parameters = batch->ShaderMetaData->Parameters.Span;
        Span<BatchValue> values = stackalloc BatchValue[parameters.Length];
        for (int window = 0; window < batch->HeapBlocks.Count; window++) {
            if (batch->BatchIDs[window] != 0) continue;
            int begin = (int)batch->HeapBlocks[window].begin, count = InstancesInWindow(batch, window);
            // With constant buffers an address counts from the window, whose begin is passed to
            // Add; otherwise it counts from the start of the buffer. With begin 4096, 10 instances
            // and offset 48 that is 480 or 4576.
            for (int i = 0; i < values.Length; i++) values[i] = new(parameters[i].NameID, (IsUsingConstantBuffer ? 0 : begin) + count * parameters[i].Offset);
            batch->BatchIDs[window] = RendererGroup.Add(values, _graphicsBuffer, IsUsingConstantBuffer ? begin : 0, batch->Key.BatchMaterialID);
            drawsChanged = true;
        }
    }

    // ---- data ----

    // Once a frame, before the first view looks: later ones find nothing dirty.
    void UpdateBatchBuffers() {
        if (_dirtyBatchInfos.Count == 0 && !drawsChanged) return;
        UpdateBatches();                                // something may have changed since the late update
        // Before the moves, whose targets may lie beyond the present end.
        GrowBuffer();
        MoveWindows();
        foreach (var batch in _dirtyBatchInfos) {
            FillBatchBuffers(batch.Ptr);
            (batch.Ptr->IsDirty, batch.Ptr->FirstDirty, batch.Ptr->EndDirty) = (false, 0, 0);
        }
        _dirtyBatchInfos.Clear();
        _uploader?.Upload();
    }

    void GrowBuffer() {
        ulong needed = _graphicsBufferAllocator.OnePastHighestUsedAddress;
        // On its way something may have lain higher.
        foreach (var (from, to, bytes) in moves) needed = Math.Max(needed, (ulong)(Math.Max(from, to) + bytes));
        long count = _graphicsBuffer.Count;
        if ((ulong)count * Stride >= needed) return;
        while ((ulong)count * Stride < needed) count *= 2;
        // Doubling may overshoot what the GPU allows in one buffer.
        count = Math.Min(count, Gpu.Limit(GpuLimit.BufferBytes) / Stride);
        if (RawBufferUploader.DiagnosticsEnabled) BufferDiagnostics.Grown(_graphicsBuffer.Count, (int)count, needed);
        var larger = new GpuBuffer((int)count, Stride, "Scenery");
        // Instances that aren't dirty won't be sent again, so their data must be carried over
        // before the old buffer goes.
        CommandList.Now.Copy(_graphicsBuffer, 0, larger, 0, _graphicsBuffer.Count * Stride);
        _graphicsBuffer.DestroyNow();
        _graphicsBuffer = larger;
        _uploader?.UpdateGraphicsBuffer(_graphicsBuffer);
        // Registered windows still refer to the old buffer. Those with ID 0 have no registration
        // to change.
        foreach (var (_, batch) in _batchInfos) foreach (uint id in batch.Ptr->BatchIDs) if (id != 0) RendererGroup.SetData(id, _graphicsBuffer);
    }

    // In their order: a place that is free again may already be another one's.
    void MoveWindows() {
        if (moves.Count == 0) return;
        using var commands = CommandList.Take("Scenery");
        foreach (var (from, to, bytes) in moves) commands.Copy(_graphicsBuffer, from, _graphicsBuffer, to, bytes);
        commands.Run();
        moves.Clear();
    }

    // Neighbours that have changed go together.
    void FillBatchBuffers(BatchInfo* batch) {
        if (RawBufferUploader.DiagnosticsEnabled) BufferDiagnostics.Filled(batch, InstancesPerWindow(batch));
        int first = 0;
        for (int window = 0; window < batch->HeapBlocks.Count; window++) {
            int count = InstancesInWindow(batch, window);
            var drawInfos = batch->DrawInfos.Span.Slice(first, count);
            // The dirty stretch counts through the whole batch, so it is cut to this window. With
            // windows of 100, the stretch 90 to 130 becomes 90 to 100 in the first and 0 to 30 in
            // the second.
            int end = Math.Min(count, batch->EndDirty - first);
            for (int i = Math.Max(0, batch->FirstDirty - first); i < end; i++) {
                int from = i;
                // Stops at a clean instance or the end. The outer loop then steps over that clean
                // one, which needs no second look.
                for (; i < end && drawInfos[i].Ptr->Dirty; i++) drawInfos[i].Ptr->Dirty = false;
                if (i > from) Send(batch, window, drawInfos[from..i], from);
            }
            first += count;
        }
    }

    void Send(BatchInfo* batch, int window, ReadOnlySpan<PointerWrap<DrawInfo>> drawInfos, int from) {
        int begin = (int)batch->HeapBlocks[window].begin, count = InstancesInWindow(batch, window);
        foreach (var parameter in batch->ShaderMetaData->Parameters) {
            // Window, then array, then instance: begin 4096, 10 instances, offset 48, size 64 and
            // from 2 give 4096 + 480 + 128 = 4704.
            int bytes = drawInfos.Length * parameter.Size, address = begin + count * parameter.Offset + from * parameter.Size;
            var data = (byte*)NativeHeap.Allocate(bytes, Lifetime.Frame, clear: false);
            BatchBufferUtils.FillBatchBuffer(parameter, drawInfos, data);
            if (_uploader != null) _uploader.AddData(data, address, bytes);
            else {
                if (RawBufferUploader.DiagnosticsEnabled) BufferDiagnostics.Copied(address, bytes, _graphicsBuffer);
                CommandList.Now.Write(_graphicsBuffer, new ReadOnlySpan<byte>(data, bytes), address);
            }
        }
    }
}

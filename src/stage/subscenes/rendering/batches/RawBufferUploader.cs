/*
 * Collects changed bytes during a frame and writes them into the target buffer when Upload is
 * called. AddData copies the bytes at once, so the source may change afterwards, and cuts them
 * into orders of at most 16 float4s. Upload writes a few orders directly and leaves more to a
 * compute shader, then empties both lists. Whenever one of the buffers is replaced, Bind must run
 * again before the next dispatch.
 */
using Engine;
using Engine.Graphics;
using Engine.Native;

namespace Vexmoor.CustomScene.Runtime.Rendering;

/// <summary>
/// Packs all that changes in a frame into one block with a list of orders, and lets the GPU bring each piece to its place.
/// </summary>
public sealed unsafe class RawBufferUploader : IBufferUploader {
    internal const int DataChunkFloat4Count = 16, MaxDispatchCount = 1024, Float4 = 16;
    const int FewOrders = 4;                            // these are copied one by one in less time than it takes to send the GPU orders

    /// <summary>Reports sizes and limits, traces every upload and reads back what has arrived. Slow.</summary>
    public static bool DiagnosticsEnabled;

    /// <summary>Off for devices that can't be trusted with it: scenery made from then on copies its data directly.</summary>
    public static bool AllowRawBufferUploader = true;

    readonly ComputeProgram _uploadShader;
    readonly int _uploadKernalIndex, _threadGroupSize;
    /// <summary>
    /// Holds the index of the first order of a dispatch and their number.
    /// </summary>
    readonly GpuBuffer _uploadInfoOffsetCountBuffer = new(2, 4, "Part of the upload orders");
    GpuBuffer _targetBuffer, _uploadInfoBuffer = new(64, Float4, "Upload orders"), _uploadDataBuffer = new(32, Float4, "Upload data");
    readonly NativeList<UploadInfo> _uploadInfo = new(64);
    readonly NativeList<byte> _uploadData = new(512);

    public RawBufferUploader(ComputeProgram uploadShader, GpuBuffer targetBuffer) {
        // Buffers are bound to a copy of its own, which Dispose can destroy without touching the
        // program passed in.
        _uploadShader = uploadShader.Copy();
        _uploadKernalIndex = uploadShader.FindKernel("Upload");
        _threadGroupSize = Enumerable.Range(0, 3).Aggregate(1, (size, axis) => size * uploadShader.GroupSize(_uploadKernalIndex, axis));
        _targetBuffer = targetBuffer;
        Bind();
    }

    public int ThreadGroupSize => _threadGroupSize;

    public static bool SupportsRawBufferUploader() => AllowRawBufferUploader && Gpu.IsPresent;

    public void AddData(void* src, int bufferAddress, int sizeInBytes) {
        if (DiagnosticsEnabled) BufferDiagnostics.Queued(bufferAddress, sizeInBytes);
        // Must be read before the bytes are added: the present end of the data is where they will
        // begin.
        uint from = (uint)(_uploadData.Count / Float4), to = (uint)(bufferAddress / Float4);
        _uploadData.AddRange(new ReadOnlySpan<byte>(src, sizeInBytes));
        // 25 float4s become an order of 16 and one of 9; a size of 0 adds none.
        for (int left = sizeInBytes / Float4; left > 0; left -= DataChunkFloat4Count) {
            _uploadInfo.Add(new() { SrcOffsetInFloat4 = from, DstOffsetInFloat4 = to, SizeInFloat4 = (uint)Math.Min(left, DataChunkFloat4Count) });
            from += DataChunkFloat4Count;
            to += DataChunkFloat4Count;
        }
    }

    public void Upload() {
        if (_uploadInfo.Count == 0) return;
        // Diagnostics force the way through the shader, however few the orders, as that is what
        // they check.
        if (_uploadInfo.Count <= FewOrders && !DiagnosticsEnabled) Copy(); else Order();
        _uploadInfo.Clear();
        _uploadData.Clear();
    }

    void Copy() {
        using var commands = CommandList.Take("UploadBuffer");
        foreach (var order in _uploadInfo) {
            var data = _uploadData.Span.Slice((int)order.SrcOffsetInFloat4 * Float4, (int)order.SizeInFloat4 * Float4);
            commands.Write<byte>(_targetBuffer, data, (int)order.DstOffsetInFloat4 * Float4);
        }
        commands.Run();
    }

    void Order() {
        // The single | is needed: with || the second buffer wouldn't grow if the first one did.
        if (Grow(ref _uploadInfoBuffer, _uploadInfo.Count) | Grow(ref _uploadDataBuffer, _uploadData.Count / Float4)) Bind();
        if (DiagnosticsEnabled) BufferDiagnostics.CheckOrders(_uploadInfo.Span, _uploadData.Count, _uploadDataBuffer, _targetBuffer);
        using var commands = CommandList.Take("UploadBuffer");
        commands.Write<UploadInfo>(_uploadInfoBuffer, _uploadInfo.Span);
        commands.Write<byte>(_uploadDataBuffer, _uploadData.Span);
        // With groups of 64 threads a dispatch takes up to 65536 orders, so 100000 are split into
        // 65536 and 34464.
        for (int first = 0, count; first < _uploadInfo.Count; first += count) {
            count = Math.Min(_uploadInfo.Count - first, _threadGroupSize * MaxDispatchCount);
            // Written into the same command list just before its dispatch, so each dispatch finds
            // its own range.
            commands.Write<uint>(_uploadInfoOffsetCountBuffer, [(uint)first, (uint)count]);
            // Rounds up, so that a last, partly filled group runs too: 34464 orders need 539
            // groups of 64.
            commands.Dispatch(_uploadShader, _uploadKernalIndex, (count + _threadGroupSize - 1) / _threadGroupSize);
        }
        commands.Run();
        if (DiagnosticsEnabled) BufferDiagnostics.CheckArrival(_uploadInfo.Span, _uploadDataBuffer, _targetBuffer);
    }

    /// <summary>
    /// Orders already queued go into the new buffer at their old addresses.
    /// </summary>
    public void UpdateGraphicsBuffer(GpuBuffer buffer) {
        _targetBuffer = buffer;
        Bind();
    }

    /// <summary>
    /// The old contents are dropped, which is fine because Order writes all data afterwards. Sizes
    /// are powers of two: 65 orders get room for 128.
    /// </summary>
    static bool Grow(ref GpuBuffer buffer, int count) {
        if (count <= buffer.Count) return false;
        var larger = new GpuBuffer((int)System.Numerics.BitOperations.RoundUpToPowerOf2((uint)count), buffer.Stride, buffer.Name);
        buffer.DestroyNow();
        buffer = larger;
        return true;
    }

    void Bind() {
        _uploadShader.SetBuffer(UploadShaderPropertyIds.UploadInfoBuffer, _uploadInfoBuffer);
        _uploadShader.SetBuffer(UploadShaderPropertyIds.SrcBuffer, _uploadDataBuffer);
        _uploadShader.SetBuffer(UploadShaderPropertyIds.DstBuffer, _targetBuffer);
        _uploadShader.SetBuffer(UploadShaderPropertyIds.UploadInfoOffsetCount, _uploadInfoOffsetCountBuffer);
    }

    /// <summary>
    /// The target isn't destroyed here; it belongs to whoever passed it in.
    /// </summary>
    public void Dispose() {
        _uploadInfo.Dispose();
        _uploadData.Dispose();
        _uploadInfoBuffer.DestroyNow();
        _uploadDataBuffer.DestroyNow();
        _uploadInfoOffsetCountBuffer.DestroyNow();
        _uploadShader.DestroyNow();
    }
}

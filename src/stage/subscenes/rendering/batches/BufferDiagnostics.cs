/*
 * Checks and logs what instance buffers and uploads do, without changing any buffer. ReportStart
 * runs at the end of BatchManager.Init and lists the device's properties, then compares its limits
 * with what the renderer needs. While running, RawBufferUploader reports each piece of data
 * through Queued, has its orders checked by CheckOrders before they run, and by CheckArrival
 * afterwards. Findings go only into the log: nothing is stopped or corrected. CheckArrival reads
 * whole buffers back and waits for the GPU, which makes it the costly step.
 */
using System.Numerics;
using System.Runtime.InteropServices;
using System.Text;
using Engine;
using Engine.Graphics;

namespace Vexmoor.CustomScene.Runtime.Rendering;

/// <summary>What <see cref="RawBufferUploader.DiagnosticsEnabled"/> writes into the log, for graphics cards that show scenery at wrong places.</summary>
static unsafe class BufferDiagnostics {
    /// <summary>
    /// FirstData and FirstOrders repeat the sizes with which RawBufferUploader creates its buffers,
    /// 32 elements of 16 bytes and 64 orders; they must be changed together.
    /// </summary>
    const int Float4 = RawBufferUploader.Float4, FirstData = 512, FirstOrders = 64;

    static void Info(string text) => Log.Info("[DOTSBuffer] " + text);
    static void Error(string text) => Log.Error("[DOTSBuffer] " + text);

    // ---- at the start ----

    public static void ReportStart(BatchManager manager, GpuBuffer buffer, RawBufferUploader? uploader) {
        var device = App.Device;
        long largest = Gpu.Limit(GpuLimit.BufferBytes);
        var text = new StringBuilder("[DOTSBuffer] ===== Init Diagnostics =====\n");
        // Appends to the shared text, so the report has the order of the calls below.
        void Line(string kind, string what, object value) => text.Append($"  [{kind}] {what}: {value}\n");
        Line("Device", "name", device.GraphicsName);
        Line("Device", "vendor", device.GraphicsVendor);
        Line("Device", "type", "OpenGL");
        Line("Device", "version", device.GraphicsVersion);
        Line("Device", "memory in MB", device.GraphicsMegabytes);
        Line("Device", "operating system", device.OperatingSystem);
        Line("Buffer", "target", manager.IsUsingConstantBuffer ? "ConstantBuffer" : "RawBuffer");
        Line("Buffer", "kind", manager.IsUsingConstantBuffer ? "Constant" : "Raw");
        Line("Buffer", "elements", buffer.Count);
        Line("Buffer", "bytes of each", buffer.Stride);
        // Widened before multiplying, so that a buffer beyond 2 GB doesn't overflow an int.
        Line("Buffer", "bytes", (long)buffer.Count * buffer.Stride);
        Line("Buffer", "constant buffers", manager.IsUsingConstantBuffer);
        Line("Buffer", "window in bytes", manager.ConstantBufferMaxWindowSize);
        Line("Buffer", "window in float4s", manager.ConstantBufferMaxWindowSize / Float4);
        Line("Buffer", "offset alignment", manager.ConstantBufferOffsetAlignment);
        Line("Buffer", "largest in bytes", largest);
        // Shifting by 20 divides by 1048576, so 1073741824 bytes are shown as 1024.
        Line("Buffer", "largest in MB", largest >> 20);
        Line("Compute", "supported", Gpu.IsPresent);
        Line("Compute", "buffers of a compute shader", Gpu.Limit(GpuLimit.ComputeBuffers));
        Line("Compute", "buffers of a vertex shader", Gpu.Limit(GpuLimit.VertexBuffers));
        Line("Compute", "largest group", Gpu.Limit(GpuLimit.GroupThreads));
        Line("Compute", "largest group by axis", $"{Gpu.Limit(GpuLimit.GroupSizeX)} {Gpu.Limit(GpuLimit.GroupSizeY)} {Gpu.Limit(GpuLimit.GroupSizeZ)}");
        Line("Uploader", "exists", uploader != null);
        if (uploader == null) text.Append("  [Uploader] the data are copied directly\n");
        else {
            Line("Uploader", "threads of a group", uploader.ThreadGroupSize);
            Line("Uploader", "DataChunkFloat4Count", RawBufferUploader.DataChunkFloat4Count);
            Line("Uploader", "MaxDispatchCount", RawBufferUploader.MaxDispatchCount);
            Line("Uploader", "float4s of a dispatch", Float4sOfDispatch(uploader));
            Line("Uploader", "first data", $"{FirstData} bytes, {FirstData / Float4} float4s");
            Line("Uploader", "first orders", FirstOrders);
        }
        Log.Error(text.Append("[DOTSBuffer] ===========================").ToString());
        ValidateLimits(uploader, largest);
    }

    /// <summary>
    /// The most that one dispatch can move: each thread takes one order of up to 16 float4s. With
    /// 64 threads that is 64 * 16 * 1024 = 1048576 float4s, or 16 MB.
    /// </summary>
    static int Float4sOfDispatch(RawBufferUploader uploader) =>
        uploader.ThreadGroupSize * RawBufferUploader.DataChunkFloat4Count * RawBufferUploader.MaxDispatchCount;

    /// <summary>
    /// Gathers all violations before it writes, so one entry shows them together. Its level is
    /// error as soon as one limit is missed, and info otherwise.
    /// </summary>
    static void ValidateLimits(RawBufferUploader? uploader, long largest) {
        var text = new StringBuilder("[DOTSBuffer] ===== Limit Validation =====\n");
        bool isWell = true;
        void Check(string what, long has, string needed, long least) {
            // A limit that is just reached is enough; only a smaller one is noted.
            if (has >= least) return;
            isWell = false;
            text.Append($"  [VIOLATION] {what} {has} < {needed} {least}\n");
        }
        Check("largest buffer", largest, "first instance buffer", BatchManager.GPUBufferSizeInitial);
        // Reports a device that can't hold the full 1024 MB, even though Init then makes do with
        // less: a limit of 512 MB is noted as 512 < 1024.
        Check("largest buffer in MB", largest >> 20, "space for instances in MB", (long)BatchManager.MaxGPUAllocatorMemory >> 20);
        if (uploader != null) {
            Check("largest group along x", Gpu.Limit(GpuLimit.GroupSizeX), "threads of a group", uploader.ThreadGroupSize);
            Check("largest group", Gpu.Limit(GpuLimit.GroupThreads), "threads of a group", uploader.ThreadGroupSize);
            // The four that RawBufferUploader.Bind sets: orders, data, target, and the pair of
            // offset and count.
            Check("buffers of a compute shader", Gpu.Limit(GpuLimit.ComputeBuffers), "buffers of the upload", 4);
            Check("largest buffer", largest, "first data", FirstData);
            text.Append($"  [INFO] a dispatch copies {Float4sOfDispatch(uploader)} float4s, {Float4sOfDispatch(uploader) * Float4 / 1024} KB\n");
        }
        if (isWell) text.Append("  [OK] 所有限制均在可接受范围内\n");
        text.Append("[DOTSBuffer] ============================");
        if (isWell) Log.Info(text.ToString()); else Log.Error(text.ToString());
    }

    // ---- in each frame ----

    public static void Grown(int before, int count, ulong highest) =>
        Info($"the instance buffer grows from {before} to {count} elements of {Float4} bytes; used up to byte {highest}, float4 {highest / Float4}");

    /// <summary>
    /// Lists which draw infos lie in which window, assuming that windows are filled in the order of
    /// HeapBlocks. The size must be above 0, since the windows are divided by it.
    /// </summary>
    public static void Filled(BatchInfo* batch, int perWindow) {
        int size = batch->ShaderMetaData->Size, first = 0;
        // With 100 draw infos of 96 bytes this is 9600 / 16 = 600.
        long float4s = (long)batch->DrawInfos.Count * size / Float4;
        Info($"a batch of {batch->DrawInfos.Count} draw infos in {batch->HeapBlocks.Count} windows: "
            + $"{size} bytes each, {perWindow} in a window, {float4s} float4s in all");
        foreach (var block in batch->HeapBlocks) {
            // Whole instances that fit: a window of 65536 bytes holds 682 of 96 bytes, and 64
            // bytes stay unused. This is room, not use, so the numbers can run past the last draw
            // info.
            int count = (int)block.Length / size;
            // Ends are exclusive, hence the - 1: a window of 960 bytes at byte 960 covers float4s
            // 60 to 119.
            Info($"window at byte {block.begin}, float4 {block.begin / Float4}: {block.Length} bytes, "
                + $"draw infos {first} to {first + count - 1}, up to float4 {block.end / Float4 - 1}");
            first += count;
        }
    }

    public static void Copied(int address, int bytes, GpuBuffer into) {
        string text = $"copies {bytes / Float4} float4s to float4 {address / Float4} of {into.Count}";
        // The end may equal the count. In a buffer of 32768 elements, 16 bytes at address 524272
        // just fit, while 32 bytes there are an error.
        if ((address + bytes) / Float4 > into.Count) Error(text); else Info(text);
    }

    public static void Queued(int address, int bytes) {
        Info($"queues {bytes} bytes for byte {address}, float4s {address / Float4} to {(address + bytes) / Float4 - 1}");
        // Rounds up, to match the orders that AddData makes: 400 bytes are 25 float4s, which give
        // (25 + 15) / 16 = 2 pieces, of 16 and 9.
        int pieces = (bytes / Float4 + RawBufferUploader.DataChunkFloat4Count - 1) / RawBufferUploader.DataChunkFloat4Count;
        if (pieces > 1) Info($"in {pieces} pieces");
    }

    /// <summary>Before the orders run: none may write where another one does, or read beyond the data.</summary>
    public static void CheckOrders(ReadOnlySpan<UploadInfo> orders, int dataBytes, GpuBuffer data, GpuBuffer target) {
        // Holds each target float4 that some order writes; one that is already in it has two
        // writers, whose order on the GPU isn't certain.
        var written = new HashSet<uint>();
        uint sourceEnd = 0, targetEnd = 0;
        foreach (var order in orders) {
            // Goes through single float4s rather than whole orders, so that a partial overlap is
            // found too. Each clash is logged and the check goes on.
            for (uint i = 0; i < order.SizeInFloat4; i++) {
                if (!written.Add(order.DstOffsetInFloat4 + i)) Error("Upload data error");
                if (order.SrcOffsetInFloat4 + i >= dataBytes / Float4) Error("Upload data range error");
            }
            // Both ends are exclusive, so below they may equal the number of elements.
            sourceEnd = Math.Max(sourceEnd, order.SrcOffsetInFloat4 + order.SizeInFloat4);
            targetEnd = Math.Max(targetEnd, order.DstOffsetInFloat4 + order.SizeInFloat4);
        }
        Info($"uploads {orders.Length} orders with {dataBytes} bytes, "
            + $"up to float4 {sourceEnd} of {data.Count} in the data and {targetEnd} of {target.Count} in the target");
        if (sourceEnd > data.Count) Error("the buffer of the data is too small");
        if (targetEnd > target.Count) Error("the target is too small");
        foreach (var order in orders) Info($"order from {order.SrcOffsetInFloat4} to {order.DstOffsetInFloat4}, {order.SizeInFloat4} float4s");
    }

    /// <summary>After they have run: something must have arrived wherever something was sent.</summary>
    public static void CheckArrival(ReadOnlySpan<UploadInfo> orders, GpuBuffer data, GpuBuffer target) {
        // Each buffer is read once as a whole, and the orders then pick their slices from it.
        ReadOnlySpan<Vector4> sent = Read(data), arrived = Read(target);
        foreach (var order in orders) {
            var from = sent.Slice((int)order.SrcOffsetInFloat4, (int)order.SizeInFloat4);
            var to = arrived.Slice((int)order.DstOffsetInFloat4, (int)order.SizeInFloat4);
            // Tests for presence, not equality. An order counts as lost when it sent something
            // other than zeros and its target holds nothing but zeros; one that sent only zeros
            // can't be judged and is passed over.
            if (!from.ContainsAnyExcept(Vector4.Zero) || to.ContainsAnyExcept(Vector4.Zero)) continue;
            Error($"a compute write failed: float4 {order.SrcOffsetInFloat4} did not arrive at {order.DstOffsetInFloat4}");
            // The first loss ends the check, so the line that reports success is reached only if
            // none was found.
            return;
        }
        Info($"all {orders.Length} orders have arrived");
    }

    /// <summary>
    /// Blocks until the GPU has delivered the data. The copy is made of 16-byte vectors, so indices
    /// in it are the float4 offsets of the orders.
    /// </summary>
    static Vector4[] Read(GpuBuffer buffer) {
        var read = buffer.ReadAsync();
        read.Finish();
        return MemoryMarshal.Cast<byte, Vector4>(read.Result).ToArray();
    }
}

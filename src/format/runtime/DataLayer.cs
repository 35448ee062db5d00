namespace Format;

/// <summary>One layer of a data file. Keep it as long as anything in it is read.</summary>
public sealed unsafe class DataLayer : IDisposable {
    internal const int RootPosition = 4;

    public IByteBuffer? ByteBuffer { get; set; }

    public void InitBuffer(IByteBuffer byteBuffer) => ByteBuffer = byteBuffer;

    /// <summary>
    /// The record that everything else hangs on; not valid when the layer has none. Throws when jobs,
    /// which read without checks, could not trust the layer.
    /// </summary>
    public T GetRootObject<T>() where T : struct, IByteBufferObject {
        var root = UnmanagedBufferOp.ReadObject<T>(new Offset(ByteBuffer!.Buffer, ByteBuffer.Length, RootPosition));
        if (root is IJobData data) data.CheckForJobs();
        return root;
    }

    public void Dispose() {
        ByteBuffer?.Dispose();
        ByteBuffer = null;
    }
}

using Engine;

namespace Format;

/// <summary>One layer of a data file. Keep it as long as anything in it is read.</summary>
public sealed unsafe class DataLayer : IDisposable {
    internal const int RootPosition = 4;

    public IByteBuffer? ByteBuffer { get; set; }

    public void InitBuffer(IByteBuffer byteBuffer) => ByteBuffer = byteBuffer;

    /// <summary>
    /// The record that everything else hangs on; not valid when the layer has none, or when jobs, which read without
    /// checks, could not trust the layer. The log then says why.
    /// </summary>
    public T GetRootObject<T>() where T : struct, IByteBufferObject {
        try {
            return OpenRoot<T>();
        } catch (Exception e) when (e is FormatException or IndexOutOfRangeException) {
            Log.Error($"A damaged layer of a data file stays closed: {typeof(T).Name}, {e.Message}");
            return default;
        }
    }

    /// <summary>The same, but throws what is wrong.</summary>
    internal T OpenRoot<T>() where T : struct, IByteBufferObject {
        var root = UnmanagedBufferOp.ReadObject<T>(new Offset(ByteBuffer!.Buffer, ByteBuffer.Length, RootPosition));
        if (root is IJobData data) data.CheckForJobs();
        return root;
    }

    public void Dispose() {
        ByteBuffer?.Dispose();
        ByteBuffer = null;
    }
}

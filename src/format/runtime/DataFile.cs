namespace Format;

/// <summary>
/// An open data file: a signature, a table, and layers that stand on their own. Nothing is copied or parsed;
/// layers are windows on the same memory.
/// </summary>
public sealed unsafe class DataFile : IDisposable {
    public static readonly byte[] MagicNumber = "VXM\0"u8.ToArray();
    internal const int TablePosition = 8, TableEntry = 8;

    public int NumDataLayers { get; set; }
    public IByteBuffer? ByteBuffer { get; set; }

    public static DataFile FromUnmanagedBuffer(byte* buffer, int length, bool ownsBuffer) => FromByteBuffer(new UnmanagedBuffer(buffer, length, ownsBuffer));
    public static DataFile FromUnmanagedBuffer(nint buffer, int length, bool ownsBuffer) => FromUnmanagedBuffer((byte*)buffer, length, ownsBuffer);
    public static DataFile FromBytes(byte[] bytes) => FromByteBuffer(UnmanagedBuffer.FromBytes(bytes));

    /// <summary>Throws for anything but a data file, and then lets go of the buffer.</summary>
    public static DataFile FromByteBuffer(IByteBuffer buffer) {
        var file = new DataFile();
        try {
            file.InitBuffer(buffer);
            return file;
        } catch {
            file.Dispose();
            throw;
        }
    }

    public void InitBuffer(IByteBuffer byteBuffer) {
        ByteBuffer = byteBuffer;
        for (int i = 0; i < MagicNumber.Length; i++)
            if (UnmanagedBufferOp.ReadByte(At(i)) != MagicNumber[i]) throw new FormatException();
        NumDataLayers = UnmanagedBufferOp.ReadInt(At(MagicNumber.Length));
    }

    /// <summary>A new window on a layer; it stays readable after the file is disposed.</summary>
    public DataLayer GetDataLayer(int layerIdx) {
        if (layerIdx < 0 || layerIdx >= NumDataLayers) throw new IndexOutOfRangeException();
        var entry = At(0).Element(TablePosition, layerIdx, TableEntry);
        int offset = UnmanagedBufferOp.ReadInt(entry), length = UnmanagedBufferOp.ReadInt(entry + sizeof(int));
        var layer = new DataLayer();
        layer.InitBuffer(ByteBuffer!.Slice(offset, length));
        return layer;
    }

    Offset At(int value) => new(ByteBuffer!.Buffer, ByteBuffer.Length, value);

    public void Dispose() {
        ByteBuffer?.Dispose();
        ByteBuffer = null;
    }
}

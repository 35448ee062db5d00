namespace Format;

/// <summary>A view of something in a buffer: a record, an array or a map.</summary>
public interface IByteBufferObject {
    /// <summary>Binds the view to what the position stored at the offset names.</summary>
    void InitBuffer(Offset offset);
}

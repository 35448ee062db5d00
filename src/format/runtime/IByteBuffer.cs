namespace Format;

/// <summary>Readable native memory.</summary>
public unsafe interface IByteBuffer : IDisposable {
    int Length { get; }

    /// <summary>A part of the same memory, which lives until the last buffer over it is disposed.</summary>
    IByteBuffer Slice(int offset, int length);

    byte* Buffer { get; }
}

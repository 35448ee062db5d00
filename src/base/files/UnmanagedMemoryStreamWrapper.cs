/*
 * Copies bytes from a borrowed native block into the caller's buffer, moving a position that Read
 * advances and Seek or Position sets. The block is not freed here and must outlive the stream's
 * last read.
 */
using Vexmoor.Base;

namespace Client.Base;

/// <summary>Lets decoders that want a stream read native memory in place.</summary>
public sealed class UnmanagedMemoryStreamWrapper(UnmanagedDataView view) : Stream {
    readonly nint _ptr = view.pointer;
    readonly int _length = view.length;
    int _position;

    public override bool CanRead => true;
    public override bool CanSeek => true;
    public override bool CanWrite => false;
    public override long Length => _length;
    public override long Position { get => _position; set => _position = (int)value; }

    public override int Read(byte[] buffer, int offset, int count) {
        ValidateBufferArguments(buffer, offset, count);
        return Read(buffer.AsSpan(offset, count));
    }

    public override unsafe int Read(Span<byte> buffer) {
        // A position before the start reads nothing, like one behind the end.
        if (_position < 0 || _position >= _length) return 0;
        // Near the end the count shrinks: with length 10 and position 8, a buffer of 5 gets 2
        // bytes.
        int count = Math.Min(buffer.Length, _length - _position);
        new ReadOnlySpan<byte>((byte*)_ptr + _position, count).CopyTo(buffer);
        _position += count;
        return count;
    }

    /// <summary>
    /// The target is not held within the stream; Read answers 0 outside it. From the end, offset -4
    /// with length 10 gives 6.
    /// </summary>
    public override long Seek(long offset, SeekOrigin origin) => _position = origin switch {
        SeekOrigin.Begin => (int)offset,
        SeekOrigin.Current => _position + (int)offset,
        SeekOrigin.End => _length + (int)offset,
        _ => _position
    };

    public override void Flush() { }
    public override void SetLength(long value) => throw new NotSupportedException();
    public override void Write(byte[] buffer, int offset, int count) => throw new NotSupportedException();
}

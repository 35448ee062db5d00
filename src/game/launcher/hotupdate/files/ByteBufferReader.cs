/*
 * Reads numbers and texts from a byte array, front to back. Each read takes its bytes through
 * Next, which checks the bounds and moves the position, so fields must be read in the order in
 * which they were written.
 */
using System.Buffers.Binary;
using System.Globalization;
using System.Text;

namespace Vexmoor.Tidecore;

/// <summary>Reads a little-endian file in memory. Whatever would lie behind its end throws.</summary>
public sealed class ByteBufferReader(byte[] buffer) : IDisposable {
    readonly byte[] buffer = buffer ?? throw new ArgumentNullException(nameof(buffer));
    int position;

    public int ReadInt32() => BinaryPrimitives.ReadInt32LittleEndian(Next(sizeof(int)));
    public uint ReadUInt32() => BinaryPrimitives.ReadUInt32LittleEndian(Next(sizeof(uint)));
    public long ReadInt64() => BinaryPrimitives.ReadInt64LittleEndian(Next(sizeof(long)));
    public ulong ReadUInt64() => BinaryPrimitives.ReadUInt64LittleEndian(Next(sizeof(ulong)));

    /// <summary>The length as four bytes, then the text.</summary>
    public string ReadUTF8() {
        int length = ReadInt32();
        // A negative length would pass the bounds check and move the position backwards, so it is
        // refused first.
        if (length < 0) throw new InvalidOperationException(string.Create(CultureInfo.InvariantCulture, $"Invalid string length: {length}"));
        return Encoding.UTF8.GetString(Next(length));
    }

    public void CheckRemaining(int requiredBytes) {
        // The sum is made in 64 bits: at position 100 a length of 2147483647 would wrap to a
        // negative int and pass.
        if ((long)position + requiredBytes > buffer.Length) {
            throw new InvalidOperationException(string.Create(CultureInfo.InvariantCulture,
                $"Buffer overflow: position={position}, required={requiredBytes}, length={buffer.Length}"));
        }
    }

    ReadOnlySpan<byte> Next(int count) {
        CheckRemaining(count);
        position += count;
        return buffer.AsSpan(position - count, count);
    }

    public void Dispose() { }
}

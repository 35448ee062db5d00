using System.Buffers;
using System.Collections.Concurrent;

namespace Kestrix.Platform;

/// <summary>
/// Arrays for segments and for received datagrams, in two sizes. They are rented on one thread and given back on another, which the
/// base library's pools answer with garbage once there are many connections.
/// </summary>
sealed class DatagramPool : ArrayPool<byte> {
    const int SmallSize = 1024, LargeSize = 8192;

    readonly ConcurrentQueue<byte[]> small = new(), large = new();

    public override byte[] Rent(int minimumLength) {
        if (minimumLength > LargeSize) return new byte[minimumLength];
        bool small = minimumLength <= SmallSize;
        return (small ? this.small : large).TryDequeue(out byte[]? array) ? array : new byte[small ? SmallSize : LargeSize];
    }

    public override void Return(byte[] array, bool clearArray = false) {
        if (clearArray) Array.Clear(array);
        if (array.Length == SmallSize) small.Enqueue(array);
        else if (array.Length == LargeSize) large.Enqueue(array);
    }
}

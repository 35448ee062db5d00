using System.Buffers;

namespace Kestrix.Core;

/// <summary>The framework's runtime: its threads, and the main thread's queue of received calls.</summary>
public sealed class IOManager {
    public static IOManager Instance { get; } = new();

    /// <summary>Arrays for frames, conversions and sends. Contents are not cleared; whoever rents gives back.</summary>
    public static ArrayPool<byte> ArrayPool { get; } = ArrayPool<byte>.Create(1_000_000_000, 1000);

    IOManager() { }
}

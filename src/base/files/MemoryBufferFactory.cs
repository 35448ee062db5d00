using Client.Base;
using Engine;
using Engine.Native;
using Engine.Scenes;

namespace Vexmoor.Base;

/// <summary>
/// Memory that hot paths borrow instead of allocating: byte arrays of one standard size, and clear native blocks that are
/// tracked by their user. Any thread, once the main thread has made it by reading <c>Instance</c>.
/// </summary>
public class MemoryBufferFactory : SingletonBehaviour<MemoryBufferFactory> {
    public const int BUFFER_SIZE = 32_768, MaxCount = 256;
    const float SHRINK_INTERVAL = 30;                   // seconds
    const int MIN_POOL_SIZE = 16;
    const float SHRINK_THRESHOLD = 1.5f;

    // Each collection is also the lock of what belongs to it. The two are never held together.
    readonly Pool<byte[]> bufferQueue = new(static () => new byte[BUFFER_SIZE], static buffer => Array.Clear(buffer));
    readonly Dictionary<nint, (int Size, MemoryTag Tag)> m_tAllocatedBlocks = [];
    int curCount;                                       // handed out; buffers beyond the limit are not counted
    int m_iPeakUsedCount;
    float m_fLastShrinkTime;
    bool m_bInitialized;

    internal int FreeBuffers { get { lock (bufferQueue) return bufferQueue.Count; } }

    protected override void OnCreated() {
        base.OnCreated();
        SceneObject.Scene = Scene.Persistent;
        Init();
    }

    public override void Init() {
        if (m_bInitialized) {
            Log.Warning("[MemoryBufferFactory] Init called multiple times, ignored.");
            return;
        }
        base.Init();
        lock (m_tAllocatedBlocks) m_tAllocatedBlocks.Clear();
        lock (bufferQueue) {
            bufferQueue.Clear();
            curCount = m_iPeakUsedCount = 0;
            m_fLastShrinkTime = (float)Time.Real;
        }
        m_bInitialized = true;
    }

    public override void Uninit() {
        if (!m_bInitialized) return;
        lock (m_tAllocatedBlocks) {
            if (m_tAllocatedBlocks.Count > 0) ReportLeaks();
            m_tAllocatedBlocks.Clear();
        }
        lock (bufferQueue) {
            bufferQueue.Clear();
            curCount = 0;
        }
        m_bInitialized = false;
        base.Uninit();
    }

    void ReportLeaks() {
        Log.Warning($"[MemoryBufferFactory] Uninit: {m_tAllocatedBlocks.Count} NativeArray blocks not freed! Leaking to avoid crash.");
        foreach (var user in m_tAllocatedBlocks.Values.GroupBy(entry => entry.Tag))
            Log.Warning(FormattableString.Invariant($"  [{user.Key}] {user.Count()} 块, {user.Sum(entry => (long)entry.Size) / 1024f:F1} KB"));
    }

    /// <summary>A standard buffer. With all of them in use: none, or when forced an extra one.</summary>
    public byte[]? GetBuffer(bool force, MemoryTag tag) {
        lock (bufferQueue) {
            m_iPeakUsedCount = Math.Max(m_iPeakUsedCount, curCount + 1);
            if (bufferQueue.Count > 0 || curCount < MaxCount) {
                curCount++;
                return bufferQueue.Take();
            }
            if (!force) return null;
            Log.Warning($"[MemoryBufferFactory] GetBuffer exceeded MaxCount! tag:{tag}, curCount:{curCount}, MaxCount:{MaxCount}");
            return new byte[BUFFER_SIZE];
        }
    }

    /// <summary>A buffer of at least this size; above the standard size a new one.</summary>
    public byte[] GetBufferSize(int size, MemoryTag tag) {
        lock (bufferQueue) {
            m_iPeakUsedCount = Math.Max(m_iPeakUsedCount, curCount + 1);
            if (size <= BUFFER_SIZE && (bufferQueue.Count > 0 || curCount < MaxCount)) {
                curCount++;
                return bufferQueue.Take();
            }
            Log.Warning($"[MemoryBufferFactory] GetBufferSize out of pool, tag:{tag}, size:{size}, curCount:{curCount}");
            return new byte[size];
        }
    }

    public int GetBufferSize() => BUFFER_SIZE;

    /// <summary>Takes a buffer back; false only when there is none.</summary>
    public bool Recycle(byte[]? buffer, MemoryTag tag) {
        if (buffer is not { Length: > 0 }) {
            Log.Warning("[MemoryBufferFactory] Recycle failed: buffer is null or empty");
            return false;
        }
        if (buffer.Length != BUFFER_SIZE) return true;
        lock (bufferQueue) {
            if (curCount > 0 && bufferQueue.GiveBack(buffer)) curCount--;
        }
        TryShrink();
        return true;
    }

    // Gives up what the busiest moment since the last pass did not need, but only when that is much.
    void TryShrink() {
        float now = (float)Time.Real;
        if (now - m_fLastShrinkTime < SHRINK_INTERVAL) return;
        lock (bufferQueue) {
            if (now - m_fLastShrinkTime < SHRINK_INTERVAL) return;
            int target = Math.Max(MIN_POOL_SIZE, m_iPeakUsedCount);
            if (bufferQueue.Count > (int)(target * SHRINK_THRESHOLD))
                while (bufferQueue.Count > target) bufferQueue.TakeOldest();
            m_fLastShrinkTime = now;
            m_iPeakUsedCount = curCount;
        }
    }

    /// <summary>A new, clear native block; 0 when there is none of that size.</summary>
    public unsafe nint AllocateBlock(int size, MemoryTag tag) {
        if (size < 1) return 0;
        nint address;
        try { address = (nint)NativeHeap.Allocate(size); } catch (OutOfMemoryException) { return 0; }
        lock (m_tAllocatedBlocks) m_tAllocatedBlocks[address] = (size, tag);
        return address;
    }

    public bool FreeBlock(nint ptr) {
        if (TryFreeBlock(ptr)) return true;
        Log.Warning(ptr == 0
            ? "[MemoryBufferFactory] FreeBlock failed: ptr is IntPtr.Zero"
            : $"[MemoryBufferFactory] FreeBlock failed: ptr {ptr} not found in allocated blocks (double free or invalid ptr?)");
        return false;
    }

    public bool FreeBlock(nint ptr, int size) => FreeBlock(ptr);

    /// <summary>Frees a block of this factory and says nothing when it is none.</summary>
    public unsafe bool TryFreeBlock(nint ptr) {
        lock (m_tAllocatedBlocks) if (!m_tAllocatedBlocks.Remove(ptr)) return false;
        NativeHeap.Free((void*)ptr);
        return true;
    }

    public int GetCurUseMemorySize() => curCount * BUFFER_SIZE;

    // This build keeps no statistics.

    public float UserMemoryProfiler(out float usedMemory, out float allocatedMemory) => usedMemory = allocatedMemory = 0;

    public void GetNativeMemoryStats(out long allocCount, out long freeCount, out long allocBytes, out long freeBytes) =>
        allocCount = freeCount = allocBytes = freeBytes = 0;

    public long GetLeakedBlockCount() => 0;
    public long GetLeakedBytes() => 0;
}

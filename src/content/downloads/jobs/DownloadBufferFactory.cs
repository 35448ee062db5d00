using Client.Base;
using Vexmoor.Base;

namespace Client.Content;

/// <summary>Lends the buffers in which downloads travel from the network to the disk. Any thread.</summary>
public sealed class DownloadBufferFactory : Singleton<DownloadBufferFactory> {
    const int BufferSize = 32_768, PoolSize = 256;
    const long PoolBytes = (long)BufferSize * PoolSize;

    /// <summary>Where lending beyond the pool ends: a disk that is slower than the network must not fill the memory.</summary>
    const long MostBytes = 8 * PoolBytes;

    readonly Lock _bufferLock = new();
    Pool<byte[]> _bufferQueue = NewPool();
    int _currentCount, unmade;                          // lent; and those of the pool that nobody has needed so far
    long _usedMemorySize;

    public override bool Init() {
        if (IsInited) return true;
        InitializeManagedBufferPool();
        return base.Init();
    }

    public void InitializeManagedBufferPool() {
        lock (_bufferLock) (_bufferQueue, _currentCount, unmade) = (NewPool(), 0, PoolSize);
    }

    static Pool<byte[]> NewPool() => new(static () => new byte[BufferSize], static buffer => Array.Clear(buffer));

    /// <summary>None when all are lent; with force, a new one then.</summary>
    public byte[]? GetBuffer(bool forceAllocate) {
        lock (_bufferLock) {
            var buffer = _bufferQueue.TakeIdle();
            if (buffer != null) _currentCount = Math.Min(_currentCount + 1, PoolSize);
            else if (unmade > 0) {
                unmade--;
                buffer = new byte[BufferSize];
                _currentCount = Math.Min(_currentCount + 1, PoolSize);
            } else if (!forceAllocate || _usedMemorySize >= MostBytes) return null;
            else buffer = new byte[BufferSize];
            Interlocked.Add(ref _usedMemorySize, BufferSize);
            return buffer;
        }
    }

    /// <summary>Takes a buffer back. What the pool has no room for is dropped.</summary>
    public void Recycle(byte[]? buffer) {
        if (buffer is not { Length: BufferSize }) return;
        lock (_bufferLock) {
            if (_bufferQueue.Has(buffer)) return;
            Interlocked.Exchange(ref _usedMemorySize, Math.Max(0, _usedMemorySize - BufferSize));
            if (_currentCount < 1) return;
            _bufferQueue.GiveBack(buffer);
            _currentCount--;
        }
    }

    public int GetBufferSize() => BufferSize;

    /// <summary>Corrects the counters, after the launcher has lent more than the pool has.</summary>
    public void TrimExcess() {
        lock (_bufferLock) Interlocked.Exchange(ref _usedMemorySize, (long)_currentCount * BufferSize);
    }

    public int GetExcessBufferCount() { lock (_bufferLock) return Math.Max(0, _currentCount - PoolSize); }

    public override void Uninit() {
        if (!IsInited) return;
        lock (_bufferLock) {
            _bufferQueue.Clear();
            (_currentCount, unmade) = (0, 0);
        }
        Interlocked.Exchange(ref _usedMemorySize, 0);
        base.Uninit();
    }
}

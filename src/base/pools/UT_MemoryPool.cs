namespace Client.Base;

/// <summary>A pool for one thread whose owner says how its objects are made and released.</summary>
public sealed class UT_MemoryPool<T> {
    public delegate T MemAlloc();

    public delegate void MemDealloc(T instance);

    Queue<T> m_kPoolQueue = new();
    MemAlloc? m_kMemAllocCallBack;
    MemDealloc? m_kMemDeallocCallBack;

    /// <summary>Makes room for the initial count; objects are made when they are first asked for.</summary>
    public void Init(MemAlloc? kMemAllocCallBack, MemDealloc? kMemDeallocCallBack, int iInitAllocCount, int iStepAllocCount) {
        m_kMemAllocCallBack = kMemAllocCallBack;
        m_kMemDeallocCallBack = kMemDeallocCallBack;
        m_kPoolQueue = new Queue<T>(iInitAllocCount);
    }

    public T? Alloc() {
        if (m_kPoolQueue.TryDequeue(out var instance)) return instance;
        return m_kMemAllocCallBack == null ? default : m_kMemAllocCallBack();
    }

    public void Dealloc(T kInstance) => m_kPoolQueue.Enqueue(kInstance);

    /// <summary>Releases all idle objects; without a release callback they stay.</summary>
    public void Clear() {
        if (m_kMemDeallocCallBack == null) return;
        while (m_kPoolQueue.TryDequeue(out var instance)) m_kMemDeallocCallBack(instance);
    }
}

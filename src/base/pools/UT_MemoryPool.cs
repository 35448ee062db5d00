namespace Client.Base;

/// <summary>A pool for one thread whose owner says how its objects are made and released.</summary>
public sealed class UT_MemoryPool<T> where T : class {
    public delegate T MemAlloc();

    public delegate void MemDealloc(T instance);

    readonly Pool<T> idle;
    MemAlloc? m_kMemAllocCallBack;
    MemDealloc? m_kMemDeallocCallBack;

    public UT_MemoryPool() => idle = new(() => m_kMemAllocCallBack!(), drop: instance => m_kMemDeallocCallBack!(instance));

    /// <summary>Objects are made when they are first asked for.</summary>
    public void Init(MemAlloc? kMemAllocCallBack, MemDealloc? kMemDeallocCallBack, int iInitAllocCount, int iStepAllocCount) {
        m_kMemAllocCallBack = kMemAllocCallBack;
        m_kMemDeallocCallBack = kMemDeallocCallBack;
    }

    public T? Alloc() => m_kMemAllocCallBack == null ? idle.TakeIdle() : idle.Take();

    public void Dealloc(T kInstance) => idle.GiveBack(kInstance);

    /// <summary>Releases all idle objects; without a release callback they stay.</summary>
    public void Clear() { if (m_kMemDeallocCallBack != null) idle.Clear(); }
}

namespace Vexmoor.Base;

/// <summary>
/// Keeps used objects of one class for the next taker. Any thread. Revive and Dispose may run under the
/// pool's lock, so they must not take a lock that somebody holds while using the pool.
/// </summary>
public static class HObjectPool<T> where T : class, IPool, IDisposable, new() {
    static readonly Queue<T> objs = new(128);
    static readonly HashSet<T> pooledSet = new(128, ReferenceEqualityComparer.Instance);
    static readonly Lock lockObj = new();
    static T? first;                                    // has waited longest; it comes and goes without the lock
    static volatile int othersCount;
    static int lastShrinkTick = Environment.TickCount;
    static int targetCapacity = 32;
    static int shrinkIntervalMs = 5000;
    static float shrinkRatio = 0.1f;

    /// <summary>The object that has waited longest, revived; a new one when there is none.</summary>
    public static T Pop() {
        var only = first;
        if (only != null && Interlocked.CompareExchange(ref first, null, only) == only) {
            only.Revive();
            return only;
        }
        if (othersCount == 0) return new T();
        lock (lockObj) {
            if (objs.TryDequeue(out var obj)) {
                pooledSet.Remove(obj);
                othersCount = objs.Count;
                obj.Revive();
                return obj;
            }
        }
        return new T();
    }

    /// <summary>Disposes the object and keeps it; does nothing when it is kept already.</summary>
    public static void Push(T obj) {
        if (first == obj) return;
        bool isDisposed = false;
        if (othersCount == 0 && first == null) {
            obj.Dispose();
            if (Interlocked.CompareExchange(ref first, obj, null) == null) return;
            isDisposed = true;                          // somebody else was faster
        }
        lock (lockObj) {
            if (first == obj || !pooledSet.Add(obj)) return;
            try {
                if (!isDisposed) obj.Dispose();
            } catch {
                pooledSet.Remove(obj);
                throw;
            }
            objs.Enqueue(obj);
            othersCount = objs.Count;
        }
    }

    /// <summary>Drops a share of the surplus when the interval has passed; may be called as often as you like.</summary>
    public static void TryShrink() {
        int now = Environment.TickCount;
        int elapsed = now - Volatile.Read(ref lastShrinkTick);
        if (elapsed < 0) elapsed += int.MaxValue;
        if (elapsed < shrinkIntervalMs) return;
        Volatile.Write(ref lastShrinkTick, now);

        lock (lockObj) {
            int excess = Count - targetCapacity;
            if (excess > 0) Drop(Math.Max(1, (int)(shrinkRatio * excess)));
        }
    }

    /// <summary>Sets how many objects shrinking keeps, how often it works, and the share of the surplus it drops.</summary>
    public static void ConfigureShrink(int targetCap, float intervalSeconds, float ratio) {
        lock (lockObj) {
            targetCapacity = targetCap;
            shrinkIntervalMs = (int)(intervalSeconds * 1000);
            shrinkRatio = Math.Clamp(ratio, 0, 1);
        }
    }

    public static int GetCount() {
        lock (lockObj) return Count;
    }

    public static void Clear() {
        lock (lockObj) {
            first = null;
            objs.Clear();
            pooledSet.Clear();
            othersCount = 0;
        }
    }

    /// <summary>Drops the whole surplus at once.</summary>
    public static void ShrinkNow() {
        lock (lockObj) Drop(Count - targetCapacity);
    }

    static int Count => objs.Count + (first == null ? 0 : 1);

    static void Drop(int count) {
        if (count > 0 && Interlocked.Exchange(ref first, null) != null) count--;
        while (count-- > 0 && objs.TryDequeue(out var obj)) pooledSet.Remove(obj);
        othersCount = objs.Count;
    }
}

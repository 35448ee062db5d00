using Engine;

namespace Vexmoor.Base;

/// <summary>
/// Keeps used objects of one class for the next taker. Any thread. Revive and Dispose may run under the
/// pool's lock, so they must not take a lock that somebody holds while using the pool.
/// </summary>
public static class HObjectPool<T> where T : class, IPool, IDisposable, new() {
    // One object for each class that is pooled: what all classes share would have to look its fields up at every access.
    static readonly Store kept = new();

    /// <summary>The object that has waited longest, revived; a new one when there is none.</summary>
    public static T Pop() => kept.Pop();

    /// <summary>Disposes the object and keeps it; does nothing when it is kept already.</summary>
    public static void Push(T obj) => kept.Push(obj);

    /// <summary>Drops a share of the surplus when the interval has passed; may be called as often as you like.</summary>
    public static void TryShrink() => kept.TryShrink();

    /// <summary>Sets how many objects shrinking keeps, how often it works, and the share of the surplus it drops.</summary>
    public static void ConfigureShrink(int targetCap, float intervalSeconds, float ratio) => kept.ConfigureShrink(targetCap, intervalSeconds, ratio);

    public static int GetCount() => kept.GetCount();

    public static void Clear() => kept.Clear();

    /// <summary>Drops the whole surplus at once.</summary>
    public static void ShrinkNow() => kept.ShrinkNow();

    sealed class Store {
        readonly Queue<T> objs = new(128);
        readonly HashSet<T> pooledSet = new(128, ReferenceEqualityComparer.Instance);
        readonly Lock lockObj = new();
        T? first;                                       // has waited longest; only the main thread takes and leaves it, without the lock
        volatile int othersCount;
        int lastShrinkTick = Environment.TickCount;
        int targetCapacity = 32;
        int shrinkIntervalMs = 5000;
        float shrinkRatio = 0.1f;

        public T Pop() {
            if (first is { } only && MainThread.IsCurrent) {
                first = null;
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

        public void Push(T obj) {
            if (first == obj) return;
            bool isDisposed = false;
            if (othersCount == 0 && first == null && MainThread.IsCurrent) {
                obj.Dispose();
                if (first == null) {
                    first = obj;
                    return;
                }
                isDisposed = true;                      // it has given back another one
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

        public void TryShrink() {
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

        public void ConfigureShrink(int targetCap, float intervalSeconds, float ratio) {
            lock (lockObj) {
                targetCapacity = targetCap;
                shrinkIntervalMs = (int)(intervalSeconds * 1000);
                shrinkRatio = Math.Clamp(ratio, 0, 1);
            }
        }

        public int GetCount() {
            lock (lockObj) return Count;
        }

        public void Clear() {
            lock (lockObj) {
                first = null;
                objs.Clear();
                pooledSet.Clear();
                othersCount = 0;
            }
        }

        public void ShrinkNow() {
            lock (lockObj) Drop(Count - targetCapacity);
        }

        int Count => objs.Count + (first == null ? 0 : 1);

        void Drop(int count) {
            if (count > 0 && first != null) (first, count) = (null, count - 1);
            while (count-- > 0 && objs.TryDequeue(out var obj)) pooledSet.Remove(obj);
            othersCount = objs.Count;
        }
    }
}

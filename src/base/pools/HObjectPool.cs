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
        const int MostOwn = 128;

        readonly IdleObjects<T> own = new(MostOwn);     // the main thread's, which needs no lock for them
        readonly IdleObjects<T> others = new(16);
        readonly Lock lockObj = new();
        int lastShrinkTick = Environment.TickCount;
        int targetCapacity = 32;
        int shrinkIntervalMs = 5000;
        float shrinkRatio = 0.1f;

        public T Pop() {
            if (own.Count > 0 && MainThread.IsCurrent) {
                var obj = own.Take();
                obj.Revive();
                return obj;
            }
            if (others.Count == 0) return new T();
            lock (lockObj) {
                if (others.Count > 0) {
                    var obj = others.Take();
                    obj.Revive();
                    return obj;
                }
            }
            return new T();
        }

        public void Push(T obj) {
            if (own.Has(obj)) return;
            if (others.Count == 0 && own.Count < MostOwn && MainThread.IsCurrent) {
                obj.Dispose();
                own.Add(obj);
                return;
            }
            lock (lockObj) {
                if (others.Has(obj)) return;
                obj.Dispose();
                others.Add(obj);
            }
        }

        public void TryShrink() {
            int now = Environment.TickCount;
            int elapsed = now - Volatile.Read(ref lastShrinkTick);
            if (elapsed < 0) elapsed += int.MaxValue;
            if (elapsed < shrinkIntervalMs) return;
            Volatile.Write(ref lastShrinkTick, now);

            lock (lockObj) {
                int excess = GetCount() - targetCapacity;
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

        public int GetCount() => own.Count + others.Count;

        public void Clear() {
            lock (lockObj) Drop(int.MaxValue);
        }

        public void ShrinkNow() {
            lock (lockObj) Drop(GetCount() - targetCapacity);
        }

        // What the main thread keeps for itself, only it can drop.
        void Drop(int count) {
            if (MainThread.IsCurrent) for (; count > 0 && own.Count > 0; count--) own.Take();
            for (; count > 0 && others.Count > 0; count--) others.Take();
        }
    }
}

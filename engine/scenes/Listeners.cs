using System.Runtime.CompilerServices;

namespace Engine.Scenes;

/// <summary>
/// Listeners in the order they were added. They may come and go while they are called: who was taken out is not called any more,
/// who is new waits for the next time. An error in one does not stop the others, and nothing is allocated.
/// </summary>
struct Listeners<T> where T : Delegate {
    const int Few = 32;                                 // so many are looked through

    T?[] items;
    int end, holes, running;
    bool isOver;
    Places? places;                                     // of many listeners

    public readonly bool IsEmpty => end == holes;

    public void Add(T listener) {
        ArgumentNullException.ThrowIfNull(listener);
        items ??= new T?[2];
        if (end == items.Length) Array.Resize(ref items, end * 2);
        items[end++] = listener;
        places?.Add(HashOf(listener), items.Length);
    }

    /// <summary>Takes out the one that was added last of equal ones.</summary>
    public void Remove(T? listener) {
        int at = listener == null ? -1 : end - holes > Few ? Find(listener) : Search(listener);
        if (at < 0) return;
        items[at] = null;
        holes++;
        if (running == 0) Close();
    }

    readonly int Search(T listener) {
        int at = end - 1;
        while (at >= 0 && !listener.Equals(items[at])) at--;
        return at;
    }

    int Find(T listener) {
        if (places == null) {
            places = new();
            for (int i = 0; i < end; i++) places.Add(items[i] is { } one ? HashOf(one) : 0, items.Length);
        }
        return places.Take(HashOf(listener), listener, items);
    }

    // Equal ones have the same target. Few have the same one and different methods, since somebody has to write those.
    static int HashOf(T listener) => RuntimeHelpers.GetHashCode(listener.Target);

    public void Clear() {
        items?.AsSpan(0, end).Clear();
        holes = end;
        if (running == 0) Close();
    }

    /// <summary>Takes out those that can end.</summary>
    public void ForgetScripts() {
        for (int i = 0; i < end; i++) {
            if (Calls.Behind(items[i])?.Target is not ICanEnd) continue;
            items[i] = null;
            holes++;
        }
        if (running == 0) Close();
    }

    /// <summary>Before the calls; gives the number of places to go through. Whose owner has ended goes.</summary>
    public int Begin() {
        running++;
        for (int i = 0; i < end; i++) {
            if (!Calls.HasEnded(items[i])) continue;
            items[i] = null;
            holes++;
        }
        return end;
    }

    public readonly T? At(int place) => items[place];
    public void End() {
        if (--running > 0) return;
        if (isOver) Clear(); else Close();
    }

    /// <summary>The owner is destroyed: a round of calls still ends, then nobody is held any more.</summary>
    public void Forget() {
        isOver = true;
        if (running == 0) Clear();
    }

    void Close() {
        if (holes * 2 <= end) return;                   // else thousands that go one by one would each move all that are left
        int to = 0;
        for (int i = 0; i < end; i++) {
            if (items[i] is not { } one) continue;
            places?.Move(i, to);
            items[to++] = one;
        }
        items.AsSpan(to, end - to).Clear();
        (end, holes) = (to, 0);
        if (end <= Few) places = null; else places?.Link(end);
    }

    /// <summary>Finds listeners by their hashes. These are kept, so that nobody has to look at the listeners again when places change.</summary>
    sealed class Places {
        (int Hash, int Before)[] all = [];              // by place; those with the same remainder hang together, the last one first
        int[] last = [];                                // by remainder, counted from 1
        int count;

        public void Add(int hash, int room) {
            if (count == all.Length) {
                Array.Resize(ref all, room);
                all[count++].Hash = hash;
                Link(count);
            } else {
                all[count].Hash = hash;
                Link(count++, ref last[hash & last.Length - 1]);
            }
        }

        public void Move(int from, int to) => all[to].Hash = all[from].Hash;

        /// <summary>Begins anew with so many.</summary>
        public void Link(int count) {
            this.count = count;
            int size = (int)BitOperations.RoundUpToPowerOf2((uint)all.Length);
            if (last.Length == size) Array.Clear(last); else last = new int[size];
            for (int i = 0; i < count; i++) Link(i, ref last[all[i].Hash & size - 1]);
        }

        void Link(int place, ref int first) => (all[place].Before, first) = (first, place + 1);

        public int Take(int hash, T listener, T?[] items) {
            ref int at = ref last[hash & last.Length - 1];
            while (at > 0) {
                ref var one = ref all[at - 1];
                if (one.Hash == hash && (ReferenceEquals(items[at - 1], listener) || listener.Equals(items[at - 1]))) {
                    int found = at - 1;
                    at = one.Before;
                    return found;
                }
                at = ref one.Before;
            }
            return -1;
        }
    }
}

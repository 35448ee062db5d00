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

    /// <summary>Where each was added last, and where before that, or -1.</summary>
    sealed class Places {
        public readonly Dictionary<T, int> Last = [];
        public int[] Before = [];
    }

    public readonly bool IsEmpty => end == holes;

    public void Add(T listener) {
        ArgumentNullException.ThrowIfNull(listener);
        items ??= new T?[2];
        if (end == items.Length) Array.Resize(ref items, end * 2);
        items[end++] = listener;
        if (places != null) Note(end - 1);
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
            for (int i = 0; i < end; i++) if (items[i] != null) Note(i);
        }
        int at = places.Last.GetValueOrDefault(listener, -1);
        while (at >= 0 && items[at] == null) at = places.Before[at];       // gone with its owner
        int before = at < 0 ? -1 : places.Before[at];
        if (before < 0) places.Last.Remove(listener); else places.Last[listener] = before;
        return at;
    }

    readonly void Note(int at) {
        if (places!.Before.Length < items.Length) Array.Resize(ref places.Before, items.Length);
        places.Before[at] = places.Last.GetValueOrDefault(items[at]!, -1);
        places.Last[items[at]!] = at;
    }

    public void Clear() {
        items?.AsSpan(0, end).Clear();
        holes = end;
        if (running == 0) Close();
    }

    /// <summary>Before the calls; gives the number of places to go through. Whose owner has ended goes.</summary>
    public int Begin() {
        running++;
        for (int i = 0; i < end; i++) {
            if (items[i]?.Target is not ICanEnd { HasEnded: true }) continue;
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
        for (int i = 0; i < end; i++) if (items[i] is { } one) items[to++] = one;
        items.AsSpan(to, end - to).Clear();
        (end, holes, places) = (to, 0, null);
    }
}

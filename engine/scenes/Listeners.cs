namespace Engine.Scenes;

/// <summary>
/// Listeners in the order they were added. They may come and go while they are called: who was taken out is not called any more,
/// who is new waits for the next time. An error in one does not stop the others, and nothing is allocated.
/// </summary>
struct Listeners<T> where T : Delegate {
    T?[] items;
    int end, holes, running;
    bool isOver;

    public readonly bool IsEmpty => end == holes;

    public void Add(T listener) {
        ArgumentNullException.ThrowIfNull(listener);
        items ??= new T?[2];
        if (end == items.Length) Array.Resize(ref items, end * 2);
        items[end++] = listener;
    }

    /// <summary>Takes out the one that was added last of equal ones.</summary>
    public void Remove(T? listener) {
        for (int i = end - 1; i >= 0; i--) {
            if (items[i] is not { } one || !one.Equals(listener)) continue;
            items[i] = null;
            holes++;
            if (running == 0) Close();
            return;
        }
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
        if (holes == 0) return;
        int to = 0;
        for (int i = 0; i < end; i++) if (items[i] is { } one) items[to++] = one;
        items.AsSpan(to, end - to).Clear();
        (end, holes) = (to, 0);
    }
}

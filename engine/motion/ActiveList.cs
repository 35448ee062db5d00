using Engine.Scenes;

namespace Engine.Motion;

/// <summary>Components that take part, in the order they came. One that leaves makes a hole, which is closed when there are many.</summary>
sealed class ActiveList<T> where T : Component {
    readonly Dictionary<T, int> places = [];
    readonly List<T?> items = [];

    /// <summary>With holes.</summary>
    public List<T?> Items => items;

    public void Add(T item) { if (places.TryAdd(item, items.Count)) items.Add(item); }

    public void Remove(T item) { if (places.Remove(item, out int at)) items[at] = null; }

    /// <summary>Closes the holes, when nobody goes through the list.</summary>
    public void Close() {
        if (items.Count - places.Count <= 16 + items.Count / 4) return;
        items.RemoveAll(static i => i == null);
        for (int i = 0; i < items.Count; i++) places[items[i]!] = i;
    }

    public void Clear() {
        places.Clear();
        items.Clear();
    }
}

using System.Runtime.InteropServices;

namespace Engine.Scenes;

/// <summary>
/// The components that have one kind of step, in calling order. Nobody searches it to take a component out:
/// an entry is dead as soon as its component's stamp is another one.
/// </summary>
sealed class StepList(Action<Component> usual) {
    struct Entry { public Component Component; public long Stamp; public int Order; }

    static readonly Comparison<Entry> byOrder = static (a, b) => a.Order != b.Order ? a.Order.CompareTo(b.Order) : a.Stamp.CompareTo(b.Stamp);

    readonly List<Entry> items = [], added = [];
    bool running;

    public int Count => items.Count + added.Count;

    public void Add(Component c) => added.Add(new() { Component = c, Stamp = c.Stamp, Order = c.ClassKind.Order });

    /// <summary>Calls them all, or does something else with each.</summary>
    public void Run(Action<Component>? other = null) {
        var call = other ?? usual;
        if (running) return;                            // a step that runs frames of its own, as tests may
        running = true;
        if (added.Count > 0) TakeAdded();
        var all = CollectionsMarshal.AsSpan(items);
        int dead = 0, i = 0;
        while (i < all.Length)
            try {                                       // one try for all, not one for each
                for (; i < all.Length; i++) {
                    ref var e = ref all[i];
                    if (e.Component.Stamp == e.Stamp) call(e.Component); else dead++;
                }
            } catch (Exception x) { Log.Exception(x, all[i].Component); i++; }
        if (dead > all.Length / 8 + 16) items.RemoveAll(static e => e.Component.Stamp != e.Stamp);
        running = false;
    }

    /// <summary>Lets go of all that is dead; some lists seldom run.</summary>
    public void Sweep() {
        if (running) return;
        items.RemoveAll(static e => e.Component.Stamp != e.Stamp);
        added.RemoveAll(static e => e.Component.Stamp != e.Stamp);
    }

    /// <summary>Runs each component once, also those that come meanwhile.</summary>
    public void RunOnce() {
        while (added.Count > 0 && !running) { Run(); items.Clear(); }
    }

    public void Clear() { items.Clear(); added.Clear(); running = false; }

    void TakeAdded() {
        bool sorted = true;
        Entry last = items.Count > 0 ? items[^1] : added[0];
        foreach (var e in added) {
            if (byOrder(last, e) > 0) sorted = false;
            last = e;
        }
        items.AddRange(added);
        added.Clear();
        if (!sorted) items.Sort(byOrder);
    }
}

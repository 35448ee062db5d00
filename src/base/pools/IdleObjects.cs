using System.Runtime.CompilerServices;

namespace Vexmoor.Base;

/// <summary>Objects in the order they came, and a quick answer to whether one is among them. One thread at a time changes it; others may ask.</summary>
sealed class IdleObjects<T>(int room) where T : class {
    const int MarksEach = 16;

    struct Place { public T? Object; }                  // an array of plain references would check the class of each one that comes

    Place[] places = new Place[room];                   // a power of two
    ushort[] marks = new ushort[room * MarksEach];      // how many are here whose hash code ends so: mostly none, and then there is nothing to search
    int first;
    volatile int count;

    public int Count => count;

    public bool Has(T obj) => MarkOf(obj) != 0 && Search(obj);

    public void Add(T obj) {
        if (count == places.Length) Grow();
        places[first + count & places.Length - 1].Object = obj;
        MarkOf(obj)++;
        count++;
    }

    public T Oldest => places[first].Object!;

    /// <summary>The one that has waited longest.</summary>
    public T Take() {
        int at = first;
        first = first + 1 & places.Length - 1;
        return TakeOut(at);
    }

    /// <summary>The one that came last.</summary>
    public T TakeLast() => TakeOut(first + count - 1 & places.Length - 1);

    T TakeOut(int at) {
        ref var place = ref places[at];
        var obj = place.Object!;
        place.Object = null;
        count--;
        MarkOf(obj)--;
        return obj;
    }

    bool Search(T obj) {
        foreach (var place in places) if (ReferenceEquals(place.Object, obj)) return true;
        return false;
    }

    ref ushort MarkOf(T obj) {
        var all = marks;                                // who asks from another thread may meet larger ones
        return ref all[RuntimeHelpers.GetHashCode(obj) & all.Length - 1];
    }

    void Grow() {
        var old = places;
        (places, marks) = (new Place[old.Length * 2], new ushort[old.Length * 2 * MarksEach]);
        int from = first;
        (first, count) = (0, 0);
        for (int i = 0; i < old.Length; i++) Add(old[from + i & old.Length - 1].Object!);
    }
}

using System.Buffers;

namespace Engine;

/// <summary>Goes through a list as it is when the loop begins: whoever is called inside may change the list. Allocates nothing.</summary>
internal ref struct Snapshot<T> where T : class? {
    readonly T[] items;
    readonly int count;
    int at = -1;

    public Snapshot(List<T> of) {
        count = of.Count;
        items = ArrayPool<T>.Shared.Rent(count);
        of.CopyTo(items);
    }

    public readonly T Current => items[at];
    public bool MoveNext() => ++at < count;
    public readonly Snapshot<T> GetEnumerator() => this;
    public readonly void Dispose() => ArrayPool<T>.Shared.Return(items, clearArray: true);
}

/// <summary>Lists, for loops that call others.</summary>
internal static class Snapshots {
    public static Snapshot<T> Snapshot<T>(this List<T> list) where T : class? => new(list);
}

using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Engine.Scenes;

/// <summary>
/// The children of one transform, in order. Who leaves makes a hole, and the others move up only when somebody wants them in a row:
/// of thousands that go one by one, each would else move all that are left.
/// </summary>
struct ChildList() {
    Transform?[] places = [];
    int used, holes, firstHoles;                        // places, how many of them are empty, and of those how many lie before all children

    public readonly int Count => used - holes;

    /// <summary>All in a row, until one of them comes, goes or moves.</summary>
    public ReadOnlySpan<Transform> All {
        get {
            if (holes > 0) CloseHoles();
            return new(places!, 0, used);
        }
    }

    public Transform this[int index] {
        get {
            if (holes > firstHoles) CloseHoles();
            return places[firstHoles + index]!;
        }
    }

    public int IndexOf(Transform child) {
        if (holes > 0) CloseHoles();
        return PlaceOf(child);
    }

    public void Add(Transform child) {
        if (used == places.Length) MakeRoom();
        Unsafe.Add(ref MemoryMarshal.GetArrayDataReference(places), used) = child;  // a usual write asks the child for its class, which may lie far off
        child.Place = used++;
    }

    public void Remove(Transform child) {
        var all = places;
        int place = child.Place;
        if ((uint)place < (uint)all.Length && all[place] == child) all[place] = null;
        else all[place = PlaceOf(child)] = null;
        holes++;
        if (place == firstHoles) SkipHoles();
    }

    public void Replace(Transform old, Transform child) {
        places[child.Place = PlaceOf(old)] = child;
    }

    /// <summary>Gives a child another index; those between move up or down.</summary>
    public void Move(Transform child, int to) {
        int from = IndexOf(child);
        if (from < to) Array.Copy(places, from + 1, places, from, to - from);
        else Array.Copy(places, to, places, to + 1, from - to);
        places[to] = child;
        child.Place = to;
    }

    readonly int PlaceOf(Transform child) {
        int place = child.Place;
        return (uint)place < (uint)places.Length && places[place] == child ? place : child.Place = Array.IndexOf(places, child);
    }

    void SkipHoles() {
        while (firstHoles < used && places[firstHoles] == null) firstHoles++;
        if (firstHoles == used) used = holes = firstHoles = 0;
    }

    void MakeRoom() {
        if (holes * 4 > used) CloseHoles();
        else Array.Resize(ref places, Math.Max(4, used * 2));
    }

    void CloseHoles() {
        bool areFew = holes * 16 < used;                // then looking for one costs less than telling all their new places
        int count = 0;
        if (holes == firstHoles) Array.Copy(places, holes, places, 0, count = used - holes);
        else foreach (var child in places.AsSpan(0, used)) if (child != null) places[count++] = child;
        Array.Clear(places, count, used - count);
        (used, holes, firstHoles) = (count, 0, 0);
        if (!areFew) for (int i = 0; i < used; i++) places[i]!.Place = i;
    }
}

using System.Runtime.CompilerServices;

namespace Kestrix.GameHost.AOI.Internal;

delegate void RangeCrossing(RangeListTriggerNode trigger, ActorNode actor, bool positiveCrossed);

/// <summary>
/// The nodes of a <see cref="RangeList"/> sorted along one axis, in one array: whoever moves reads its neighbours beside it. A node that
/// comes or goes shifts those behind it, which costs as much as a move for each hundred of them.
/// </summary>
sealed class RangeAxis {
    // A key has the coordinate, then the order, then the node's number.
    const int OrderBits = 3, NumberBits = 29;
    const long NumberMask = (1L << NumberBits) - 1;

    struct Entry {
        public long Key;
        public float Low; // what the node covers on the other axis
        public float High;
    }

    readonly RangeList list;
    readonly RangeCrossing crossed;
    Entry[] entries = new Entry[64];
    int[] placeOf = new int[64]; // by the node's number; 0 are the ends
    int count = 2;

    public RangeAxis(RangeList list, RangeCrossing crossed) {
        (this.list, this.crossed) = (list, crossed);
        (entries[0].Key, entries[1].Key) = (long.MinValue, long.MaxValue & ~NumberMask);
    }

    static long KeyOf(float at, RangeListNode.NodeOrder order, int index) {
        int bits = at == 0 ? 0 : BitConverter.SingleToInt32Bits(at);
        if (bits < 0) bits ^= int.MaxValue;
        return (long)bits << OrderBits + NumberBits | (long)order << NumberBits | (uint)index;
    }

    static RangeListNode.NodeOrder OrderOf(long key) => (RangeListNode.NodeOrder)(key >> NumberBits & (1 << OrderBits) - 1);

    static int NumberOf(long key) => (int)(key & NumberMask);

    public void SetPlace(int index, float at, RangeListNode.NodeOrder order) => entries[placeOf[index]].Key = KeyOf(at, order, index);

    /// <summary>Nodes that have nothing in common here don't meet: most crossings end with this.</summary>
    public void SetCover(int index, float low, float high) {
        ref Entry entry = ref entries[placeOf[index]];
        (entry.Low, entry.High) = (low, high);
    }

    /// <summary>Puts a new node at its place, and tells nobody.</summary>
    public void Insert(int index, float at, RangeListNode.NodeOrder order) {
        long key = KeyOf(at, order, index);
        int low = 1, high = count - 1;
        while (low < high) {
            int middle = (low + high) / 2;
            if (entries[middle].Key < key) low = middle + 1;
            else high = middle;
        }
        InsertAt(low, index, key);
    }

    /// <summary>Puts a new node before or behind another one. It has no coordinate yet.</summary>
    public void InsertBeside(int other, int index, bool behind) => InsertAt(placeOf[other] + (behind ? 1 : 0), index, (uint)index);

    void InsertAt(int place, int index, long key) {
        if (count == entries.Length) Array.Resize(ref entries, 2 * count);
        if (index >= placeOf.Length) Array.Resize(ref placeOf, 2 * index);
        Array.Copy(entries, place, entries, place + 1, count++ - place);
        entries[place] = new Entry { Key = key, Low = float.NaN, High = float.NaN };
        Renumber(place);
    }

    public void Remove(int index) {
        int place = placeOf[index];
        Array.Copy(entries, place + 1, entries, place, --count - place);
        Renumber(place);
    }

    void Renumber(int from) {
        for (int place = from; place < count; place++) placeOf[NumberOf(entries[place].Key)] = place;
    }

    /// <summary>Shows a new actor to each lower corner between that coordinate and its own, as if it had passed them.</summary>
    public void PassLowerBounds(int index, float from) {
        long limit = KeyOf(from, RangeListNode.NodeOrder.HEAD, 0);
        int place = placeOf[index];
        for (int before = place - 1; entries[before].Key >= limit; before--) {
            if (OrderOf(entries[before].Key) == RangeListNode.NodeOrder.LOWER_BOUND) Pass(entries[place], entries[before], true);
        }
    }

    /// <summary>
    /// Brings a node that has moved to its place: up, down, or nowhere for 0. It also passes its equals: other corners of the same owner
    /// have moved with it, and may still stand in the old place.
    /// </summary>
    public void Shuffle(int index, int way) {
        if (way == 0) return;
        Entry[] all = entries;
        int place = placeOf[index], start = place;
        Entry node = all[place];
        if (way > 0) {
            for (long limit = node.Key | NumberMask; all[place + 1].Key <= limit; place++) Swap(node, place + 1, place, true);
        } else {
            for (long limit = node.Key & ~NumberMask; all[place - 1].Key >= limit; place--) Swap(node, place - 1, place, false);
        }
        if (place != start) Put(place, node);
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    void Swap(in Entry node, int passed, int place, bool forward) {
        Entry other = entries[passed];
        Put(place, other);
        Pass(node, other, forward);
    }

    void Put(int place, in Entry entry) {
        entries[place] = entry;
        placeOf[NumberOf(entry.Key)] = place;
    }

    /// <summary>Only an actor and a corner have something to tell each other. Few do, so this is one branch, which the processor foresees.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    void Pass(in Entry node, in Entry passed, bool forward) {
        if (IsActor(node) != IsActor(passed) & node.Low <= passed.High & passed.Low <= node.High) Meet(NumberOf(node.Key), NumberOf(passed.Key), forward);
    }

    static bool IsActor(in Entry entry) => OrderOf(entry.Key) == RangeListNode.NodeOrder.ACTOR;

    void Meet(int index, int passed, bool forward) {
        if (list[index] is ActorNode actor) crossed((RangeListTriggerNode)list[passed], actor, forward);
        else crossed((RangeListTriggerNode)list[index], (ActorNode)list[passed], !forward);
    }
}

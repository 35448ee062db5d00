using System.Runtime.InteropServices;
using Engine.Scenes;

namespace Engine.Graphics;

/// <summary>What one view sees, in drawing order. Draw it with <see cref="CommandList.Draw(VisibleObjects, ObjectFilter)"/>.</summary>
public sealed unsafe class VisibleObjects {
    /// <summary>Opaque things have queues up to this one.</summary>
    internal const int LastOpaque = 2500;

    const float NearStep = 16;                          // metres: each further step would cut what one call draws into more of them

    /// <summary>Called when a view knows what it sees, before anything of it is drawn.</summary>
    internal static Action? Chosen;

    /// <summary>One thing to draw: a slot, or what a drawable has put into the queue.</summary>
    internal readonly record struct Item(int Slot, int Queued, int Queue);

    /// <summary>By sorting layer, sorting order and queue, then the farther first, then as they were enabled.</summary>
    struct SortKey {
        public int Layer, Order, Queue;
        public float Distance;
        public long Stamp;

        public readonly int CompareTo(in SortKey o) =>
            Layer != o.Layer ? Layer.CompareTo(o.Layer) : Order != o.Order ? Order.CompareTo(o.Order) : Queue != o.Queue ? Queue.CompareTo(o.Queue)
            : Distance != o.Distance ? o.Distance.CompareTo(Distance) : Stamp.CompareTo(o.Stamp);
    }

    struct Sorted {
        public int Item;
        public int Number;                              // among what its renderer shows
        public SortKey Own;                             // among the things of its group
        public SortKey Group;                           // against everything else; the same without a group
    }

    static readonly Comparison<Sorted> byDistance = static (a, b) =>
        a.Group.CompareTo(b.Group) is not 0 and var far ? far : a.Own.CompareTo(b.Own) is not 0 and var near ? near : a.Number.CompareTo(b.Number);

    readonly List<Sorted> sorted = [];
    readonly List<int> backToFront = [];
    Item* items;
    ulong* keys, order, spare;                          // as they were found, and sorted
    ulong* keysBefore;                                  // of which the order was made
    int* seen;
    int room, count, countBefore;
    Vector4 ahead;                                      // gives the distance along the view

    internal DrawQueue Queue { get; } = new();
    internal List<BatchRenderer.Seen> Batches { get; } = [];

    /// <summary>Seen by a light, not by a camera.</summary>
    internal bool IsShadow { get; private set; }

    internal readonly SeenRuns Runs = new();

    internal ReadOnlySpan<Item> Items => new(items, count);

    /// <summary>What is near before all the rest, which it hides; by material within both. The lower 20 bits are a place in <see cref="Items"/>.</summary>
    internal ReadOnlySpan<ulong> FrontToBack => new(order, count);

    /// <summary>Places in <see cref="Items"/> of what lies in these queues: by sorting layer, sorting order, queue, then the farther first.</summary>
    internal ReadOnlySpan<int> BackToFront(int minQueue, int maxQueue) {
        sorted.Clear();
        backToFront.Clear();
        for (int i = 0; i < count; i++) {
            var item = items[i];
            if (item.Queue < minQueue || item.Queue > maxQueue) continue;
            ref var slot = ref Drawables.At(item.Slot);
            if (slot.Owner is not { } owner) continue;  // it went after the culling
            // What one renderer shows stays together, so all of it is sorted like its first part, if that is drawn here, too.
            int queue = item.Queued >= 0 ? Queue[Queue.FirstOf(item.Queued)].Material.Queue : slot.Part > 0 ? Drawables.At(owner.Slots[0]).Queue : item.Queue;
            if (queue < minQueue) queue = item.Queue;
            var key = new SortKey {
                Layer = owner.SortingLayer, Order = owner.SortingOrder, Queue = queue,
                Distance = Distance(item.Slot), Stamp = owner.Owner.Stamp,
            };
            var group = SortingGroup.Of(owner.Owner.Transform);
            sorted.Add(new() { Item = i, Number = item.Queued >= 0 ? item.Queued : slot.Part, Own = key, Group = group == null ? key : KeyOf(group) });
        }
        CollectionsMarshal.AsSpan(sorted).Sort(byDistance);
        foreach (ref readonly var s in CollectionsMarshal.AsSpan(sorted)) backToFront.Add(s.Item);
        return CollectionsMarshal.AsSpan(backToFront);
    }

    /// <summary>Finds what lies before a camera, and lets it say what it shows.</summary>
    internal void Fill(
        RenderView view, in Matrix4 worldToView, in Matrix4 projection, LayerMask layers, bool isShadow,
        in ShadowCover finer = default, in Horizon horizon = default) {
        Clear();
        IsShadow = isShadow;
        Queue.Begin(view);
        Make(Drawables.Count);
        Span<Vector4> planes = stackalloc Vector4[6];
        Frustum.Planes(projection * worldToView, planes);
        BatchRenderer.Cull(planes, layers, isShadow, Batches, horizon);         // its jobs run while the rest is looked at
        int found = Culling.Cull(planes, seen, finer);
        if (Drawables.Follow(seen, found)) {
            Make(Drawables.Count);
            found = Culling.Cull(planes, seen, finer);
        }
        found = horizon.Blocks.Hide(seen, found);
        ahead = new(-worldToView.C0.Z, -worldToView.C1.Z, -worldToView.C2.Z, -worldToView.C3.Z);
        var (hidden, empty) = isShadow ? (Drawables.Sight.NotInShadows, Drawables.Sight.NoShadow) : (Drawables.Sight.NotInPictures, Drawables.Sight.NoPicture);
        bool areNew = false;
        for (int i = 0; i < found; i++) {
            int s = seen[i];
            var trait = Drawables.Traits[s];
            if ((layers.Bits >> trait.Layer & 1) == 0 || (trait.Sight & hidden) != 0) continue;
            if ((trait.Sight & Drawables.Sight.IsWatched) != 0) areNew |= Drawables.Note(s);
            if ((trait.Sight & empty) != 0) continue;
            if ((trait.Sight & Drawables.Sight.IsAsked) != 0) Ask(s);
            else {
                bool castsPlainly = isShadow && (trait.Sight & Drawables.Sight.CastsPlainly) != 0;
                Add(new(s, -1, trait.Queue), castsPlainly ? Drawables.Keys[s] & Drawables.MeshBits : Drawables.Keys[s]);
            }
        }
        if (areNew) {
            uint writes = Pose.Writes;
            Camera.Reveal();
            if (Pose.Writes != writes) Drawables.FollowAgain(seen, found);
        }
        Chosen.Tell();
        Sort();
    }

    // Most views find the same things as a frame ago, whatever has moved among them, and those are sorted already.
    void Sort() {
        var found = new Span<ulong>(keys, count);
        if (count == countBefore && found.SequenceEqual(new(keysBefore, count))) return;
        found.CopyTo(new(keysBefore, count));
        found.CopyTo(new(order, count));
        countBefore = count;
        Culling.Sort(ref order, ref spare, count);
    }

    // What others share values with, or is asked in each view.
    void Ask(int s) {
        ref var slot = ref Drawables.At(s);
        if (slot.Owner is not { } owner) return;        // another one has ended it just now
        if (slot.Part >= 0) {
            Add(new(s, -1, slot.Queue), Drawables.Keys[s]);
            ((RendererDrawable)owner).Renderer.BeforeDraw();
            return;
        }
        int first = Queue.Count;
        try { owner.Collect(Queue); } catch (Exception e) { Log.Exception(e, owner.Owner); }
        Queue.MarkFirst(first);
        for (int q = first; q < Queue.Count; q++) {
            var material = Queue[q].Material;
            Add(new(s, q, material.Queue), (ulong)Math.Clamp(material.Queue, 0, 8191) << 51 | (ulong)(material.Group & 8191) << 34);
        }
    }

    internal void Clear() {
        foreach (var batch in Batches) batch.Job.Wait();
        Batches.Clear();
        Queue.Clear();
        count = 0;
    }

    SortKey KeyOf(SortingGroup group) => new() {
        Layer = group.SortingLayer, Order = group.SortingOrder, Queue = 3000,
        Distance = Vector4.Dot(new(group.Transform.Position, 1), ahead), Stamp = group.Stamp,
    };

    float Distance(int s) => Drawables.CentreX[s] * ahead.X + Drawables.CentreY[s] * ahead.Y + Drawables.CentreZ[s] * ahead.Z + ahead.W;

    void Add(Item item, ulong key) {
        if (count == room) Make(room * 2);
        ulong isFar = !IsShadow && Distance(item.Slot) >= NearStep ? 1ul : 0;
        keys[count] = key | isFar << 47 | (uint)count & 0xFFFFF;
        items[count++] = item;
    }

    void Make(int wanted) {
        if (wanted <= room) return;
        room = Math.Max(256, (int)BitOperations.RoundUpToPowerOf2((uint)wanted));
        items = (Item*)NativeMemory.Realloc(items, (nuint)room * (nuint)sizeof(Item));
        keys = (ulong*)NativeMemory.Realloc(keys, (nuint)room * sizeof(ulong));
        order = (ulong*)NativeMemory.Realloc(order, (nuint)room * sizeof(ulong));
        spare = (ulong*)NativeMemory.Realloc(spare, (nuint)room * sizeof(ulong));
        keysBefore = (ulong*)NativeMemory.Realloc(keysBefore, (nuint)room * sizeof(ulong));
        seen = (int*)NativeMemory.Realloc(seen, (nuint)room * sizeof(int));
    }

    /// <summary>Gives the native memory back.</summary>
    ~VisibleObjects() {
        NativeMemory.Free(items);
        NativeMemory.Free(keys);
        NativeMemory.Free(order);
        NativeMemory.Free(spare);
        NativeMemory.Free(keysBefore);
        NativeMemory.Free(seen);
    }
}

using System.Runtime.InteropServices;

namespace Engine.Graphics;

/// <summary>What one view sees, in drawing order. Draw it with <see cref="CommandList.Draw(VisibleObjects, ObjectFilter)"/>.</summary>
public sealed unsafe class VisibleObjects {
    /// <summary>Opaque things have queues up to this one.</summary>
    internal const int LastOpaque = 2500;

    /// <summary>One thing to draw: a slot, or what a drawable has put into the queue.</summary>
    internal struct Item {
        public int Slot, Queued, Queue;
        public int Number;                              // among what its renderer shows
        public SortKey Key;                             // among the things of its group
        public SortKey GroupKey;                        // against everything else; the same without a group
    }

    /// <summary>By sorting layer, sorting order and queue, then the farther first, then as they were enabled.</summary>
    internal struct SortKey {
        public int Layer, Order, Queue;
        public float Distance;
        public long Stamp;

        public readonly int CompareTo(in SortKey o) =>
            Layer != o.Layer ? Layer.CompareTo(o.Layer) : Order != o.Order ? Order.CompareTo(o.Order) : Queue != o.Queue ? Queue.CompareTo(o.Queue)
            : Distance != o.Distance ? o.Distance.CompareTo(Distance) : Stamp.CompareTo(o.Stamp);
    }

    static readonly Comparison<Item> byDistance = static (a, b) =>
        a.GroupKey.CompareTo(b.GroupKey) is not 0 and var far ? far : a.Key.CompareTo(b.Key) is not 0 and var near ? near : a.Number.CompareTo(b.Number);

    readonly List<Item> items = [], sorted = [];
    ulong* keys, spare;
    int* seen;
    int room, keyCount;
    bool backIsSorted;

    internal DrawQueue Queue { get; } = new();
    internal List<BatchRenderer.Seen> Batches { get; } = [];

    /// <summary>Seen by a light, not by a camera.</summary>
    internal bool IsShadow { get; private set; }

    internal ReadOnlySpan<Item> Items => CollectionsMarshal.AsSpan(items);

    /// <summary>Front to back in steps, by material within a step. The lower 20 bits are a place in <see cref="Items"/>.</summary>
    internal ReadOnlySpan<ulong> FrontToBack => new(keys, keyCount);

    /// <summary>By sorting layer, sorting order, queue, then the farther first.</summary>
    internal ReadOnlySpan<Item> BackToFront {
        get {
            if (!backIsSorted) {
                sorted.Clear();
                sorted.AddRange(items);
                CollectionsMarshal.AsSpan(sorted).Sort(byDistance);
                backIsSorted = true;
            }
            return CollectionsMarshal.AsSpan(sorted);
        }
    }

    /// <summary>Finds what lies before a camera, and lets it say what it shows.</summary>
    internal void Fill(RenderView view, in Matrix4 worldToView, in Matrix4 projection, LayerMask layers, bool isShadow) {
        Clear();
        IsShadow = isShadow;
        Queue.Begin(view);
        Make(Drawables.Count);
        Span<Vector4> planes = stackalloc Vector4[6];
        Frustum.Planes(projection * worldToView, planes);
        BatchRenderer.Cull(planes, layers, isShadow, Batches);          // its jobs run while the rest is looked at
        int count = Culling.Cull(planes, seen);
        var ahead = new Vector4(-worldToView.C0.Z, -worldToView.C1.Z, -worldToView.C2.Z, -worldToView.C3.Z);
        for (int i = 0; i < count; i++) {
            int s = seen[i];
            ref var slot = ref Drawables.At(s);
            var owner = slot.Owner!;
            if ((layers.Bits >> owner.Owner.SceneObject.Layer & 1) == 0 || owner.Shadows == (isShadow ? ShadowMode.Off : ShadowMode.Only)) continue;
            float distance = Drawables.CentreX[s] * ahead.X + Drawables.CentreY[s] * ahead.Y + Drawables.CentreZ[s] * ahead.Z + ahead.W;
            var item = new Item { Slot = s, Queued = -1, Key = new() { Layer = owner.SortingLayer, Order = owner.SortingOrder, Distance = distance, Stamp = owner.Owner.Stamp } };
            var group = SortingGroup.Of(owner.Owner.Transform);
            if (slot.Part >= 0) {
                if (slot.Material == null) continue;
                (item.Queue, item.Number) = (slot.Material.Queue, slot.Part);
                // What one renderer shows stays together, so all of it is sorted like its first part.
                item.Key.Queue = slot.Part == 0 ? item.Queue : Drawables.At(owner.Slots[0]).Material?.Queue ?? item.Queue;
                item.GroupKey = group == null ? item.Key : KeyOf(group, ahead);
                Add(item, Drawables.Keys[s]);
                continue;
            }
            int first = Queue.Count;
            try { owner.Collect(Queue); } catch (Exception e) { Log.Exception(e, owner.Owner); }
            for (int q = first; q < Queue.Count; q++) {
                item.Queued = q;
                (item.Queue, item.Number) = (Queue[q].Material.Queue, q);
                if (q == first) item.Key.Queue = item.Queue;
                item.GroupKey = group == null ? item.Key : KeyOf(group, ahead);
                Add(item, (ulong)Math.Clamp(item.Queue, 0, 8191) << 51 | (ulong)(Queue[q].Material.Id & 8191) << 34);
            }
        }
        Culling.Sort(ref keys, ref spare, keyCount);
    }

    static SortKey KeyOf(SortingGroup group, Vector4 ahead) =>
        new() { Layer = group.SortingLayer, Order = group.SortingOrder, Queue = 3000, Distance = Vector4.Dot(new(group.Transform.Position, 1), ahead), Stamp = group.Stamp };

    internal void Clear() {
        foreach (var batch in Batches) batch.Job.Wait();
        Batches.Clear();
        items.Clear();
        Queue.Clear();
        (keyCount, backIsSorted) = (0, false);
    }

    void Add(in Item item, ulong key) {
        if (keyCount == room) Make(room * 2);
        ulong depth = (ulong)Math.Clamp((int)(MathF.Log2(Math.Max(1, item.Key.Distance)) * 1.6f), 0, 15);
        keys[keyCount++] = key | depth << 47 | (uint)items.Count & 0xFFFFF;
        items.Add(item);
    }

    void Make(int count) {
        if (count <= room) return;
        room = Math.Max(256, (int)BitOperations.RoundUpToPowerOf2((uint)count));
        keys = (ulong*)NativeMemory.Realloc(keys, (nuint)room * sizeof(ulong));
        spare = (ulong*)NativeMemory.Realloc(spare, (nuint)room * sizeof(ulong));
        seen = (int*)NativeMemory.Realloc(seen, (nuint)room * sizeof(int));
    }

    /// <summary>Gives the native memory back.</summary>
    ~VisibleObjects() {
        NativeMemory.Free(keys);
        NativeMemory.Free(spare);
        NativeMemory.Free(seen);
    }
}

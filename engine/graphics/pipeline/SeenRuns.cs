using System.Runtime.InteropServices;

namespace Engine.Graphics;

/// <summary>
/// Batching: what a view draws from front to back, neighbours that differ only in their places and instance values together. It stays from frame to frame
/// while the view sees the same things in the same order, and none of them has got another mesh, material or the like: then a draw only takes their places.
/// </summary>
internal sealed class SeenRuns {
    /// <summary>So many slots that one draw shows, from a place in <see cref="Slots"/> on; or one thing in the queue of the view.</summary>
    public struct Run {
        public int First, Count, Queue, Queued;
        public ulong Tags;                              // bits of the passes that its shader has
    }

    static long changes;

    readonly List<Run> runs = [];
    readonly List<int> slots = [];
    byte[] seen = [];                                   // keys and items as they were
    int seenBytes;
    long madeAt = -1;
    bool isShadow;

    /// <summary>A slot comes or goes, or a look has ended: nothing that was made before counts any more.</summary>
    public static void Change() => changes++;

    /// <summary>A slot was looked at: whether a draw would show it in another way.</summary>
    public static void Compare(in Drawables.Slot before, in Drawables.Slot now) {
        if (before.Material != now.Material || before.Caster != now.Caster || before.SharedVersion != now.SharedVersion
            || before.OwnValues != now.OwnValues || !AreDrawnAlike(before, now)) changes++;
    }

    public ReadOnlySpan<int> Slots => CollectionsMarshal.AsSpan(slots);

    /// <summary>The runs of what is seen now.</summary>
    public ReadOnlySpan<Run> Of(VisibleObjects objects) {
        var keys = MemoryMarshal.AsBytes(objects.FrontToBack);
        var items = MemoryMarshal.AsBytes(objects.Items);
        bool isSame = madeAt == changes && isShadow == objects.IsShadow && seenBytes == keys.Length + items.Length
            && keys.SequenceEqual(seen.AsSpan(0, keys.Length)) && items.SequenceEqual(seen.AsSpan(keys.Length, items.Length));
        if (!isSame) {
            seenBytes = keys.Length + items.Length;
            if (seen.Length < seenBytes) seen = new byte[seenBytes * 2];
            keys.CopyTo(seen);
            items.CopyTo(seen.AsSpan(keys.Length));
            (madeAt, isShadow) = (changes, objects.IsShadow);
            Make(objects);
        }
        return CollectionsMarshal.AsSpan(runs);
    }

    void Make(VisibleObjects objects) {
        runs.Clear();
        slots.Clear();
        var items = objects.Items;
        int last = -1;
        foreach (ulong key in objects.FrontToBack) {
            ref readonly var item = ref items[(int)(key & 0xFFFFF)];
            ref var slot = ref Drawables.At(item.Slot);
            if (last >= 0 && item.Queued < 0 && AreAlike(Drawables.At(last), slot)) CollectionsMarshal.AsSpan(runs)[^1].Count++;
            else {
                ulong tags = item.Queued < 0 && MaterialOf(slot) is { } material ? material.Shader.File.TagBits : ulong.MaxValue;
                runs.Add(new() { First = slots.Count, Count = 1, Queue = item.Queue, Queued = item.Queued, Tags = tags });
            }
            slots.Add(item.Slot);
            last = item.Queued < 0 ? item.Slot : -1;
        }
    }

    Material? MaterialOf(in Drawables.Slot slot) => isShadow ? slot.Caster : slot.Material;

    bool AreAlike(in Drawables.Slot a, in Drawables.Slot b) =>
        (MaterialOf(a) == MaterialOf(b) || MaterialOf(a)?.SlotLook is { IsOld: false } look && look == MaterialOf(b)?.SlotLook)
        && a.OwnValues == null && b.OwnValues == null && a.Owner != null && b.Owner != null && AreDrawnAlike(a, b);

    static bool AreDrawnAlike(in Drawables.Slot a, in Drawables.Slot b) =>
        a.Mesh == b.Mesh && a.Part == b.Part && a.Mirrored == b.Mirrored
        && a.SharedValues == b.SharedValues && a.LightmapIndex == b.LightmapIndex && a.Shadows == b.Shadows
        && a.Layer == b.Layer && a.RenderLayers == b.RenderLayers && a.Queue == b.Queue;
}

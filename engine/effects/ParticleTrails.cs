/*
 * Remembers where particles have been and writes these places as bands that fade towards their old
 * end. Follow gives each particle a slot, adds its place, drops points that are too old and frees
 * slots that have run empty. Slot i owns the 16 points from i * Points on, newest first, and the
 * particle holds i in its Trail. End only gives up the owner, so the band can die away before its
 * slot is used again.
 */
using System.Runtime.InteropServices;

namespace Engine.Effects;

/// <summary>The bands that the particles of one emitter leave, in the world. Each has a fixed number of points.</summary>
internal sealed class ParticleTrails {
    const int Points = 16;

    /// <summary>
    /// Last is the time of the latest new point; -1 marks a slot that lies in the free stack, so it
    /// isn't pushed twice.
    /// </summary>
    struct Trail { public int Owner, Count; public double Last; public Colour Colour; public float Width; }     // owner: alive this step, else 0

    readonly Stack<int> free = [];
    Trail[] trails = [];
    (Vector3 Place, double Time)[] points = [];
    double now;
    float lasts;

    public bool IsEmpty { get; private set; } = true;

    /// <summary>
    /// Particles that live on must not keep their Trail numbers after this, as those slots are
    /// gone.
    /// </summary>
    public void Clear() {
        free.Clear();
        trails = [];
        points = [];
        IsEmpty = true;
    }

    public void End(int trail) { if (trail >= 0) trails[trail].Owner = 0; }

    public void Follow(ParticleEmitter emitter, in Matrix4 world, double time) {
        (now, lasts) = (now + Math.Max(0.0001, time - now), Math.Max(0.01f, emitter.TrailTime));
        emitter.Look(out var sizes, out var colours);
        // Opens the emitter's own memory for writing, so that Trail is stored in the particles
        // themselves and not in copies.
        foreach (ref var p in MemoryMarshal.CreateSpan(ref MemoryMarshal.GetReference(emitter.Particles), emitter.Count)) {
            if (p.Trail < 0) p.Trail = Take();
            // Only after Take, which may replace the array and leave an earlier reference pointing
            // into the old one.
            ref var t = ref trails[p.Trail];
            int at = ParticleEmitter.TableAt(p);
            (t.Owner, t.Colour, t.Width) = (1, colours[at], p.Size.X * sizes[at]);
            Add(p.Trail, emitter.WorldSpace ? p.Position : world.Point(p.Position));
        }
        IsEmpty = true;
        // Points are ordered from new to old, so cutting at the end is enough. A slot is freed
        // only when it has neither points nor an owner.
        for (int i = 0; i < trails.Length; i++) {
            ref var t = ref trails[i];
            while (t.Count > 0 && now - points[i * Points + t.Count - 1].Time > lasts) t.Count--;
            if (t.Count > 0) IsEmpty = false;
            else if (t.Owner == 0 && t.Last >= 0) { t.Last = -1; free.Push(i); }
        }
    }

    public void Write(TriangleWriter to, BandShape shape, Vector3 eye) {
        Span<Vector3> line = stackalloc Vector3[Points];
        for (int i = 0; i < trails.Length; i++) {
            ref var t = ref trails[i];
            if (t.Count < 2) continue;
            for (int k = 0; k < t.Count; k++) line[k] = points[i * Points + k].Place;
            shape.Write(to, line[..t.Count], t.Width, 0, t.Colour, t.Colour with { A = 0 }, null, eye);
        }
    }

    public Bounds Around(Bounds box) {
        var (low, high) = (box.Centre - box.Extents, box.Centre + box.Extents);
        for (int i = 0; i < trails.Length; i++)
            for (int k = 0; k < trails[i].Count; k++) { var p = points[i * Points + k].Place; (low, high) = (Vector3.Min(low, p), Vector3.Max(high, p)); }
        return new((low + high) / 2, (high - low) / 2);
    }

    // The newest point is the first and moves along; a new one is set in even times.
    void Add(int trail, Vector3 place) {
        ref var t = ref trails[trail];
        var line = points.AsSpan(trail * Points, Points);
        // With 1.4 to last, a point is set about every 0.1, so the 15 behind the moving one cover
        // the whole time. The second point comes at once, as a band needs two.
        if (t.Count < 2 || now - t.Last > lasts / (Points - 2)) {
            // CopyTo copes with the overlap; the first point, now doubled, is overwritten below.
            line[..(Points - 1)].CopyTo(line[1..]);
            t.Count = Math.Min(t.Count + 1, Points);
            t.Last = now;
        }
        line[0] = (place, now);
    }

    int Take() {
        if (!free.TryPop(out int at)) {
            at = trails.Length;
            int room = Math.Max(16, trails.Length * 2);
            Array.Resize(ref trails, room);
            Array.Resize(ref points, room * Points);
            // Pushed from the top down, so the lowest slot is popped first: the first growth uses
            // 0 and leaves 1 to 15.
            for (int i = room - 1; i > at; i--) { trails[i].Last = -1; free.Push(i); }
        }
        // Count 0 hides the points of the former owner, and Last 0 marks the slot as taken.
        trails[at] = new() { Owner = 1 };
        return at;
    }
}

using System.Runtime.InteropServices;

namespace Engine.UI;

/// <summary>The clip rectangles of one canvas, each with what is left of it within the ones around it.</summary>
sealed class CanvasClips {
    public struct Clip {
        public RectMask Mask;
        public int Outer;
        public uint Version;
        public Rect Own, Area;                          // of the mask, and what is left of it in the space of its draws
        public bool IsTurned;                           // against the canvas: its draws have a space of their own
        public Matrix4 ToSpace, Space;
    }

    readonly List<Clip> clips = [];

    public ref readonly Clip this[int clip] => ref CollectionsMarshal.AsSpan(clips)[clip];

    public void Clear() => clips.Clear();

    /// <summary>Whether one is gone or switched off.</summary>
    public bool HaveLeft {
        get {
            foreach (ref readonly var clip in CollectionsMarshal.AsSpan(clips)) if (!clip.Mask.Alive() || !clip.Mask.EnabledInTree) return true;
            return false;
        }
    }

    /// <summary>The number of a mask within another one; -1 when it isn't there yet.</summary>
    public int Find(RectMask mask, int outer) {
        for (int i = 0; i < clips.Count; i++) if (clips[i].Mask == mask && clips[i].Outer == outer) return i;
        return -1;
    }

    /// <summary>Adds a mask within another one, -1 for none; gives its number.</summary>
    public int Add(RectMask mask, int outer) {
        clips.Add(new() { Mask = mask, Outer = outer });
        return clips.Count - 1;
    }

    /// <summary>Adds a mask above the canvas with all those around it, the outermost first.</summary>
    public int AddAll(RectMask? mask) => mask == null ? -1 : Add(mask, AddAll(RectMask.Above(mask)));

    /// <summary>Whether one has moved against the canvas, or has another size.</summary>
    public bool HaveMoved(bool canvasMoved, in Matrix4 toCanvas) {
        foreach (ref var clip in CollectionsMarshal.AsSpan(clips)) {
            var mask = clip.Mask.Rect;
            if (mask.PoseVersion == clip.Version && mask.Area == clip.Own) continue;
            if (!canvasMoved || mask.Area != clip.Own || !CanvasContent.Near(toCanvas * mask.LocalToWorld, clip.Space)) return true;
            clip.Version = mask.PoseVersion;
        }
        return false;
    }

    /// <summary>Works out all areas.</summary>
    public void Follow(in Matrix4 toCanvas) {
        var all = CollectionsMarshal.AsSpan(clips);
        for (int i = 0; i < all.Length; i++) {          // outer ones come first
            ref var clip = ref all[i];
            var rect = clip.Mask.Rect;
            (clip.Version, clip.Own, clip.Space) = (rect.PoseVersion, rect.Area, toCanvas * rect.LocalToWorld);
            clip.IsTurned = MathF.Abs(clip.Space.C0.Y) + MathF.Abs(clip.Space.C1.X) > 1e-4f * (MathF.Abs(clip.Space.C0.X) + MathF.Abs(clip.Space.C1.Y));
            clip.Area = clip.Own;
            if (clip.IsTurned) clip.ToSpace = clip.Space.Inverse;
            else clip.Area = Flat(clip.Own, clip.Space);
            if (clip.Outer < 0) continue;
            ref var outer = ref all[clip.Outer];
            var around = outer.Area;
            if (outer.IsTurned) around = Flat(around, outer.Space);
            if (clip.IsTurned) around = Flat(around, clip.ToSpace);
            clip.Area = Common(clip.Area, around);
        }
    }

    /// <summary>Whether a box of the canvas may show in a clip rectangle.</summary>
    public bool Meets(int clip, in Bounds box) {
        ref readonly var c = ref this[clip];
        var area = c.IsTurned ? Flat(c.Area, c.Space) : c.Area;
        return area.Width > 0 && area.Height > 0 && box.Max.X > area.X && box.Min.X < area.XMax && box.Max.Y > area.Y && box.Min.Y < area.YMax;
    }

    static Rect Flat(Rect area, in Matrix4 place) {
        var box = new Bounds(new(area.Centre, 0), new(area.Size / 2, 0)).Transformed(place);
        return Rect.Between(box.Min.X, box.Min.Y, box.Max.X, box.Max.Y);
    }

    static Rect Common(Rect a, Rect b) {
        float x = Math.Max(a.X, b.X), y = Math.Max(a.Y, b.Y);
        return Rect.Between(x, y, Math.Max(x, Math.Min(a.XMax, b.XMax)), Math.Max(y, Math.Min(a.YMax, b.YMax)));
    }
}

using Engine.Graphics;
using Engine.UI;

namespace Engine.Motion;

/// <summary>Which picture a still puppet shows.</summary>
public enum PuppetStill {
    /// <summary>It moves.</summary>
    None,
    /// <summary>The first of what plays.</summary>
    Start,
    /// <summary>The last of what plays.</summary>
    End,
}

/// <summary>Shows a puppet inside a canvas; its origin is the pivot of the rectangle. Without a puppet every call does nothing.</summary>
public sealed partial class PuppetGraphic : Graphic, IRenewed {
    readonly List<PuppetEntry?> tracks = [];
    readonly Dictionary<(string From, string To), float> fades = [];
    PuppetPose? pose;
    float waited;
    bool isOld;

    /// <summary>What it shows.</summary>
    [Stored] public Puppet? Puppet {
        get;
        set {
            if (field == value) return;
            field = value;
            if (pose != null || Stamp != 0) Reset();
        }
    }

    /// <summary>What track 0 begins with.</summary>
    [Stored] public string Animation { get; set; } = "";
    /// <summary>Whether that begins again at its end.</summary>
    [Stored] public bool Loops { get; set; } = true;
    /// <summary>The most pictures a second, 0 for one in every frame.</summary>
    [Stored] public float UpdateRate { get; set; }
    /// <summary>Shows only the first or last picture of what plays.</summary>
    [Stored] public PuppetStill Still { get; set { field = value; isOld = true; } }
    /// <summary>Its time stands still.</summary>
    public bool Frozen { get; set; }

    /// <summary>It has its puppet, and takes calls.</summary>
    public bool IsReady => pose != null && Puppet.Alive();

    /// <summary>Makes it ready, as it was at the start.</summary>
    public void Reset() {
        MainThread.Check();
        tracks.Clear();
        waited = 0;
        pose = Puppet.Alive() ? new(Puppet) : null;
        if (Animation.Length > 0) Play(0, Animation, Loops);
        Draw();
    }

    // ---- what plays ----

    /// <summary>Plays an animation on a track; none when there is no such animation. Higher tracks overwrite what they move.</summary>
    public PuppetEntry? Play(int track, string animation, bool loops, int times = 1) {
        if (New(track, animation, loops, times) is not { } entry) return null;
        Begin(track, entry);
        return entry;
    }

    /// <summary>Plays an animation when the last one on the track ends, one that loops at its next full pass, and some seconds later.</summary>
    public PuppetEntry? Queue(int track, string animation, bool loops, float delay = 0, int times = 1) {
        if (GetEntry(track) is not { } last) {
            if (Play(track, animation, loops, times) is not { } first) return null;
            first.Time = -Math.Max(0, delay);
            return first;
        }
        if (New(track, animation, loops, times) is not { } entry) return null;
        while (last.Next != null) last = last.Next;
        entry.Begins = Math.Max(last.Length, last.Time) + delay;
        entry.Fade = fades.GetValueOrDefault((last.Animation, entry.Animation));
        return last.Next = entry;
    }

    /// <summary>What plays on a track.</summary>
    public PuppetEntry? GetEntry(int track) => (uint)track < (uint)tracks.Count ? tracks[track] : null;

    /// <summary>Ends what plays on a track. The pose stays until something else moves the bones.</summary>
    public void Clear(int track) {
        if ((uint)track < (uint)tracks.Count) tracks[track] = null;
    }

    /// <summary>The seconds that one animation takes to go over into another.</summary>
    public void SetFade(string from, string to, float seconds) => fades[(from, to)] = seconds;

    PuppetEntry? New(int track, string animation, bool loops, int times) {
        MainThread.Check();
        ArgumentOutOfRangeException.ThrowIfNegative(track);
        return IsReady && Puppet!.Find(animation) is { } found ? new(found, loops, times) : null;
    }

    void Begin(int track, PuppetEntry entry) {
        while (tracks.Count <= track) tracks.Add(null);
        if (tracks[track] is { } before) {
            entry.Fade = fades.GetValueOrDefault((before.Animation, entry.Animation));
            entry.From = before.Share > 0 ? before : before.From;          // what was never seen fades from nowhere
            before.Next = null;
        }
        tracks[track] = entry;
        isOld = true;
    }

    // ---- time ----

    /// <summary>Moves time on.</summary>
    public void Step(float delta) {
        MainThread.Check();
        delta = Calc.Finite(delta, 0);
        for (int i = 0; i < tracks.Count; i++) {
            if (tracks[i] is not { } entry) continue;
            entry.Advance(delta);
            while (entry.Next is { } next && entry.Time >= next.Begins) {
                (next.Time, next.Faded, next.From, entry.Next) = (entry.Time - next.Begins, (float)(entry.Time - next.Begins), entry, null);
                tracks[i] = entry = next;
                isOld = true;
            }
        }
    }

    /// <summary>Poses it and builds the picture now.</summary>
    public void Draw() {
        MainThread.Check();
        Pose();
        _ = Mesh;
    }

    /// <summary>Once a frame, by itself.</summary>
    internal void Follow(float delta) {
        if (Frozen || !IsReady) return;
        waited += delta;
        if (UpdateRate > 0 && waited < 1 / UpdateRate - 1e-4f && !isOld) return;
        Step(waited);
        waited = 0;
        if (Still == PuppetStill.None || isOld) Pose();
    }

    void Pose() {
        isOld = false;
        if (IsReady) {
            foreach (var entry in tracks) if (entry != null) pose!.Apply(entry, Still);
            pose!.Finish();
        }
        MarkGeometry();
    }

    // ---- the picture ----

    /// <summary>Its rectangle to the figure, which stays where it is.</summary>
    public void FitRect() {
        if (!IsReady) return;
        var shown = new UIMesh();
        FillParts(shown, Colour.White);
        if (shown.Vertices.Count == 0) return;
        var (min, max) = (new Vector2(float.MaxValue), new Vector2(float.MinValue));
        foreach (var v in shown.Vertices) (min, max) = (Vector2.Min(min, new(v.Position.X, v.Position.Y)), Vector2.Max(max, new(v.Position.X, v.Position.Y)));
        var size = Vector2.Max(max - min, new(0.01f));
        (Rect.Size, Rect.Pivot) = (size, -min / size);
        MarkGeometry();
    }

    /// <inheritdoc/>
    public override Texture? MainTexture {
        get {
            if (pose != null) foreach (var sprite in pose.Sprites) if (sprite.Alive() && sprite.Texture is { } texture) return texture;
            return null;
        }
    }

    /// <inheritdoc/>
    protected override void FillMesh(UIMesh mesh) {
        if (!IsReady) return;
        if (SceneObject.Get<PuppetDisplay>() is { EnabledInTree: true } display && display.Show(this, mesh)) return;
        FillParts(mesh, Colour);
    }

    internal void FillParts(UIMesh mesh, Colour colour) {
        Texture? current = null;
        for (int p = 0; p < pose!.Sprites.Length; p++) {
            if (pose.Sprites[p] is not { } sprite || !sprite.Alive() || sprite.Texture is not { } texture) continue;
            if (texture != current) mesh.Use(current = texture);
            var place = pose.PlaceOf(p);
            // The pivot is a fraction of the whole sprite, with the empty pixels that were cut off.
            var (area, cut, uv) = (sprite.Area, sprite.Padding, sprite.OuterUV);
            var low = new Vector2(cut.X, cut.Y) * sprite.Unit - sprite.UnitSize * sprite.Pivot;
            var high = low + area.Size * sprite.Unit;
            int first = mesh.Vertices.Count;
            Add(low.X, low.Y, uv.X, uv.Y); Add(low.X, high.Y, uv.X, uv.W); Add(high.X, high.Y, uv.Z, uv.W); Add(high.X, low.Y, uv.Z, uv.Y);
            mesh.AddTriangle(first, first + 1, first + 2);
            mesh.AddTriangle(first + 2, first + 3, first);
            void Add(float x, float y, float u, float v) {
                var at = Vector2.Transform(new(x, y), place);
                mesh.Vertices.Add(mesh.At(at.X, at.Y, colour, u, v));
            }
        }
    }

    void IRenewed.Renew() {
        Frozen = false;
        tracks.Clear();
        fades.Clear();
        if (EnabledInTree) Reset(); else pose = null;   // it begins once more when it is seen
    }

    /// <inheritdoc/>
    protected override void OnEnabled() {
        base.OnEnabled();
        if (pose == null) Reset();
        MotionPart.Puppets.Add(this);
    }

    /// <inheritdoc/>
    protected override void OnDisabled() {
        base.OnDisabled();
        MotionPart.Puppets.Remove(this);
    }
}

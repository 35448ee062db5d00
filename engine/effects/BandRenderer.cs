using System.Runtime.InteropServices;
using Engine.Graphics;

namespace Engine.Effects;

/// <summary>A band that turns its face to each camera.</summary>
public abstract partial class BandRenderer : Renderer {
    static readonly TriangleWriter writer = new();

    /// <summary>Metres at the first point.</summary>
    [Stored] public float StartWidth { get; set { field = value; BoundsVersion++; } } = 0.1f;
    /// <summary>Metres at the last point.</summary>
    [Stored] public float EndWidth { get; set { field = value; BoundsVersion++; } } = 0.1f;
    /// <summary>From the first point to the last; none: white.</summary>
    [Stored] public Gradient? Colours { get; set; }
    /// <summary>0: sharp corners.</summary>
    [Stored] public int CornerVertices { get; set; }
    /// <summary>0: flat ends.</summary>
    [Stored] public int CapVertices { get; set; }

    /// <summary>Its points in the world.</summary>
    private protected abstract ReadOnlySpan<Vector3> Line { get; }

    /// <summary>To be called when points have changed.</summary>
    private protected void Changed() => BoundsVersion++;

    /// <inheritdoc/>
    protected internal override void Collect(DrawQueue queue) {
        if (Line.Length < 2 || !Material.Alive()) return;
        var eye = queue.View.WorldToView.Inverse.C3;
        writer.Clear();
        new BandShape(Math.Max(0, CornerVertices), Math.Max(0, CapVertices)).Write(writer, Line, StartWidth, EndWidth,
            Colour.White, Colour.White, Colours, new(eye.X, eye.Y, eye.Z));
        if (writer.Indices.Count == 0) return;
        var mesh = queue.TakeMesh();
        writer.Fill(mesh);
        queue.Add(mesh, Matrix4.Identity, Material, 0, GivenValues);
    }

    private protected override Bounds OwnBounds {
        get {
            if (Line.Length == 0) return default;
            var (low, high) = (new Vector3(float.MaxValue), new Vector3(float.MinValue));
            foreach (var p in Line) (low, high) = (Vector3.Min(low, p), Vector3.Max(high, p));
            return new Bounds((low + high) / 2, (high - low) / 2 + new Vector3(Math.Max(StartWidth, EndWidth) / 2)).Transformed(Transform.WorldToLocal);
        }
    }
}

/// <summary>A band through points in the world.</summary>
public sealed partial class LineRenderer : BandRenderer {
    readonly List<Vector3> points = [];

    /// <summary>How many there are; growing keeps the earlier points.</summary>
    public int PointCount {
        get => points.Count;
        set {
            int old = points.Count;
            CollectionsMarshal.SetCount(points, Math.Max(0, value));
            if (value > old) CollectionsMarshal.AsSpan(points)[old..].Clear();
            Changed();
        }
    }

    /// <summary>A point.</summary>
    public Vector3 GetPoint(int index) => points[index];

    /// <summary>Moves a point.</summary>
    public void SetPoint(int index, Vector3 point) { points[index] = point; Changed(); }

    /// <summary>Sets all points, or the first ones of a list.</summary>
    public void SetPoints(IReadOnlyList<Vector3> points, int count = -1) {
        count = count < 0 ? points.Count : Math.Min(count, points.Count);
        CollectionsMarshal.SetCount(this.points, count);
        for (int i = 0; i < count; i++) this.points[i] = points[i];
        Changed();
    }

    /// <inheritdoc/>
    public override void Renew() {
        base.Renew();
        PointCount = 0;
    }

    private protected override ReadOnlySpan<Vector3> Line => CollectionsMarshal.AsSpan(points);
}

/// <summary>A band behind its object; the newest point is the first.</summary>
public sealed partial class TrailRenderer : BandRenderer {
    const int MostPoints = 4000;                        // they don't get old while game time stands still

    static readonly List<TrailRenderer> all = [];

    readonly List<Vector3> points = [];
    readonly List<double> times = [];

    /// <summary>Seconds that a point lasts.</summary>
    [Stored] public float Time { get; set; } = 1;
    /// <summary>Metres between two points.</summary>
    [Stored] public float MinDistance { get; set; } = 0.1f;

    /// <summary>Forgets its way, after a jump.</summary>
    public void Clear() {
        points.Clear();
        times.Clear();
        Changed();
    }

    internal static void StepAll() { foreach (var trail in all) trail.Step(Engine.Time.Game); }

    internal static void Forget() => all.Clear();

    /// <inheritdoc/>
    protected override void OnEnabled() { base.OnEnabled(); all.Add(this); }
    /// <inheritdoc/>
    protected override void OnDisabled() { base.OnDisabled(); all.Remove(this); Clear(); }

    private protected override ReadOnlySpan<Vector3> Line => CollectionsMarshal.AsSpan(points);

    void Step(double now) {
        var here = Transform.Position;
        if (points.Count < 2 || Vector3.DistanceSquared(here, points[1]) >= MinDistance * MinDistance) { points.Insert(0, here); times.Insert(0, now); }
        (points[0], times[0]) = (here, now);
        while (points.Count > 1 && (now - times[^1] > Time || points.Count > MostPoints)) {
            points.RemoveAt(points.Count - 1); times.RemoveAt(times.Count - 1);
        }
        Changed();
    }
}

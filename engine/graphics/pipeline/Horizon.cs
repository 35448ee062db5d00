using System.Runtime.CompilerServices;

namespace Engine.Graphics;

/// <summary>
/// What hills and occluders hide from an eye. For each column of its picture it knows how steeply one must look to see over the ground, up to each of
/// many distances. Jobs may ask it.
/// </summary>
public readonly unsafe struct Horizon {
    internal const int Columns = 256, Steps = 88;
    const float Nearest = 10, Growth = 1.065f;          // metres to the first distance, and how much farther each next one is
    const float Steepest = 0.2f, Widest = 4;            // how little a look may go ahead, and how far aside
    static readonly float perStep = 1 / MathF.Log2(Growth);

    readonly Vector3 eye;
    readonly Vector2 ahead, aside;                      // on the map
    readonly float widest;                              // how far aside the picture reaches, for each metre ahead
    readonly float* slopes;                             // the steepest so far: a row of columns for each distance
    readonly int ground;                                // another number for other hills

    /// <summary>The occluders.</summary>
    internal Occlusion Blocks { get; init; }

    /// <summary>Hides nothing when it looks too steeply up or down to tell, or from below the ground.</summary>
    internal Horizon(Hills hills, in Matrix4 worldToView, in Matrix4 projection, float* room) {
        var pose = worldToView.Inverse;
        Vector3 right = pose.C0.AsVector3(), up = pose.C1.AsVector3(), forward = -pose.C2.AsVector3();
        eye = pose.C3.AsVector3();
        ahead = new(forward.X, forward.Z);
        if (ahead.Length() < Steepest) return;
        ahead = Vector2.Normalize(ahead);
        aside = new(ahead.Y, -ahead.X);
        for (int corner = 0; corner < 4; corner++) {
            var at = new Vector2((corner & 1) * 2 - 1 + projection.C2.X, (corner & 2) - 1 + projection.C2.Y) / new Vector2(projection.C0.X, projection.C1.Y);
            var way = right * at.X + up * at.Y + forward;
            float far = Vector2.Dot(new(way.X, way.Z), ahead);
            if (far < Steepest) return;
            widest = MathF.Max(widest, MathF.Abs(Vector2.Dot(new(way.X, way.Z), aside)) / far);
        }
        float here = 0;
        hills.Lowest(new(eye.X, eye.Z), default, new(ref here));
        if (widest > Widest || eye.Y < here) return;
        slopes = room;
        ground = hills.GetHashCode();
        Look(hills);
    }

    void Look(Hills hills) {
        Span<float> heights = stackalloc float[Columns + 1];
        float far = Nearest, wide = widest * 2 / Columns;
        for (int step = 0; step < Steps; step++, far *= Growth) {
            hills.Lowest(new Vector2(eye.X, eye.Z) + (ahead - aside * widest) * far, aside * (wide * far), heights);
            float* row = slopes + step * Columns;
            for (int i = 0; i < Columns; i++) {
                float slope = (MathF.Min(heights[i], heights[i + 1]) - eye.Y) / far;
                row[i] = step == 0 ? slope : MathF.Max(slope, row[i - Columns]);
            }
        }
    }

    internal Horizon With(Occlusion blocks) => this with { Blocks = blocks };

    /// <summary>Another number when something else hides, or from elsewhere; 0: nothing is hidden. What moves with the camera alone doesn't count.</summary>
    public int Mark => Blocks.Mark ^ ground;

    /// <summary>Whether a box lies wholly behind them.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public bool Hides(Vector3 centre, Vector3 extents) => slopes != null && IsHidden(centre - eye, extents) || Blocks.Hides(centre, extents, ~0);

    bool IsHidden(Vector3 centre, Vector3 extents) {
        Vector2 at = new(centre.X, centre.Z), half = new(extents.X, extents.Z);
        float middle = Vector2.Dot(at, ahead), deep = Vector2.Dot(half, Vector2.Abs(ahead)), first = middle - deep, last = middle + deep;
        if (!(first >= Nearest)) return false;
        float side = Vector2.Dot(at, aside), wide = Vector2.Dot(half, Vector2.Abs(aside)), left = side - wide, right = side + wide, top = centre.Y + extents.Y;
        int from = Column(left / (left < 0 ? first : last)), to = Column(right / (right > 0 ? first : last));
        float slope = top / (top > 0 ? first : last);
        float* row = slopes + Math.Min((int)(MathF.Log2(first / Nearest) * perStep), Steps - 1) * Columns;
        for (int i = from; i <= to; i++) if (row[i] <= slope) return false;
        return true;
    }

    int Column(float sideways) => (int)Math.Clamp((sideways / widest + 1) * (Columns / 2), 0, Columns - 1);
}

/*
 * Turns the points of currentRamp into a dense path and writes its heights into the terrain's
 * heightmap. ApplyRampToTerrain first calls UpdateSplineGeometry, which fills splinePoints and the
 * four edge lines; then it asks GetHeightAtPosition for each sample in the box around the path and
 * stores the block in one go. Widths are looked up by index in splinePoints, so that list has to
 * be up to date before heights are asked for. Curved paths use a CameraPath on a short-lived
 * object, straight ones plain interpolation.
 */
using System.Numerics;
using Engine;
using Engine.Cameras;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>Carves a ramp or a road into a terrain: flat across its inner width, and from there to its outer width back to the ground that was there.</summary>
public sealed partial class TerrainCurveRampTool : Component {
    /// <summary>
    /// Serves as the least length in Direction, as the least squared length of a piece of the path,
    /// which is 0.01 in length, and as the least divisor in Carved.
    /// </summary>
    const float Short = 1e-4f;

    [Stored] public Terrain? terrain;
    [Stored] public CurveRampData currentRamp = new();
    /// <summary>For whoever edits the points.</summary>
    [Stored] public bool isEditingEnabled;
    /// <summary>From the ramp's height, 0, to that of the ground, 1.</summary>
    [Stored] public Curve edgeFalloff = new(new CurveKey(0, 0, 1, 1), new CurveKey(1, 1, 1, 1));
    [Stored] public bool useEdgeFalloff = true;

    /// <summary>
    /// The getters below hand out these very lists, and each update empties and refills them; copy
    /// one to keep it.
    /// </summary>
    readonly List<Vector3> splinePoints = [], outerLineA = [], outerLineB = [], innerLineA = [], innerLineB = [];

    public List<Vector3> GetSplinePoints() => splinePoints;
    public List<Vector3> GetOuterLineA() => outerLineA;
    public List<Vector3> GetOuterLineB() => outerLineB;
    public List<Vector3> GetInnerLineA() => innerLineA;
    public List<Vector3> GetInnerLineB() => innerLineB;

    protected override void OnEnabled() => terrain ??= SceneObject.Get<Terrain>();

    // ---- the way ----

    /// <summary>Places along the ramp; none for fewer than two points.</summary>
    public List<Vector3> EvaluateSplinePath() =>
        currentRamp.points.Count < 2 ? []
        : currentRamp.curveType == CurveType.Linear ? EvaluateLinearPath()
        : EvaluateSplinePathUsingPCG();

    /// <summary>
    /// Later stretches start at step 1, because their step 0 is the end of the stretch before.
    /// Three points with 4 steps give 5 + 4 = 9 places, without doubles.
    /// </summary>
    public List<Vector3> EvaluateLinearPath() {
        var (points, steps) = (currentRamp.points, Math.Max(1, currentRamp.segmentsPerCurve));
        var path = new List<Vector3>();
        for (int k = 0; k + 1 < points.Count; k++)
            for (int i = k == 0 ? 0 : 1; i <= steps; i++)
                path.Add(Vector3.Lerp(points[k].position, points[k + 1].position, Math.Clamp((float)i / steps, 0, 1)));
        return path;
    }

    /// <summary>
    /// The spline's parameter runs from 0 to the number of points less one, a whole number at each
    /// point. If anything fails, the straight path is returned instead, which can have another
    /// number of places; the helper object is destroyed either way.
    /// </summary>
    public List<Vector3> EvaluateSplinePathUsingPCG() {
        CameraPath? spline = null;
        try {
            spline = CreateSplineFromPoints();
            int count = SplineSteps;
            return [.. Enumerable.Range(0, count + 1).Select(i => spline.PositionAt((float)i / count * (spline.Points.Count - 1)))];
        } catch (Exception e) {
            Log.Warning("PCG Spline evaluation failed: " + e.Message + ". Falling back to linear path.");
            return EvaluateLinearPath();
        } finally { spline?.SceneObject.DestroyNow(); }
    }

    /// <summary>
    /// Steps, so there is one place more. With 4 points and 10 segments: 2 * 10 * 3 = 60 steps, 61
    /// places. The path and its tangents both use this number, which lets them be matched by index.
    /// </summary>
    int SplineSteps => Math.Max(1, currentRamp.points.Count / 2) * Math.Max(1, currentRamp.segmentsPerCurve) * (currentRamp.points.Count - 1);

    /// <summary>On an object of its own, which the caller destroys.</summary>
    public CameraPath CreateSplineFromPoints() {
        var spline = new SceneObject("Ramp").Add<CameraPath>();
        foreach (var point in currentRamp.points) spline.Points.Add(new() { Position = point.position });
        return spline;
    }

    public List<Vector3> GetSplineTangents(CameraPath spline) {
        int count = SplineSteps;
        float last = spline.Points.Count - 1;
        return [.. Enumerable.Range(0, count + 1).Select(i => Vector3.Transform(Vector3.UnitZ, spline.RotationAt((float)i / count * last)))];
    }

    /// <summary>
    /// Takes the way from the place before to the place after; the first and the last place stand
    /// in for their own missing neighbour. Where these lie too close together, the way is taken to
    /// be along Z.
    /// </summary>
    public List<Vector3> ComputeNumericalTangents() =>
        [.. splinePoints.Select((_, i) =>
            Direction(splinePoints[Math.Min(i + 1, splinePoints.Count - 1)] - splinePoints[Math.Max(i - 1, 0)], Short, Vector3.UnitZ))];

    /// <summary>Flat ones, to the left of the way.</summary>
    public static List<Vector3> CalculateSmoothedNormals(List<Vector3> tangents) => [.. tangents.Select((tangent, i) => {
        // Averages the tangents as they were given, since only the local copy is changed; the two
        // ends stay as they are.
        if (i > 0 && i < tangents.Count - 1) tangent = (tangents[i - 1] + tangent + tangents[i + 1]) / 3;
        // A quarter turn in the plane: a way of (0, 0, 1) gives (-1, 0, 0). A way that is almost
        // upright has no side of its own and gets X.
        return Direction(new(-tangent.Z, 0, tangent.X), 0.01f, Vector3.UnitX);
    })];

    /// <summary>
    /// The least length keeps a vector of zero from being divided by its own length.
    /// </summary>
    static Vector3 Direction(Vector3 way, float least, Vector3 otherwise) => way.Length() is var length && length > least ? way / length : otherwise;

    /// <summary>Of the points on both sides of a place on the way.</summary>
    public float GetWidthMultiplierAtIndex(int pointIndex) {
        // With 3 points and 9 places, index 5 lies at 5 / 8 * 2 = 1.25: a quarter of the way from
        // the second point's width to the third's. The test against last comes before the
        // division, so a path of one place never divides by 0.
        var points = currentRamp.points;
        int last = splinePoints.Count - 1;
        if (points.Count < 2) return 1;
        if (pointIndex >= last) return points[^1].width;
        float along = (float)pointIndex / last * (points.Count - 1);
        int k = Math.Clamp((int)along, 0, points.Count - 2);
        return points[k].width + Math.Clamp(along - k, 0, 1) * (points[k + 1].width - points[k].width);
    }

    /// <summary>Works out the way and its four edges anew.</summary>
    public void UpdateSplineGeometry() {
        // The order matters: Tangents and GetWidthMultiplierAtIndex both read splinePoints, so it
        // is filled before either is called.
        ClearLines();
        splinePoints.AddRange(EvaluateSplinePath());
        if (splinePoints.Count == 0) return;
        var normals = CalculateSmoothedNormals(Tangents());
        for (int i = 0; i < splinePoints.Count; i++) {
            // The point's width multiplies the ramp's widths, and half goes to each side: width 2
            // and outerWidth 6 put the outer edges 6 away from the middle.
            Vector3 place = splinePoints[i], aside = normals[i] * GetWidthMultiplierAtIndex(i) / 2;
            outerLineA.Add(place + aside * currentRamp.outerWidth);
            outerLineB.Add(place - aside * currentRamp.outerWidth);
            innerLineA.Add(place + aside * currentRamp.innerWidth);
            innerLineB.Add(place - aside * currentRamp.innerWidth);
        }
    }

    List<Vector3> Tangents() {
        if (currentRamp.curveType == CurveType.Linear) return ComputeNumericalTangents();
        var spline = CreateSplineFromPoints();
        try {
            var tangents = GetSplineTangents(spline);
            // The numbers differ when the path fell back to the straight one; the tangents then
            // come from the places themselves, so that each place has its own.
            return tangents.Count == splinePoints.Count ? tangents : ComputeNumericalTangents();
        } finally {
            spline.SceneObject.DestroyNow();
        }
    }

    // ---- heights ----

    /// <summary>The height of the ramp at a place, seen from above; NaN where it doesn't reach.</summary>
    public float GetHeightAtPosition(Vector3 worldPos, List<Vector3> splinePathPoints) {
        // Finds the nearest piece of the path in the plane, heights left out; of equally near ones
        // the first wins. Widths come from splinePoints by the same index, so the path given must
        // match that list.
        int nearest = -1;
        float part = 0, best = float.MaxValue;
        var place = new Vector2(worldPos.X, worldPos.Z);
        for (int i = 0; i + 1 < splinePathPoints.Count; i++) {
            Vector2 from = Flat(splinePathPoints[i]), way = Flat(splinePathPoints[i + 1]) - from;
            // Such a piece has no usable direction, and dividing by its squared length could give
            // NaN.
            if (way.LengthSquared() < Short) continue;
            float t = Math.Clamp(Vector2.Dot(place - from, way) / way.LengthSquared(), 0, 1), distance = Vector2.DistanceSquared(place, from + way * t);
            if (distance < best) (best, nearest, part) = (distance, i, t);
        }
        if (nearest < 0) return float.NaN;

        var (a, b) = (splinePathPoints[nearest], splinePathPoints[nearest + 1]);
        var along = Vector2.Normalize(Flat(b) - Flat(a));
        float aside = MathF.Abs(Vector2.Dot(place - Flat(a), new(-along.Y, along.X)));
        float width = GetWidthMultiplierAtIndex(nearest);
        width += part * (GetWidthMultiplierAtIndex(nearest + 1) - width);
        // The outer half is at least 0.01 and the inner one never exceeds it, so the band between
        // them can't be negative.
        float outer = Math.Max(width * currentRamp.outerWidth / 2, 0.01f), inner = Math.Clamp(width * currentRamp.innerWidth / 2, 0, outer);
        if (aside > outer) return float.NaN;
        float height = a.Y + part * (b.Y - a.Y);
        // The ground is read only in the band between inner and outer width. With a straight
        // falloff, ramp 10, ground 4, inner 2, outer 6 and a place 3 aside, the falloff is 0.25
        // and the height 10 - 6 * 0.25 = 8.5.
        return aside <= inner || !useEdgeFalloff ? height : Carved(height, GetOriginalTerrainHeightAtPosition(worldPos), aside, inner, outer, edgeFalloff.At);
    }

    /// <summary>The ground so far beside the middle of a ramp: level up to the inner width, and from there to the outer one back to what was there.</summary>
    internal static float Carved(float ramp, float ground, float aside, float inner, float outer, Func<float, float> falloff) =>
        aside <= inner ? ramp : ramp + (ground - ramp) * Math.Clamp(falloff((aside - inner) / Math.Max(outer - inner, Short)), 0, 1);

    static Vector2 Flat(Vector3 place) => new(place.X, place.Z);

    /// <summary>The ground as it is now; 0 beside the terrain.</summary>
    public float GetOriginalTerrainHeightAtPosition(Vector3 worldPos) {
        // Blends the four samples around the place, first along X, then along Z. Only the
        // terrain's position and size count, not a turn or a scale.
        if (!terrain.Alive() || terrain.terrainData is not { } data) return 0;
        var (corner, last) = (terrain.Transform.Position, data.heightmapResolution - 1);
        float u = (worldPos.X - corner.X) / data.size.X, v = (worldPos.Z - corner.Z) / data.size.Z;
        // Written as a negation so that NaN, too, is turned away.
        if (!(u is >= 0 and <= 1 && v is >= 0 and <= 1)) return 0;
        // Stops one sample early so that the block of 2 by 2 stays inside: with last 512, the far
        // edge gives x = 511 and across = 1.
        int x = Math.Min((int)(u * last), last - 1), z = Math.Min((int)(v * last), last - 1);
        var four = data.GetHeights(x, z, 2, 2);
        float across = u * last - x, below = four[0, 0] + (four[0, 1] - four[0, 0]) * across, above = four[1, 0] + (four[1, 1] - four[1, 0]) * across;
        return corner.Y + data.size.Y * (below + (above - below) * (v * last - z));
    }

    /// <summary>Writes the ramp into the terrain.</summary>
    public void ApplyRampToTerrain() {
        if (!terrain.Alive() || terrain.terrainData is not { } data) return;
        UpdateSplineGeometry();                         // the widths lie along it
        var path = splinePoints;
        if (path.Count < 2) return;
        var corner = terrain.Transform.Position;
        int last = data.heightmapResolution - 1;
        // Uses the widest point for the whole path, so the box is large enough everywhere; samples
        // out of reach come back as NaN.
        float half = currentRamp.outerWidth / 2 * currentRamp.points.Max(static p => p.width);
        int left = Index(path.Min(static p => p.X) - half - corner.X, data.size.X, false);
        int right = Index(path.Max(static p => p.X) + half - corner.X, data.size.X, true);
        int low = Index(path.Min(static p => p.Z) - half - corner.Z, data.size.Z, false);
        int high = Index(path.Max(static p => p.Z) + half - corner.Z, data.size.Z, true);
        // A box wholly beside the terrain is clamped to one border, which makes both indices
        // equal.
        if (left >= right || low >= high) return;
        var block = data.GetHeights(left, low, right - left + 1, high - low + 1);
        for (int z = low; z <= high; z++)
            for (int x = left; x <= right; x++) {
                float height = GetHeightAtPosition(new(corner.X + data.size.X * x / last, 0, corner.Z + data.size.Z * z / last), path);
                // Samples are stored as a share of the terrain's height, with Z as the first
                // index: height 30 over a corner at 5 and a size of 100 gives 0.25. NaN keeps the
                // sample as it was read.
                if (!float.IsNaN(height)) block[z - low, x - left] = Math.Clamp((height - corner.Y) / data.size.Y, 0, 1);
            }
        // Written only after the loop, so the edges blend with the ground as it was before, not
        // with samples just carved.
        data.SetHeights(left, low, block);

        // Rounds outwards, so the box never loses a sample at its rim, and clamps to the
        // heightmap.
        int Index(float from, float size, bool up) => (int)Math.Clamp(up ? MathF.Ceiling(from / size * last) : MathF.Floor(from / size * last), 0, last);
    }

    /// <summary>Begins anew.</summary>
    public void ClearRamp() {
        // Forgets the points and lines only; what is already written into the terrain stays.
        currentRamp.points.Clear();
        ClearLines();
    }

    void ClearLines() { foreach (var line in (ReadOnlySpan<List<Vector3>>)[splinePoints, outerLineA, outerLineB, innerLineA, innerLineB]) line.Clear(); }
}

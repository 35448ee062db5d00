/*
 * Collects debug lines, rectangles, polygons and sectors from static calls and turns them into one
 * coloured triangle mesh whenever the render hook asks for it. The Draw methods append records to
 * the lists of a single instance, made on first use, whose constructor hands DrawMesh to
 * URP_DebugShapeDrawer. DrawMesh rebuilds all vertices from the records: filled shapes become
 * triangles at once, while outlines first become edges in _templines. Those edges and the recorded
 * lines then become ribbons turned to the camera. Drawing leaves the records in place, so a shape
 * is recorded once and not once per frame.
 */
using System.Numerics;
using System.Runtime.InteropServices;
using Client.Stage;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;

namespace Client.Tools;

/// <summary>Lines and flat shapes in the world, for developers. They stay until they are cleared.</summary>
public sealed class UT_DebugShapeDrawer : IDisposable {
    /// <summary>
    /// A vector shorter than this counts as having no direction, because normalising a zero vector
    /// would put NaN into the corners.
    /// </summary>
    const float Tiny = 1e-5f;

    readonly record struct Line(Vector3 start, Vector3 end, Colour color, float width);
    readonly record struct RectShape(Vector3 center, Vector2 size, Vector3 forward, float width, Colour color, bool filled);
    readonly record struct PolygonShape(Vector3 center, float radius, Vector3 forward, Colour color, int segments, float width, bool filled);
    readonly record struct SectorShape(
        Vector3 center, float radius, Vector3 forward, float leftOffsetAngle, float rightOffsetAngle, Colour color, int segments, float width, bool filled);

    /// <summary>Lines turn towards it: the scene's main one, once the one that was set is gone.</summary>
    public static Camera? m_kCamera { get => camera.Alive() ? camera : Camera.Main; set => camera = value; }

    static Camera? camera;
    static UT_DebugShapeDrawer? _instance;
    static Material? _lineMaterial;

    /// <summary>
    /// _lines holds what callers recorded and outlives a picture; _templines holds edges derived
    /// from outlined shapes and is refilled by each DrawMesh. Mixing them would make the edges pile
    /// up from picture to picture.
    /// </summary>
    readonly List<Line> _lines = [], _templines = [];
    readonly List<RectShape> _rects = [];
    readonly List<PolygonShape> _polygons = [];
    readonly List<SectorShape> _sectors = [];
    readonly Mesh _mesh = new() { Name = "Debug shapes" };
    /// <summary>
    /// Indices are positions in _verts, and _colors has one entry for each vertex, so the three
    /// lists must be cleared and filled together.
    /// </summary>
    readonly List<int> _indices = [];
    readonly List<Vector3> _verts = [];
    readonly List<Colour> _colors = [];
    bool _disposed;

    /// <summary>
    /// A disposed drawer, or one whose mesh was destroyed, is replaced by a new one with empty
    /// lists; earlier records are not carried over.
    /// </summary>
    static UT_DebugShapeDrawer Instance => _instance is { _disposed: false } && _instance._mesh.Alive() ? _instance : _instance = new();

    UT_DebugShapeDrawer() {
        // The material is static, so a replacement drawer uses it again and loads the shader only
        // if the material is gone.
        if (!_lineMaterial.Alive()) _lineMaterial = new(Asset.BuiltIn<Shader>("Lines")) { Name = "Debug shapes" };
        _lineMaterial.SetInt("_Test", 4);               // what is before them hides them
        // Assignment, not subscription: the newest drawer takes the place of the one before, so
        // old records are not drawn beside new ones.
        URP_DebugShapeDrawer.m_kDrawAction = DrawMesh;
    }

    // ---- recording ----

    public static void DrawLine(Vector3 from, Vector3 to, Colour color, float width = 1) {
        // The check comes before Instance, so while shapes can't be seen no drawer is made and no
        // record is stored.
        if (CheckDebugShapeDrawer()) Instance._lines.Add(new(from, to, color, width));
    }

    /// <summary>Size: across, and along the direction.</summary>
    public static void DrawRect(Vector3 center, Vector2 size, Colour color, Vector3 forward = default, float width = 1, bool filled = false) {
        if (CheckDebugShapeDrawer()) Instance._rects.Add(new(center, size, Way(forward), width, color, filled));
    }

    /// <summary>
    /// Fewer than three segments can't enclose an area, so a request for 1 or 2 gives a triangle.
    /// </summary>
    public static void DrawPolygon(Vector3 center, float radius, int segments, Colour color, Vector3 forward = default, bool filled = false, float width = 1) {
        if (CheckDebugShapeDrawer()) Instance._polygons.Add(new(center, radius, Way(forward), color, Math.Max(3, segments), width, filled));
    }

    /// <summary>Angles in degrees off the direction.</summary>
    public static void DrawSector(
        Vector3 center, float radius, float leftOffsetAngle, float rightOffsetAngle, int segments, Colour color,
        Vector3 forward = default, bool filled = false, float width = 1) {
        if (CheckDebugShapeDrawer())
            Instance._sectors.Add(new(center, radius, Way(forward), leftOffsetAngle, rightOffsetAngle, color, Math.Max(3, segments), width, filled));
    }

    /// <summary>
    /// An omitted direction arrives as the zero vector and becomes the Z axis.
    /// </summary>
    static Vector3 Way(Vector3 forward) => forward.LengthSquared() > 0 ? forward : Vector3.UnitZ;

    /// <summary>
    /// The Clear methods go to _instance and not to Instance, so clearing before anything was drawn
    /// creates no drawer.
    /// </summary>
    public static void ClearLines() => _instance?._lines.Clear();
    public static void ClearRects() => _instance?._rects.Clear();
    public static void ClearPolygons() => _instance?._polygons.Clear();
    public static void ClearSectors() => _instance?._sectors.Clear();

    public static void ClearAll() {
        ClearLines();
        ClearRects();
        ClearPolygons();
        ClearSectors();
    }

    /// <summary>Whether shapes would be seen; if not, the log says why.</summary>
    public static bool CheckDebugShapeDrawer() => DebugShapeDrawerChecker.IsURPFeatureEnabled();

    public void Dispose() {
        if (_disposed) return;
        // The hook may still point here afterwards; DrawMesh sees this flag and returns false, and
        // the next use of Instance makes a new drawer.
        _disposed = true;
        _lines.Clear();
        _templines.Clear();
        _rects.Clear();
        _polygons.Clear();
        _sectors.Clear();
    }

    // ---- drawing ----

    /// <summary>Makes one mesh of all shapes, once for each picture.</summary>
    internal bool DrawMesh(CommandList? commands) {
        if (commands == null || _disposed || !_mesh.Alive()) return false;
        _templines.Clear();
        _verts.Clear();
        _colors.Clear();
        _indices.Clear();
        // Shapes go before lines because outlined ones fill _templines, which is walked further
        // down. The spans look straight into the lists, so no Add may grow the list that is being
        // walked: shapes write to _templines and the vertex lists, lines only to the vertex lists.
        foreach (ref readonly var rect in CollectionsMarshal.AsSpan(_rects)) Add(rect);
        foreach (ref readonly var polygon in CollectionsMarshal.AsSpan(_polygons)) Add(polygon);
        foreach (ref readonly var sector in CollectionsMarshal.AsSpan(_sectors)) Add(sector);
        // One view direction serves all ribbons of the picture; without any camera they are built
        // as if seen along Z.
        var forward = m_kCamera.Alive() ? m_kCamera.Transform.Forward : Vector3.UnitZ;
        foreach (ref readonly var line in CollectionsMarshal.AsSpan(_templines)) Add(line, forward);
        foreach (ref readonly var line in CollectionsMarshal.AsSpan(_lines)) Add(line, forward);
        if (_verts.Count == 0) return false;
        _mesh.Set<Vector3>(VertexData.Position, CollectionsMarshal.AsSpan(_verts));
        _mesh.Set<Colour>(VertexData.Colour, CollectionsMarshal.AsSpan(_colors));
        _mesh.SetIndices(CollectionsMarshal.AsSpan(_indices));
        // The corners are already in world space, hence the identity matrix.
        commands.Draw(_mesh, Matrix4.Identity, _lineMaterial!);
        return true;
    }

    /// <summary>Corners of the last picture, for tests.</summary>
    internal static IReadOnlyList<Vector3> Corners => _instance?._verts ?? [];

    void Add(in RectShape rect) {
        var turn = Turn(rect.forward);
        // Size is the full extent, so half goes to each side: (4, 2) around the origin, facing Z,
        // has corners at x = ±2 and z = ±1. They run around the rim from a to d, as both Face and
        // the four edges need.
        var (x, z) = (rect.size.X / 2, rect.size.Y / 2);
        Vector3 a = rect.center + turn.Turn(new(-x, 0, -z)), b = rect.center + turn.Turn(new(-x, 0, z));
        Vector3 c = rect.center + turn.Turn(new(x, 0, z)), d = rect.center + turn.Turn(new(x, 0, -z));
        if (rect.filled) {
            Face(rect.color, a, b, c, d);
            return;
        }
        Edge(a, b, rect.color, rect.width);
        Edge(b, c, rect.color, rect.width);
        Edge(c, d, rect.color, rect.width);
        Edge(d, a, rect.color, rect.width);
    }

    void Add(in PolygonShape polygon) =>
        Arc(polygon.center, polygon.radius, Turn(polygon.forward), 0, 360, polygon.segments, polygon.color, polygon.width, polygon.filled);

    void Add(in SectorShape sector) {
        var turn = Turn(sector.forward);
        // The arc's two ends are joined to the centre only for an outline; filled triangles
        // already reach it.
        var (first, last) = Arc(
            sector.center, sector.radius, turn, sector.leftOffsetAngle, sector.rightOffsetAngle, sector.segments, sector.color, sector.width, sector.filled);
        if (sector.filled) return;
        Edge(sector.center, first, sector.color, sector.width);
        Edge(sector.center, last, sector.color, sector.width);
    }

    (Vector3 First, Vector3 Last) Arc(Vector3 center, float radius, Quaternion turn, float from, float to, int segments, Colour color, float width, bool filled) {
        var first = On(from);
        var last = first;
        for (int i = 1; i <= segments; i++) {
            // Each angle is worked out from the start, so rounding doesn't add up. From -45 to 45
            // in 3 segments, the points lie at -45, -15, 15 and 45 degrees.
            var next = On(from + (to - from) * i / segments);
            if (filled) Face(color, center, last, next); else Edge(last, next, color, width);
            last = next;
        }
        return (first, last);

        Vector3 On(float degrees) {
            // Zero degrees lies along the direction and positive angles lean towards local X: 90
            // degrees at radius 2 is (2, 0, 0) before the turn.
            var (sin, cos) = MathF.SinCos(degrees * MathF.PI / 180);
            return center + turn.Turn(new(radius * sin, 0, radius * cos));
        }
    }

    void Edge(Vector3 from, Vector3 to, Colour color, float width) => _templines.Add(new(from, to, color, width));

    /// <summary>A ribbon that the camera sees from its broad side.</summary>
    void Add(in Line line, Vector3 cameraForward) {
        // The cross product is at right angles to both line and view, and half the width goes to
        // each side. A line without length, or one that runs along the view, gets a zero side and
        // so a ribbon without area.
        var side = Direction(Vector3.Cross(Direction(line.end - line.start), cameraForward)) * (line.width / 2);
        Face(line.color, line.start + side, line.start - side, line.end - side, line.end + side);
    }

    static Vector3 Direction(Vector3 way) => way.Length() < Tiny ? default : Vector3.Normalize(way);

    static Quaternion Turn(Vector3 forward) => forward.Length() < Tiny ? Quaternion.Identity : Quaternion.Look(forward, Vector3.UnitY);

    void Face(Colour color, params ReadOnlySpan<Vector3> corners) {
        int first = _verts.Count;
        foreach (var corner in corners) {
            _verts.Add(corner);
            _colors.Add(color);
        }
        // A fan around the first corner: four corners give triangles 0-1-2 and 0-2-3, shifted by
        // the vertices already there. This holds for convex outlines whose corners come in order.
        for (int i = 2; i < corners.Length; i++) {
            _indices.Add(first);
            _indices.Add(first + i - 1);
            _indices.Add(first + i);
        }
    }
}

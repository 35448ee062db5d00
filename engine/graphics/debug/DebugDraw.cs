using System.Runtime.InteropServices;
using Engine.Assets;
using Engine.Scenes;

namespace Engine.Graphics;

/// <summary>For components that can show what is otherwise not seen, as a gizmo.</summary>
public interface IDebugShapes {
    /// <summary>Draws with <see cref="DebugDraw"/>.</summary>
    void DrawShapes();
}

/// <summary>Lines in the world that all cameras see. 0 seconds means: in this picture.</summary>
public static class DebugDraw {
    struct Segment { public Vector3 From, To; public Colour32 Colour; public double End; }

    const int MostLines = 100_000;                      // those with seconds don't get old while game time stands still

    static readonly List<Segment> before = [], among = [];      // drawn over everything; hidden by what is before them
    static readonly List<Vector3> positions = [];
    static readonly List<Colour32> colours = [];
    static readonly List<int> indices = [];
    static readonly List<IDebugShapes> shown = [];
    static readonly Stage stage = new();

    /// <summary>A line; with hidden, what is before it hides it.</summary>
    public static void Line(Vector3 from, Vector3 to, Colour colour, float seconds = 0, bool hidden = false) {
        MainThread.Check();
        var lines = hidden ? among : before;
        if (lines.Count < MostLines) lines.Add(new() { From = from, To = to, Colour = colour, End = seconds > 0 ? Time.Game + seconds : 0 });
    }

    /// <summary>The edges of a box.</summary>
    public static void Box(Bounds box, Colour colour, float seconds = 0) {
        var (min, max) = (box.Min, box.Max);
        for (int i = 0; i < 4; i++) {                   // four edges along each axis
            var (a, b) = ((i & 1) != 0, (i & 2) != 0);
            Line(new(min.X, a ? max.Y : min.Y, b ? max.Z : min.Z), new(max.X, a ? max.Y : min.Y, b ? max.Z : min.Z), colour, seconds);
            Line(new(a ? max.X : min.X, min.Y, b ? max.Z : min.Z), new(a ? max.X : min.X, max.Y, b ? max.Z : min.Z), colour, seconds);
            Line(new(a ? max.X : min.X, b ? max.Y : min.Y, min.Z), new(a ? max.X : min.X, b ? max.Y : min.Y, max.Z), colour, seconds);
        }
    }

    /// <summary>Three circles.</summary>
    public static void Sphere(Vector3 centre, float radius, Colour colour, float seconds = 0) {
        const int steps = 24;
        var (x, z) = (radius, 0f);
        for (int i = 1; i <= steps; i++) {
            var (sin, cos) = MathF.SinCos(i * MathF.Tau / steps);
            var (x2, z2) = (cos * radius, sin * radius);
            Line(centre + new Vector3(x, 0, z), centre + new Vector3(x2, 0, z2), colour, seconds);
            Line(centre + new Vector3(x, z, 0), centre + new Vector3(x2, z2, 0), colour, seconds);
            Line(centre + new Vector3(0, x, z), centre + new Vector3(0, x2, z2), colour, seconds);
            (x, z) = (x2, z2);
        }
    }

    /// <summary>True: every active component that has shapes is asked for them.</summary>
    public static bool ShowShapes { get; set; }

    /// <summary>Ahead of all cameras.</summary>
    internal static void AskForShapes() {
        if (!ShowShapes) return;
        foreach (var shapes in Scene.FindAll(into: shown))
            if (shapes is Component { EnabledInTree: true }) try { shapes.DrawShapes(); } catch (Exception e) { Log.Exception(e, shapes as EngineObject); }
        shown.Clear();
    }

    /// <summary>The pass that draws them; null when there is nothing to draw.</summary>
    internal static RenderPass? Pass => before.Count + among.Count > 0 ? stage : null;

    /// <summary>After all cameras.</summary>
    internal static void DropOld() {
        if (before.Count > 0) before.RemoveAll(static l => l.End <= Time.Game);
        if (among.Count > 0) among.RemoveAll(static l => l.End <= Time.Game);
    }

    internal static void Forget() {
        before.Clear();
        among.Clear();
        stage.Forget();
        ShowShapes = false;
    }

    sealed class Stage : RenderPass {
        Mesh? over, within;
        Material? overLook, withinLook;

        public Stage() => Position = 590;

        protected internal override void Draw(RenderView view, CommandList commands) {
            Draw(commands, before, ref over, ref overLook, 8);
            Draw(commands, among, ref within, ref withinLook, 4);
        }

        public void Forget() => (over, within, overLook, withinLook) = (null, null, null, null);

        static void Draw(CommandList commands, List<Segment> lines, ref Mesh? mesh, ref Material? look, int test) {
            if (lines.Count == 0) return;
            mesh ??= new() { Name = "Lines", IsForOneView = true };
            look ??= new(Asset.BuiltIn<Shader>("Lines")) { Name = "Lines" };
            look.SetInt("_Test", test);
            positions.Clear();
            colours.Clear();
            foreach (ref readonly var l in CollectionsMarshal.AsSpan(lines)) {
                positions.Add(l.From); positions.Add(l.To);
                colours.Add(l.Colour); colours.Add(l.Colour);
            }
            while (indices.Count < positions.Count) indices.Add(indices.Count);
            mesh.Set<Vector3>(VertexData.Position, CollectionsMarshal.AsSpan(positions));
            mesh.Set<Colour32>(VertexData.Colour, CollectionsMarshal.AsSpan(colours));
            mesh.SetIndices(CollectionsMarshal.AsSpan(indices)[..positions.Count], lines: true);
            commands.Draw(mesh, Matrix4.Identity, look);
        }
    }
}

using System.Runtime.InteropServices;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Scenes;

namespace Engine.Navigation;

/// <summary>A navmesh: triangles that can be walked on. Those that share an edge are connected; surfaces are not connected with each other.</summary>
public partial class NavigationSurface : Component {
    const float EndReach = 5;                           // how far the ends of a path may lie from a surface

    static readonly List<NavigationSurface> all = [];

    WalkNet? net;
    Mesh? built;

    /// <summary>Its triangles can be walked on; part n is area n.</summary>
    [Stored] public Mesh? Mesh { get; set; }

    /// <summary>Who walks on a mesh that is made here: a place in <see cref="NavigationAgent.All"/>.</summary>
    [Stored] public int Agent { get; set; }

    /// <summary>Only what hangs below its object counts for such a mesh, not all that is in the scene.</summary>
    [Stored] public bool TakesOnlyChildren { get; set; }

    /// <summary>The enabled ones.</summary>
    public static IReadOnlyList<NavigationSurface> All => all;

    /// <summary>Makes its mesh anew out of what is seen of the scene now. Meshes whose corners can't be read don't count.</summary>
    public void Build() {
        var triangles = new List<Triangle>();
        foreach (var look in TakesOnlyChildren ? SceneObject.GetAllBelow<MeshRenderer>() : Scene.FindAll<MeshRenderer>()) {
            if (!look.Enabled || look.Mesh is not { IsReadable: true } mesh) continue;
            var pose = look.Transform.LocalToWorld;             // in the world, where up is up and a metre is a metre
            int second = pose.Determinant3 < 0 ? 2 : 1;         // a mirror turns the order round
            var corners = mesh.Positions;
            for (int i = 0; i < corners.Length; i++) corners[i] = pose.Point(corners[i]);
            for (int part = 0; part < mesh.PartCount; part++) {
                if (mesh.IsLines(part)) continue;
                var indices = mesh.IndicesOf(part);
                for (int i = 0; i + 2 < indices.Length; i += 3)
                    triangles.Add(new(corners[indices[i]], corners[indices[i + second]], corners[indices[i + 3 - second]]));
            }
        }
        built.DestroyNow();
        Mesh = built = NavigationBuilder.Build(CollectionsMarshal.AsSpan(triangles), NavigationAgent.All[Agent]);
        var (places, toLocal) = (built.Positions, Transform.WorldToLocal);
        for (int i = 0; i < places.Length; i++) places[i] = toLocal.Point(places[i]);
        built.Positions = places;
    }

    /// <summary>Looks for a way between two places, over areas given as bits. The corners are those of the way, both ends included.</summary>
    public static PathStatus FindPath(Vector3 from, Vector3 to, List<Vector3> corners, int areas = -1) {
        MainThread.Check();
        corners.Clear();
        if (Find(from, EndReach, areas, null) is not { Net: { } start } begin) return PathStatus.None;
        if (Find(to, EndReach, areas, start) is not { Net: { } end } target) return PathStatus.None;
        bool arrives = start.FindPath(begin.Place, begin.Triangle, target.Place, end == start ? target.Triangle : -1, areas, corners);
        return arrives ? PathStatus.Complete : PathStatus.Partial;
    }

    /// <summary>The place on a surface nearest to a point, and the bit of its area.</summary>
    public static bool Nearest(Vector3 point, float distance, out Vector3 position, out int area, int areas = -1) {
        MainThread.Check();
        (position, area) = (default, 0);
        if (Find(point, distance, areas, null) is not { Net: { } net } found) return false;
        (position, area) = (found.Place, net.AreaOf(found.Triangle));
        return true;
    }

    /// <inheritdoc/>
    protected override void OnEnabled() => all.Add(this);

    /// <inheritdoc/>
    protected override void OnDisabled() => all.Remove(this);

    /// <inheritdoc/>
    protected override void OnDestroyed() => built.DestroyNow();

    // The net given comes first: it wins where two lie together.
    static (WalkNet? Net, Vector3 Place, int Triangle) Find(Vector3 point, float distance, int areas, WalkNet? first) {
        (WalkNet? Net, Vector3 Place, int Triangle) best = default;
        if (first != null && first.Nearest(point, ref distance, areas, out var at, out int triangle)) best = (first, at, triangle);
        foreach (var surface in all)
            if (surface.NetNow() is { } net && net != first && net.Nearest(point, ref distance, areas, out at, out triangle)) best = (net, at, triangle);
        return best;
    }

    WalkNet? NetNow() {
        if (!Mesh.Alive()) return net = null;
        if (net?.IsOf(Mesh, Transform) != true) net = new(Mesh, Transform);
        return net;
    }
}

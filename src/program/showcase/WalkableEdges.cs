/*
 * Turns the triangles of the first navigation surface into a mesh of lines, and does it again when
 * that surface has another mesh.
 */
using Engine;
using Engine.Graphics;
using Engine.Navigation;
using Engine.Scenes;

namespace Client.Showcase;

/// <summary>Gives the renderer beside it the edges of all triangles that can be walked on.</summary>
public sealed class WalkableEdges : Component {
    Mesh? walkable, edges;

    protected override void OnLateUpdate() {
        var mesh = NavigationSurface.All.Count > 0 ? NavigationSurface.All[0].Mesh : null;
        if (mesh == walkable || !mesh.Alive()) return;
        walkable = mesh;
        var corners = mesh.Indices;
        var ends = new int[corners.Length * 2];
        // Three corners give three lines, the last leading back to the first: 7, 8, 9 become 7-8,
        // 8-9 and 9-7.
        for (int i = 0; i < corners.Length; i++) (ends[2 * i], ends[2 * i + 1]) = (corners[i], corners[i % 3 == 2 ? i - 2 : i + 1]);
        edges.DestroyNow();
        edges = new() { Name = "Edges", Positions = mesh.Positions };
        edges.SetIndices(ends, lines: true);
        SceneObject.Get<MeshRenderer>()!.Mesh = edges;
    }

    protected override void OnDestroyed() => edges.DestroyNow();
}

/*
 * Turns a path of a few points into places close together on the ground, and those into meshes.
 * Follow fills the list of places, which serves both for drawing and for walking along; Draw lays
 * bands between them and puts marks on the path's own points. DrawNet does the same for the
 * waypoints, with straight bands. Band and Mark work out the corners and leave the mesh to
 * PathsShape.
 */
using System.Numerics;
using Engine.Graphics;
using Engine.Maths;
using TqSceneSpace;

namespace Client.Showcase;

/// <summary>A path as one sees it: a band over the ground, with a mark at each of its points.</summary>
static class PathsLine {
    /// <summary>Metres between two places of the band.</summary>
    public const float Step = 0.5f;

    static readonly Colour bright = Colour.Parse("#FFB45A"), dark = Colour.Parse("#1C2333"), pale = Colour.Parse("#F4EFE6");

    /// <summary>Walks along the path and fills the list with a place for each step.</summary>
    public static void Follow(SceneSpaceDynamic space, List<SpacePosition> path, List<Vector3> places) {
        // The caller's list is used again, and whatever it held is lost.
        places.Clear();
        for (int i = 1; i < path.Count; i++) {
            // Rounded down, but at least one: 1.7 metres make 3 steps of 0.57, and 0.2 metres make
            // one.
            int steps = Math.Max(1, (int)(path[i - 1].Distance2D(path[i]) / Step));
            float height = path[i - 1].Z;
            for (int step = 0; step < steps; step++) {
                var place = SpacePosition.Lerp(path[i - 1], path[i], (float)step / steps);
                // The search starts from the height last reached, not from the straight line
                // between the points, so that the band follows stairs and keeps to its own level
                // on or under a bridge.
                place = space.GetSmoothWalkPos(new(place.Pos2D, height));
                height = place.Z;
                places.Add(place.ToEnginePosition());
            }
        }
        // The loops stop short of each leg's end, since the next leg begins there; the last point
        // has to be added by itself. The path must hold at least one point.
        places.Add(path[^1].ToEnginePosition());
    }

    public static Mesh Draw(List<Vector3> places, List<SpacePosition> path) {
        var shape = new PathsShape();
        for (int i = 1; i < places.Count; i++) {
            // The dark band lies 0.06 lower and is 0.15 wider on each side, which leaves a dark
            // rim around the bright one.
            Band(shape, places[i - 1], places[i], 0.1f, 0.4f, dark);
            Band(shape, places[i - 1], places[i], 0.16f, 0.25f, bright);
        }
        foreach (var point in path) Mark(shape, point, 0.5f, pale);
        return shape.ToMesh();
    }

    /// <summary>The waypoints and their links.</summary>
    public static Mesh DrawNet(SceneSpaceDynamic space) {
        var shape = new PathsShape();
        foreach (var (from, targets) in space.DebugGetWayPointConnections()) {
            Mark(shape, from, 1, dark);
            foreach (var to in targets) Band(shape, from.ToEnginePosition(), to.ToEnginePosition(), 0.9f, 0.1f, pale);
        }
        return shape.ToMesh();
    }

    static void Band(PathsShape shape, Vector3 from, Vector3 to, float above, float halfWidth, Colour colour) {
        // Points to the right of the way and is level: heading along +Z gives +X. The corners
        // below then run clockwise as seen from above, which makes that side the front.
        var side = halfWidth * Calc.Normalized(new Vector3(to.Z - from.Z, 0, from.X - to.X));
        var up = new Vector3(0, above, 0);
        shape.Quad(from - side + up, to - side + up, to + side + up, from + side + up, colour);
    }

    static void Mark(PathsShape shape, SpacePosition point, float size, Colour colour) {
        var place = point.ToEnginePosition();
        // The point lies in the middle of the box's underside, so the mark stands on the ground.
        shape.Box(place - new Vector3(size / 2, 0, size / 2), place + new Vector3(size / 2, size, size / 2), colour);
    }
}

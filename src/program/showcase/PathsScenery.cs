/*
 * Makes the meshes of the town from its walk grid: ground, walls, gate, sea and the pin for the
 * mouse. Ground asks the grid for each cell's layers and lets Cell draw them one by one, with
 * corners that lean towards the neighbours and sides where the step is too high. NearestHeight
 * decides which layer of a neighbour counts. Each method fills a PathsShape of its own and returns
 * a new mesh, so nothing is shared between calls.
 */
using System.Numerics;
using Engine.Graphics;
using Engine.Maths;
using TqSceneSpace;

namespace Client.Showcase;

/// <summary>What the town looks like: the walk grid coloured by height, and the walls on it.</summary>
static class PathsScenery {
    /// <summary>
    /// Below the sea, which lies at 0, so the lower ends of sides and walls are under water at the
    /// shore.
    /// </summary>
    const float SeaBed = -1;

    static readonly Colour stone = Colour.Parse("#8D8A86");
    /// <summary>
    /// Has to rise from entry to entry, since ColourAt looks for the first one that is high enough
    /// and divides by the difference of two neighbours.
    /// </summary>
    static readonly (float Height, Colour Colour)[] heights = [
        (0.5f, Colour.Parse("#F1DDA8")),
        (1.5f, Colour.Parse("#E3C07A")),
        (3.5f, Colour.Parse("#C9B45F")),
        (5.2f, Colour.Parse("#9DB35A")),
        (6, Colour.Parse("#6F9A5C"))
    ];

    public static Mesh Ground(SceneSpaceDynamic space) {
        var shape = new PathsShape();
        var layers = new List<float>();
        for (int x = 0; x < space.Width; x++)
            for (int y = 0; y < space.Height; y++) {
                // A cell where nobody can walk still shows its base height, unless that is no
                // higher than the sea bed.
                if (!space.FetchGridAllWalkableHeights(x, y, layers) && space.GetBaseHeight(x, y) > SeaBed) layers.Add(space.GetBaseHeight(x, y));
                // The first layer reaches down to the sea bed. Those after it are slabs 0.6 thick,
                // or the passage under a bridge would be walled up.
                for (int i = 0; i < layers.Count; i++) Cell(shape, space, x, y, layers[i], i > 0 ? layers[i] - 0.6f : SeaBed);
            }
        return shape.ToMesh();
    }

    public static Mesh Walls(PathsTown town) {
        var shape = new PathsShape();
        for (int y = 0; y < PathsTown.Height; y++) {
            // Heights of 3 and 2.6 take turns from row to row, which gives the wall its
            // battlements.
            if (PathsTown.IsWall(PathsTown.GateX, y)) Wall(PathsTown.GateX, y, PathsTown.GateWidth, y % 2 == 0 ? 3 : 2.6f);
            for (int x = 0; x < PathsTown.Width; x++)
                if (PathsTown.IsParapet(x, y)) Wall(x, y, 1, 0.7f);
        }
        return shape.ToMesh();

        void Wall(int x, int y, int width, float height) =>
            shape.Box(new(x, SeaBed, y), new(x + width, town.Space.GetBaseHeight(x, y) + height, y + 1), stone);
    }

    public static Mesh Sea() {
        var shape = new PathsShape();
        shape.Quad(new(-400, 0, -200), new(-400, 0, 600), new(500, 0, 600), new(500, 0, -200), Colour.Parse("#3FA7A3"));
        return shape.ToMesh();
    }

    /// <summary>The closed gate; it opens by sinking into the ground.</summary>
    public static Mesh Gate(PathsTown town) {
        var shape = new PathsShape();
        // One cell's height serves the whole gate, so that its top is level.
        float ground = town.Space.GetBaseHeight(PathsTown.GateX, PathsTown.GateFrom);
        for (int y = PathsTown.GateFrom; y < PathsTown.GateTo; y++)
            shape.Box(new(PathsTown.GateX + 0.7f, ground - 1, y + 0.05f), new(PathsTown.GateX + 1.3f, ground + 2.6f, y + 0.95f), Colour.Parse("#8A5A3C"));
        return shape.ToMesh();
    }

    /// <summary>Stands where a click would go.</summary>
    public static Mesh Pin() {
        var shape = new PathsShape();
        shape.Cone(Vector3.Zero, 0.6f, 1.5f, Colour.Parse("#F4EFE6"), 10);
        return shape.ToMesh();
    }

    /// <summary>The surface of a cell, level with its neighbours where one can step over, and a side down to each lower one.</summary>
    static void Cell(PathsShape shape, SceneSpaceDynamic space, int x, int y, float height, float bottom) {
        Vector3 a = Corner(0, 0), b = Corner(0, 1), c = Corner(1, 1), d = Corner(1, 0);
        // Every second cell is 8 % nearer to white, so that the grid can be seen as a
        // chequerboard.
        var colour = Colour.Lerp(ColourAt(height), Colour.White, (x + y) % 2 * 0.08f);
        shape.Quad(a, b, c, d, colour);
        if (IsEdge(x, y - 1)) Side(d, a);
        if (IsEdge(x + 1, y)) Side(c, d);
        if (IsEdge(x, y + 1)) Side(b, c);
        if (IsEdge(x - 1, y)) Side(a, b);

        Vector3 Corner(int right, int up) {
            float sum = 0;
            int count = 0;
            for (int i = 0; i < 4; i++) {
                // Visits the four cells that meet at this corner, the cell itself among them; the
                // division below relies on its own level being found.
                float next = NearestHeight(space, x + right - i % 2, y + up - i / 2, height);
                // Cells more than 1 higher or lower stay out of the mean, which keeps cliffs
                // sharp. At height 2, neighbours of 2, 2.4 and 5 give (2 + 2 + 2.4) / 3, about
                // 2.13.
                if (Math.Abs(next - height) > 1) continue;
                sum += next;
                count++;
            }
            return new(x + right, sum / count, y + up);
        }
        // The same limit as in Corner, so that a neighbour is either blended in or gets a side.
        // Change both together or gaps open between cells.
        bool IsEdge(int nextX, int nextY) => Math.Abs(NearestHeight(space, nextX, nextY, height) - height) > 1;
        void Side(Vector3 right, Vector3 left) => shape.Quad(right with { Y = bottom }, left with { Y = bottom }, left, right, stone);
    }

    /// <summary>Of a cell's layers the one to step to, else its surface.</summary>
    static float NearestHeight(SceneSpaceDynamic space, int x, int y, float height) =>
        space.IsWalkable(null, new(x, y, height), out float next) ? next : space.GetBaseHeight(x, y);

    static Colour ColourAt(float height) {
        // Starts at 1 so that there is an entry below, and stops at the last one. Height 2.5 ends
        // at i = 2, between 1.5 and 3.5, and is an even mix of the two colours.
        int i = 1;
        while (i < heights.Length - 1 && heights[i].Height < height) i++;
        return Colour.Lerp(heights[i - 1].Colour, heights[i].Colour, (height - heights[i - 1].Height) / (heights[i].Height - heights[i - 1].Height));
    }
}

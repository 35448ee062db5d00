/*
 * Builds one mesh of ground and grass when the component is created, and destroys it with the
 * component. Roll comes first, since its indices count vertices from 0; Grow then adds blades
 * behind them, counting from the current end of the list. Both write through Add, which keeps
 * positions, normals and colours equally long.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Showcase;

/// <summary>The ground of the showcases, for the renderer beside it: level where things stand, with grass round them and hills at the edge.</summary>
public sealed partial class Meadow : Component {
    const int Sides = 72, Rings = 40;
    const float Hills = 78, Edge = 330;                 // metres from the middle
    const int Tufts = 2600, Blades = 5;
    /// <summary>
    /// Must stay below Hills: Grow sets its blades at a fixed height, which fits only where the
    /// ground is level.
    /// </summary>
    const float Reach = 34;

    static readonly Colour light = Colour.Parse("#9DB35A"), dark = Colour.Parse("#71884A");

    /// <summary>How far to each side no grass grows.</summary>
    [Stored] public Vector2 clear = new(7.4f, 5.6f);

    readonly List<Vector3> positions = [], normals = [];
    readonly List<Colour> colours = [];
    readonly List<int> indices = [];
    Mesh? mesh;

    protected override void OnCreated() {
        Roll();
        var random = new Random(5);
        for (int i = 0; i < Tufts; i++) Grow(random);
        SceneObject.Get<MeshRenderer>()!.Mesh = mesh =
            new() { Name = "Meadow", Positions = [.. positions], Normals = [.. normals], Colours = [.. colours], Indices = [.. indices] };
    }

    protected override void OnDestroyed() => mesh.DestroyNow();

    static float HeightAt(Vector2 place) {
        // Part is 0 up to 78 metres and 1 from 330 on; halfway, at 204, the ground has half of its
        // full height.
        float away = place.Length(), part = Calc.Clamp((away - Hills) / (Edge - Hills), 0, 1);
        return part * part * (3 - 2 * part) * (6 + 62 * Calc.Noise(place.X / 70 + 3.3f, place.Y / 70 + 8.1f));
    }

    // Rings lie closer where the ground is near.
    void Roll() {
        for (int ring = 0; ring <= Rings; ring++)
            for (int side = 0; side < Sides; side++) {
                // Every other ring is turned by half a side, 2.5 degrees. As part is squared, ring
                // 1 lies 0.2 metres out, ring 20 at 82.5 and ring 40 at 330.
                float part = ring / (float)Rings, angle = (side + ring % 2 * 0.5f) * MathF.Tau / Sides;
                var place = Edge * part * part * new Vector2(MathF.Sin(angle), MathF.Cos(angle));
                float height = HeightAt(place);
                Add(new(place.X, height, place.Y),
                    Vector3.Normalize(new(height - HeightAt(place + Vector2.UnitX), 1, height - HeightAt(place + Vector2.UnitY))), light);
                if (ring == Rings) continue;
                int here = ring * Sides + side, next = ring * Sides + (side + 1) % Sides, out1 = here + Sides, out2 = next + Sides;
                // The diagonal changes with the ring, to suit the half turn. The modulo in next
                // closes the ring from side 71 to side 0.
                indices.AddRange(ring % 2 == 0 ? [here, out1, next, next, out1, out2] : [here, out1, out2, here, out2, next]);
            }
    }

    // The feet of the blades have the colour of the ground, so that they seem to grow out of it. Farther away there are fewer.
    void Grow(Random random) {
        float angle = random.NextSingle() * MathF.Tau, away = Reach * MathF.Pow(random.NextSingle(), 0.7f);
        var place = away * new Vector2(MathF.Sin(angle), MathF.Cos(angle));
        float far = (place / clear).Length();
        // Far is 1 on the rim of the clear ellipse. Noise makes patches, and the rim is thinner:
        // with noise 0.4, 30 of 100 tries grow at far 1, but 50 at far 3.
        if (far < 1 || Calc.Noise(place.X / 3.1f, place.Y / 3.1f) * 1.5f < random.NextSingle() + 0.3f / far) return;
        for (int i = 0; i < Blades; i++) {
            float turn = random.NextSingle() * MathF.Tau, tall = 0.13f + 0.25f * random.NextSingle();
            Vector3 way = new(MathF.Sin(turn), 0, MathF.Cos(turn)), side = new Vector3(way.Z, 0, -way.X) * 0.021f;
            var foot = new Vector3(place.X, -0.02f, place.Y) + way * (0.03f + 0.1f * random.NextSingle());
            int first = positions.Count;
            Add(foot - side, Vector3.UnitY, dark);
            Add(foot + side, Vector3.UnitY, dark);
            Add(foot + way * (tall * 0.4f) + new Vector3(0, tall, 0), Vector3.UnitY, light);
            // The same triangle in both directions, so that a blade is seen from either side.
            indices.AddRange([first, first + 1, first + 2, first, first + 2, first + 1]);
        }
    }

    void Add(Vector3 position, Vector3 normal, Colour colour) {
        positions.Add(position);
        normals.Add(normal);
        colours.Add(colour);
    }
}

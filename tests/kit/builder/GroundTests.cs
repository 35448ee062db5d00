/*
 * Checks ground that is worked out from JSON rules, both as a formula that gives the height at any
 * point and as the sampled field made from it. Read builds a ground from text held in the tests,
 * mostly Small or a changed copy of it, while Coast loads the rules the game ships with. The tests
 * compare field and formula, look for steps, steep roads and uneven places, see that grass keeps
 * out of solid things, and that broken rules are told with their line. Those that call Coast
 * depend on the content folder of the project, so a change to that content can fail them without
 * any change of code.
 */
using System.Numerics;
using Builder;
using Engine;
using Engine.Graphics;
using Engine.Maths;

namespace Kit.Tests;

/// <summary>Grounds made by rules, and the one that the game has.</summary>
public sealed class GroundTests {
    /// <summary>
    /// The tests rely on these numbers and on the line breaks: heights run over 100 metres from
    /// -10, the Yard is level at 5, the Lane begins at (-40, 20), and the faults below are expected
    /// at lines counted from the first brace.
    /// </summary>
    const string Small = """
        { "corner": [-64, -64], "size": 128, "lowest": -10, "highest": 90,
          "shore": [[-200, -30, 0], [200, -30, 12]],
          "hills": [{ "at": [0, 30], "size": [60, 50], "height": 40 }],
          "places": { "Yard": { "at": [-40, 40], "radius": 6, "height": 5 } },
          "roads": { "Lane": { "width": 4, "points": [[-40, 20, 7], [30, 0, 9]] } } }
        """;

    static Ground Read(string rules) => new(ContentNode.Read("a.ground.json", System.Text.Encoding.UTF8.GetBytes(rules)));

    static Ground Coast() => new(ContentNode.Read("coast.ground.json",
        File.ReadAllBytes(Path.Combine(DocumentedExamplesTests.Project, "content/coast/coast.ground.json"))));

    /// <summary>Worked out in tiles, each with only what lies near it, by several threads.</summary>
    [Fact]
    public void The_field_is_the_same_each_time_and_as_high_as_the_ground() {
        var ground = Read(Small);
        // The place in this list is the index into Cover, so "path" has to stay first for the
        // check on the road.
        var layers = ContentNode.Read("b", "[\"path\", \"grass\", \"sand\", \"rock\", \"earth\", \"scrub\", \"meadow\", \"fields\"]"u8.ToArray()).List;
        GroundField field = ground.ToField(layers), again = Read(Small).ToField(layers);
        // 128 metres with a sample each 2 metres make 64 steps and so 65 samples, as both edges
        // have one.
        Assert.Equal(65, field.Side);
        Assert.Equal(field.Heights, again.Heights);
        for (int z = 0; z <= 64; z += 3)
            for (int x = 0; x <= 64; x += 3) {
                // Samples lie row by row along x. Sample 12 of row 42 is the place (12 * 2 - 64,
                // 42 * 2 - 64) = (-40, 20), where the Lane starts.
                int at = z * 65 + x;
                // A stored height is a 16-bit share of the span from lowest to highest. One step
                // of it is 100 / 65535, about 1.5 millimetres, well inside the tolerance.
                Assert.Equal(ground.Height(new(x * 2 - 64, z * 2 - 64)), field.Heights[at] / 65535f * 100 - 10, 0.01f);
                // The layers share out one full byte, so rounding may neither lose nor add a step
                // at any sample looked at.
                Assert.Equal(255, field.Cover.Sum(c => c[at]));
                Assert.Equal(field.Cover.Select(c => c[at]), again.Cover.Select(c => c[at]));
            }
        // This point is about 2.2 metres from the middle of the Yard, within its radius of 6, so
        // it has the height of the place.
        Assert.Equal(5, ground.Height(new(-41, 42)), 0.01f);
        Assert.True(field.Cover[0][42 * 65 + 12] > 200, "no path on the road");
        Assert.True(ground.Height(new(0, -60)) < -1, "the sea lies on the right of the shore");
    }

    /// <summary>Tufts beside a post turn or are smaller, and stay: only what grows in it is left out.</summary>
    [Fact]
    public void Grass_grows_up_to_a_post_and_not_out_of_it() {
        var name = ContentNode.Read("b", "\"post\""u8.ToArray());
        // Three numbers make a triangle and two triangles a side of a cube. The bits of a number
        // choose the corner: 6 is 110, so x is low and y and z are high, which gives (-0.5, 0.5,
        // 0.5).
        ReadOnlySpan<int> sides = [2, 6, 7, 2, 7, 3, 0, 1, 5, 0, 5, 4, 1, 3, 7, 1, 7, 5, 0, 6, 2, 0, 4, 6, 4, 5, 7, 4, 7, 6, 0, 3, 1, 0, 2, 3];
        var post = new Vector3[sides.Length];
        for (int i = 0; i < post.Length; i++) post[i] = new Vector3(sides[i] & 1, sides[i] >> 1 & 1, sides[i] >> 2) - new Vector3(0.5f);
        Vector3[] blade = [new(0.3f, 0, 0), new(0.3f, 0.3f, 0), new(0.4f, 0.3f, 0)];
        var ground = Read(Small);
        var layers = ContentNode.Read("b", "[\"grass\"]"u8.ToArray()).List;
        // The middle of the Yard, where the ground is level at 5, so the post stands half a metre
        // out of it and slopes play no part.
        var centre = new Vector3(-40, 5, 40);
        var piece = new ScenePiece(name, [], centre, Quaternion.Identity, Vector3.One);
        var room = new GrassRoom([piece], _ => post, new(ground, ground.ToField(layers), ["grass"]));
        // 21 tufts in a row, 0.1 metres apart, from one metre west of the middle of the post to
        // one metre east of it.
        var grown = room.Fitted([.. Enumerable.Range(0, 21).Select(i => piece with { Position = centre + new Vector3(i * 0.1f - 1, 0, 0) })], blade);
        // Turns a position back into the number of its tuft, which works as long as fitting leaves
        // x as it was.
        var left = grown.Select(g => (int)MathF.Round((g.Position.X - centre.X + 1) * 10));
        // Tufts 4 and 16 are 0.6 from the middle and so just outside the post, yet unturned the
        // blade of tuft 4 would reach 0.3 to 0.4 east, into it. Those from 5 to 15 begin on or
        // inside the faces and are not judged here.
        Assert.Equal([0, 1, 2, 3, 4, 16, 17, 18, 19, 20], left.Where(static i => i is < 5 or > 15));
        // A corner is inside when its largest distance along an axis is below half the side of the
        // cube. The missing millimetre lets blades touch a face.
        Assert.DoesNotContain(grown, g => blade.Any(b => {
            var off = Vector3.Abs(g.Position + g.Rotation.Turn(b * g.Scale) - centre);
            return Math.Max(off.X, Math.Max(off.Y, off.Z)) < 0.499f;
        }));
        Assert.DoesNotContain(10, left);
    }

    /// <summary>Houses and gates stand there, and roads lead in and past them.</summary>
    [Fact]
    public void Places_on_the_ground_as_it_is_stay_level_where_roads_are_dug() {
        var ground = Coast();
        foreach (string name in (string[])["Mill", "Tower", "Shrine"]) {
            var place = ground.Place(name)!;
            // Sixteen directions, 22.5 degrees apart, close to the rim, where a road that leads in
            // would first pull the ground off its level.
            for (int i = 0; i < 16; i++) {
                var (sin, cos) = MathF.SinCos(i * MathF.PI / 8);
                Assert.Equal(place.Height, ground.Height(place.Centre + new Vector2(sin, cos) * place.Radius * 0.95f), 0.05f);
            }
        }
    }

    /// <summary>Steeper ground stops whoever walks.</summary>
    [Fact]
    public void Roads_of_the_coast_can_be_walked_from_end_to_end() {
        var ground = Coast();
        foreach (string name in ground.RoadNames) {
            var line = ground.Road(name)!.Line;
            // Goes along the road in steps of one and leaves out a last piece shorter than that.
            for (float along = 0; along + 1 < line.Length; along++) {
                var (from, to) = (line.At(along).Place, line.At(along + 1).Place);
                // Rise over the flat distance between both places, not over the step, since in a
                // bend they are nearer to each other than the road is long. The limit of 0.7 is a
                // slope of about 35 degrees.
                float up = MathF.Abs(ground.Height(to) - ground.Height(from)) / Vector2.Distance(from, to);
                Assert.True(up < 0.7f, $"{name} rises by {up:P0} at {from}");
            }
        }
    }

    /// <summary>A headland with a beach on one side and cliffs on the other, and land so far behind it that its shore no longer counts.</summary>
    [Fact]
    public void No_step_runs_through_the_land() {
        var ground = Read("""
            { "corner": [-1024, -512], "size": 2048, "lowest": -40, "highest": 300,
              "shore": [[-1500, 0, 0], [-300, 0, 0], [-200, -400, 0], [200, -400, 50], [300, 0, 50], [1500, 0, 50]],
              "hills": [{ "at": [-300, 700], "size": [500, 300], "height": 120 }, { "at": [500, 1200], "size": [700, 500], "height": 200 }] }
            """);
        // Any slope there is gives less than this between places so near to each other.
        var ways = new (Vector2, Vector2)[] {
            (new(-150, -200), Vector2.UnitX), (new(-900, 300), Vector2.UnitX), (new(-900, 850), Vector2.UnitX),
            (new(600, 100), Vector2.UnitY), (new(-400, 100), Vector2.UnitY)
        };
        // The walk across the headland ends after 300 metres, from x -150 to 150, because its
        // shores are near x -250 and 250 at that depth and a cliff may well be steep. The others
        // start at z 100 or more and cross 1400 metres of land.
        foreach (var (from, way) in ways)
            for (float at = 0; at < 300 || (at < 1400 && from.Y >= 100); at += 0.25f)
                Assert.True(Math.Abs(ground.Height(from + way * (at + 0.25f)) - ground.Height(from + way * at)) < 0.8f, $"a step at {from + way * at}");
        // No layers are asked for, as only the heights are compared.
        var field = ground.ToField([]);
        // A stride of 31 keeps the check short and, being no divisor of 1024, does not fall on the
        // same place of each power of two.
        for (int z = 0; z < field.Side; z += 31)
            for (int x = 0; x < field.Side; x += 31)
                Assert.Equal(ground.Height(new(x * 2 - 1024, z * 2 - 512)), field.Heights[z * field.Side + x] / 65535f * 340 - 40, 0.02f);
    }

    /// <summary>
    /// Each case swaps one piece of Small for a wrong one. The first text has to occur in Small
    /// letter by letter, or nothing is replaced, no fault is thrown and the case fails.
    /// </summary>
    [Theory]
    [InlineData("\"height\": 40", "\"heigth\": 40", 3, "there is no \"heigth\" here")]
    [InlineData("\"size\": [60, 50]", "\"size\": [60, 0]", 3, "expected sizes above 0")]
    [InlineData("[[-200, -30, 0], [200, -30, 12]]", "[[-200, -30, 0]]", 2, "expected at least two points")]
    [InlineData("\"highest\": 90", "\"highest\": -20", 1, "expected more than \"lowest\"")]
    [InlineData("[30, 0, 9]", "[30]", 5, "expected 2 numbers")]
    [InlineData("[30, 0, 9]", "[-40, 20]", 5, "expected another place than the point before it")]
    public void A_wrong_rule_is_told_with_its_line(string right, string wrong, int line, string text) {
        var fault = Assert.Throws<ContentException>(() => Read(Small.Replace(right, wrong)));
        Assert.Equal(line, fault.Line);
        Assert.Contains(text, fault.Text);
    }

    /// <summary>Quay, terraces and headland of the town stand on ground of their own: the coast stays below, and meets it at the sides.</summary>
    [Fact]
    public void The_town_and_the_coast_leave_no_gap_and_no_double_ground() {
        var coast = Coast();
        // A place and the height of the town's own floor there. The coast has to stay more than
        // 0.2 below it, or it would show through.
        foreach (var (x, z, top) in new[] {
            (-20f, 5f, 1.25f), (15, 8, 1.25f), (-24, 18, 4.8f), (14, 22, 4.8f), (-26, 32, 8.8f), (10, 36, 8.8f), (30, 46, 4), (18, 24, -1)
        })
            Assert.True(coast.Height(new(x, z)) < top - 0.2f, $"the coast stands out of the town at {x}, {z}");
        // At the sides the coast must come up to the town, so here its height has a lower bound
        // too.
        foreach (var (x, z, low, high) in new[] { (-27f, 6.5f, 0.5f, 1.3f), (-20, 39.5f, 7, 10.5f), (1, 38.5f, 8, 9.5f), (8, 39, 7, 10.5f) })
            Assert.InRange(coast.Height(new(x, z)), low, high);
    }

    /// <summary>What comes on top near the player is missing from afar, where nothing may hang in the air either.</summary>
    [Fact]
    public void What_grows_on_the_coast_reaches_the_ground_by_itself() {
        static ContentNode Content(string name) =>
            ContentNode.Read(name, File.ReadAllBytes(Path.Combine(DocumentedExamplesTests.Project, "content", name)));
        foreach (var rule in Content("game/levels/coast.level.json").Get("growth")!.List) {
            string mesh = rule.Get("mesh")!.Text;
            // Only a lowest point above 0.1 counts as hanging; a mesh may reach below its origin,
            // into the ground.
            Assert.True(MeshImporter.Read(Content(mesh)).Bounds.Min.Y < 0.1f, $"{mesh} hangs in the air");
        }
    }
}

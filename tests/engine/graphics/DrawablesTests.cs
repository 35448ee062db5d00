/*
 * Checks the list of things to draw, in which whatever stands still falls asleep and is no longer
 * looked at in each picture. The first tests wait until AwakeCount is 0, change something and let
 * Middle draw a single picture, so a change that fails to wake its thing shows as a wrong colour.
 * The later ones call Drawables.Refresh themselves, then ask Culling and Occlusion for slots and
 * compare them with a slow, plain check of each thing.
 */
using System.Numerics;
using Engine.Assets;
using Engine.Graphics;
using Engine.Jobs;
using Engine.Maths;
using Engine.Scenes;

namespace Engine.Tests;

/// <summary>A plate of 2 x 2 metres stands far beside the picture until nobody looks at it any more. Then something brings it in.</summary>
public sealed class DrawablesTests() : EngineTest(new AppOptions { Mode = AppMode.OffScreen, Width = 32, Height = 32 }) {
    static readonly Vector3 away = new(500, 0, 5), inView = new(0, 0, 5);

    // Moves a transform from within a job, past the setters that the other ways use. The list
    // holds only the topmost object, for which the local place is the place in the world.
    struct Put : ITransformJob {
        public Vector3 Place;
        public readonly void Run(int index, TransformAccess transform) => transform.LocalPosition = Place;
    }

    public static TheoryData<string> Ways => ["own place", "place of a parent", "job", "other parent", "its vertices", "other mesh", "its bounds"];

    [Theory]
    [MemberData(nameof(Ways))]
    public void What_nobody_looked_at_is_seen_at_once_when_it_comes_into_view(string way) {
        var eye = new SceneObject("eye").Add<Camera>();
        (eye.Clear, eye.Background) = (CameraClear.Colour, Colour.Black);
        SceneObject top = new("top"), middle = new("middle", top.Transform);
        var plate = new SceneObject("plate", middle.Transform).Add<MeshRenderer>();
        plate.Material = new(Shader.Find("Unlit/Colour"));
        var quad = Asset.BuiltIn<Mesh>("Quad")!;
        // Builds the place into the vertices, so that a mesh can lie far away while its object
        // stays at the origin.
        Mesh At(Vector3 place) => new() { Positions = [.. quad.Positions.Select(p => p * 2 + place)], Indices = quad.Indices };
        bool isMesh = way is "its vertices" or "other mesh";
        plate.Mesh = At(isMesh ? away : default);
        // Each way starts with the plate out of view for its own reason: the vertices are away,
        // the object is away, or the object stands in view and only its bounds claim to be away.
        top.Transform.Position = isMesh ? default : way == "its bounds" ? inView : away;
        using var list = new TransformList();
        list.Add(top.Transform);
        if (way == "its bounds") plate.LocalBounds = new(away, Vector3.One);

        // The second round shows that coming into view and leaving it again doesn't spoil the
        // falling asleep.
        for (int round = 0; round < 2; round++) {       // it falls asleep again, and is found again
            Assert.True(App.RunUntil(static () => Drawables.AwakeCount == 0));
            Assert.Equal(Colour.Black, Middle());
            Bring(true);
            Assert.Equal(Colour.White, Middle());
            Bring(false);
            Assert.Equal(Colour.Black, Middle());
        }

        void Bring(bool comes) {
            var place = comes ? inView : away;
            switch (way) {
                case "own place": plate.Transform.Position = place; break;
                case "place of a parent": top.Transform.Position = place; break;
                // The job must be declared as writing, since it moves what is in the list.
                case "job": Job.Each(new Put { Place = place }, list, writes: true); break;
                case "other parent":
                    // The local pose is kept, so the plate jumps to wherever the new parent
                    // stands. Going back to the old one, which is still away, takes it out of view
                    // again.
                    var next = comes ? new SceneObject("other") { Transform = { Position = inView } }.Transform : top.Transform;
                    middle.Transform.SetParent(next, keepWorldPose: false);
                    break;
                case "its vertices": plate.Mesh!.Positions = At(place).Positions; break;
                case "other mesh": plate.Mesh = At(place); break;
                default: plate.LocalBounds = new(comes ? default : away, Vector3.One); break;
            }
        }
    }

    /// <summary>A thing that has stood still for long isn't looked at in each picture, so whatever changes it must say so.</summary>
    [Theory]
    [InlineData("other material in its list")]
    [InlineData("other list")]
    [InlineData("colour of its material")]
    [InlineData("value of its own")]
    [InlineData("other layer")]
    [InlineData("only its shadow")]
    [InlineData("material destroyed")]
    [InlineData("mesh destroyed")]
    [InlineData("emptied mesh")]
    public void What_stands_still_looks_otherwise_from_the_next_picture_on(string change) {
        // The mask 1 lets the camera see layer 0 only, so the plate vanishes when it goes to layer
        // 3.
        var eye = new SceneObject("eye").Add<Camera>();
        (eye.Clear, eye.Background, eye.Layers) = (CameraClear.Colour, Colour.Black, 1);
        var plate = new SceneObject("plate") { Transform = { Position = inView } }.Add<MeshRenderer>();
        Material Plain(Colour colour) {
            var material = new Material(Shader.Find("Unlit/Colour"));
            material.SetColour("_Color", colour);
            return material;
        }
        var quad = Asset.BuiltIn<Mesh>("Quad")!;
        (plate.Material, plate.Mesh) = (Plain(Colour.White), new() { Positions = [.. quad.Positions.Select(static p => p * 2)], Indices = quad.Indices });
        // Fetched before the plate falls asleep, so that one case can change an entry without a
        // call to the renderer itself.
        var materials = plate.Materials;
        Assert.True(App.RunUntil(static () => Drawables.AwakeCount == 0));
        Assert.Equal(Colour.White, Middle());
        switch (change) {
            case "other material in its list": materials[0] = Plain(Colour.Black); break;
            case "other list": plate.Materials = [Plain(Colour.Black)]; break;
            case "colour of its material": plate.Material!.SetColour("_Color", Colour.Black); break;
            case "value of its own": plate.Values.SetColour("_Color", Colour.Black); break;
            case "other layer": plate.SceneObject.Layer = 3; break;
            case "only its shadow": plate.Shadows = ShadowMode.Only; break;
            case "material destroyed": plate.Material.DestroyNow(); break;
            case "mesh destroyed": plate.Mesh.DestroyNow(); break;
            default: plate.Mesh!.Clear(); break;
        }
        // Black means either a black plate or none at all before the black background; in both
        // cases the old white one must be gone in the very next picture.
        Assert.Equal(Colour.Black, Middle());
    }

    /// <summary>Such as a hat whose wearer takes up his pose only once a view has found him.</summary>
    [Fact]
    public unsafe void What_moves_while_views_are_drawn_is_found_also_when_it_moves_again() {
        var plate = new SceneObject("plate").Add<MeshRenderer>();
        (plate.Mesh, plate.Transform.Position) = (Asset.BuiltIn<Mesh>("Quad"), away);
        new SceneObject("eye").Add<Camera>();
        Assert.True(App.RunUntil(static () => Drawables.AwakeCount == 0));
        // Slots that are not in use have a negative extent, so this finds the only plate.
        int slot = Enumerable.Range(0, Drawables.Count).Single(static s => Drawables.ExtentX[s] >= 0);
        Drawables.Refresh(false);
        plate.Transform.Position = inView;
        // Brings the centre up to date for the given slots alone, between two refreshes, as when a
        // view has just found them.
        Drawables.Follow(&slot, 1);
        Assert.Equal(inView.X, Drawables.CentreX[slot]);
        Drawables.Refresh(false);
        plate.Transform.Position = away;
        // The move after Follow must be noticed like any other; if Follow left the plate marked as
        // done, its centre would stay at 0 here.
        Drawables.Refresh(false);
        Assert.Equal(away.X, Drawables.CentreX[slot]);
    }

    /// <summary>Things come, go and move all over the place; a view finds the same as a look at each of them.</summary>
    [Fact]
    public unsafe void A_view_finds_everything_that_reaches_into_it() {
        var random = new RandomSource(3);
        var all = new List<Transform>();
        var (low, high) = (new Vector3(-20, -10, 5), new Vector3(15, 12, 60));
        // The planes face inwards: a point is inside where the normal times the point plus w isn't
        // negative. The first gives x + 20 >= 0, which is x >= -20. As they form an upright box,
        // going plane by plane finds exactly what overlaps it, with no false finds at the corners.
        Vector4[] planes = [
            new(1, 0, 0, -low.X), new(0, 1, 0, -low.Y), new(0, 0, 1, -low.Z),
            new(-1, 0, 0, high.X), new(0, -1, 0, high.Y), new(0, 0, -1, high.Z),
        ];
        Vector3 Anywhere() => new(random.Range(-200f, 200), random.Range(-50f, 50), random.Range(-200f, 200));
        for (int round = 0; round < 30; round++) {
            for (int i = 0; i < 60; i++) {
                var cube = new SceneObject().Add<MeshRenderer>();
                (cube.Mesh, cube.Transform.Position) = (Asset.BuiltIn<Mesh>("Cube"), round % 3 == 0 ? Anywhere() : new(round * 10, 0, i));
                all.Add(cube.Transform);
            }
            for (int i = 0; i < 20; i++) all[random.Range(0, all.Count)].Position = Anywhere();
            for (int i = 0; i < 30; i++) {
                int at = random.Range(0, all.Count);
                all[at].SceneObject.DestroyNow();
                // Keeps the list to what still lives, as the expected number is counted from it.
                all.RemoveAt(at);
            }
            Drawables.Refresh(false);
            var seen = new int[Drawables.Count];
            // Cull writes the slots it found into the array and returns their number. It does so
            // before Resize makes the shorter copy, while the array is still pinned.
            fixed (int* to = seen) Array.Resize(ref seen, Culling.Cull(planes, to));
            bool IsInside(Bounds b) {
                var (from, to) = (Vector3.Max(b.Min, low), Vector3.Min(b.Max, high));
                return from.X <= to.X && from.Y <= to.Y && from.Z <= to.Z;
            }
            int expected = all.Select(static t => t.SceneObject.Get<MeshRenderer>()!.Bounds).Count(IsInside);
            Assert.Equal(expected, seen.Length);
            // The right number could also come from one slot found twice and another missed.
            Assert.Equal(seen.Length, seen.Distinct().Count());
        }
    }

    /// <summary>A thing is left out if, and only if, the block is before each of its corners.</summary>
    [Fact]
    public unsafe void Only_what_lies_wholly_behind_a_block_is_left_out() {
        var random = new RandomSource(5);
        // Hides only layer 3. Every fourth cube is on layer 4 and must stay, even right behind the
        // block.
        var block = new SceneObject("block").Add<Occluder>();
        (block.Centre, block.Size, block.Hides) = (new(0, 1, 0), new(8, 6, 2), 1 << 3);
        for (int i = 0; i < 400; i++) {
            var cube = new SceneObject { Layer = i % 4 == 0 ? 4 : 3 }.Add<MeshRenderer>();
            (cube.Mesh, cube.Transform.Position) = (Asset.BuiltIn<Mesh>("Cube"), new(random.Range(-12f, 12), random.Range(-8f, 8), random.Range(-12f, 12)));
        }
        Drawables.Refresh(false);
        int hidden = 0;
        // The third eye is inside the block however it turns, and from there nothing may be
        // hidden.
        foreach (var eye in (Vector3[])[new(0, 0, -15), new(11, 9, -13), new(0, 1, 0.5f), new(-20, 2, 1)]) {
            block.Transform.EulerAngles = new(random.Range(-20f, 20), random.Range(-60f, 60), 0);
            int[] all = [.. Enumerable.Range(0, Drawables.Count).Where(static s => Drawables.ExtentX[s] >= 0)], seen = [.. all];
            // Hide moves the slots that remain to the front and returns how many there are. It
            // works on a copy, as all is needed whole for the comparison.
            fixed (int* slots = seen) Array.Resize(ref seen, new Occlusion(eye).Hide(slots, seen.Length));
            foreach (int slot in all) {
                var centre = new Vector3(Drawables.CentreX[slot], Drawables.CentreY[slot], Drawables.CentreZ[slot]);
                // The three bits of c choose the sides: 5 is binary 101 and gives (0.5, -0.5,
                // 0.5). The cubes are never turned, so centre and half size are enough.
                var corners = Enumerable.Range(0, 8).Select(c => centre + new Vector3((c & 1) - 0.5f, (c >> 1 & 1) - 0.5f, (c >> 2) - 0.5f));
                // A line of sight is looked at in steps, so it may just miss the block, or just touch it.
                bool IsBehind(float more) => Drawables.At(slot).Layer == 3 && !IsWithin(eye, 0)
                    && corners.All(c => Enumerable.Range(0, 201).Any(n => IsWithin(Vector3.Lerp(eye, c, n / 200f), more)));
                // What is seen must not be behind a block 0.1 smaller on each side, and what is
                // hidden must be behind one 0.2 larger; in between either answer will do. The
                // steps along a line are shorter than 0.2 here.
                if (seen.Contains(slot)) Assert.False(IsBehind(-0.1f), $"{centre} is hidden from {eye}");
                else { hidden++; Assert.True(IsBehind(0.2f), $"{centre} is seen from {eye}"); }
            }
        }
        // Of 1600 looks some must end hidden, or the test would say little about hiding.
        Assert.InRange(hidden, 20, 1000);

        // Asks in the space of the block, where its turn is undone and half its size, 4 x 3 x 1,
        // can be compared axis by axis.
        bool IsWithin(Vector3 point, float more) {
            var off = Vector3.Abs(block.Transform.ToLocal(point) - block.Centre);
            return off.X < 4 + more && off.Y < 3 + more && off.Z < 1 + more;
        }
    }

    // Draws exactly one picture, so a change has no second chance to show.
    static Colour Middle() {
        App.RunFrames(1);
        return Texture2D.CopyOf(RenderTexture.Screen).GetPixel(16, 16);
    }
}

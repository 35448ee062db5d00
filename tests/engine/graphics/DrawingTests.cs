/*
 * Checks what the renderer really paints, by drawing into a small picture without a window and
 * turning the middles of its sixteen fields into letters. A test either records draws straight
 * into a command list, after Begin has set target, clearing and camera, or builds scene objects,
 * calls LookAtFields for a camera and lets App.RunFrames draw them. Both ways show the same 4 by 4
 * units, so a square of one unit fills one field. Seen then reads the picture back as four words,
 * the lowest row first. Where sorting or joining of draws matters, CommandList.Trace is read as
 * well.
 */
using System.Numerics;
using System.Runtime.InteropServices;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Engine.Tests;

/// <summary>Draws flat squares of 16 pixels into a picture of 64, seen from the front, and reads their colours.</summary>
public sealed class DrawingTests : EngineTest {
    readonly Mesh quad;
    readonly Material white;
    /// <summary>
    /// C# runs this initialiser before the base constructor, so the texture object is made before
    /// EngineTest receives its options, while quad and white are made after it. It has depth
    /// because some tests rely on nearer things hiding farther ones.
    /// </summary>
    readonly RenderTexture target = new(64, 64, depth: true);

    public DrawingTests() : base(new AppOptions { Mode = AppMode.OffScreen, Width = 64, Height = 64 }) {
        quad = Asset.BuiltIn<Mesh>("Quad")!;
        white = new(Shader.Find("Unlit/Colour"));
        Begin();
    }

    /// <summary>
    /// Gives CommandList.Now an empty picture and the front view. The constructor calls it once; a
    /// test calls it again when it wants a fresh picture or has run a frame in between.
    /// </summary>
    void Begin() {
        CommandList.Now.SetTarget(target);
        CommandList.Now.ClearTarget(Colour.Black);
        var view = Matrix4.Identity;
        view[2, 2] = -1;                                // from the origin along Z
        // Four units over 64 pixels make 16 pixels for a unit. Depth reaches from 0 to 10, so the
        // usual Z of 5 lies in the middle, with room before and behind it.
        CommandList.Now.SetCamera(view, Matrix4.Orthographic(0, 4, 0, 4, 0, 10));
    }

    // The square in column x and row y.
    static Matrix4 At(float x, float y, float z = 5) => Matrix4.Pose(new(x + 0.5f, y + 0.5f, z), Quaternion.Identity, Vector3.One);

    /// <summary>What stands in the middle of each square, row by row from the lowest: w, r, g, b, m(agenta) or a dot for black.</summary>
    string Seen(RenderTexture? of = null) {
        var picture = Texture2D.CopyOf(of ?? target);
        var rows = Enumerable.Range(0, 4).Select(y => string.Concat(Enumerable.Range(0, 4).Select(x => {
            // Fields begin at pixels 0, 16, 32 and 48, so 7 more is the middle: column 2 is read
            // at 39. Edges are not looked at.
            var c = picture.GetPixel(x * 16 + 7, y * 16 + 7);
            // Each channel above one half sets a bit: red 1, green 2, blue 4. Magenta is 1 + 4 = 5
            // and white 7; yellow (3) and cyan (6) have no letter and become a question mark.
            int parts = (c.R > 0.5f ? 1 : 0) + (c.G > 0.5f ? 2 : 0) + (c.B > 0.5f ? 4 : 0);
            return parts switch { 0 => '.', 1 => 'r', 2 => 'g', 4 => 'b', 5 => 'm', 7 => 'w', _ => '?' };
        })));
        return string.Join(' ', rows);
    }

    /// <summary>
    /// Only the side that faces the viewer may be painted. A mirroring matrix reverses the order in
    /// which corners go round, so the renderer must allow for it, or mirrored things would vanish.
    /// </summary>
    [Fact]
    public void Front_faces_are_seen_also_when_something_mirrors() {
        var now = CommandList.Now;
        now.Draw(quad, At(0, 0), white);
        // Half a turn about Y shows the back to the viewer, so column 1 stays black.
        now.Draw(quad, At(1, 0) * Matrix4.Pose(default, Quaternion.Euler(0, 180, 0), Vector3.One), white);
        // A scale of -1 along X mirrors the square without turning it away, so column 2 must be
        // white.
        now.Draw(quad, At(2, 0) * Matrix4.Pose(default, Quaternion.Identity, new(-1, 1, 1)), white);
        var view = Matrix4.Identity;
        view[2, 2] = -1;
        // The view itself now mirrors, with X becoming 4 - X: the square at 0.5 in row 1 appears
        // at 3.5, in column 3.
        now.SetCamera(view * Matrix4.Pose(new(4, 0, 0), Quaternion.Identity, new(-1, 1, 1)), Matrix4.Orthographic(0, 4, 0, 4, 0, 10));       // right is left
        now.Draw(quad, At(0, 1), white);
        Assert.Equal("w.w. ...w .... ....", Seen());
    }

    /// <summary>
    /// The shaders are new and add their colour to what is there. A lost draw therefore leaves 0
    /// and a repeated one gives 0.8 instead of 0.4, which an opaque colour could not show.
    /// </summary>
    [Fact]
    public void What_a_driver_must_prepare_first_is_still_drawn_once() {
        // The two dollar signs make doubled braces the ones that are filled in, so the single
        // braces of the shader text stay as they are.
        var shaders = new[] { "0.4, 0, 0, 1", "0, 0.4, 0, 1", "0, 0, 0.4, 1" }.Select(static colour => Asset.Parse<Shader>($$"""
            #shader New
            #pass Forward
            #blend one one
            #vertex
            void main() { gl_Position = toClip(toWorld(vertexPosition)); }
            #fragment
            void main() { pixel = vec4({{colour}}); }
            """)).ToArray();
        var other = new RenderTexture(64, 64, TextureFormat.Rgba16Float, depth: true);
        // This list sets neither target nor camera before its first draws. The expected colours
        // need the ones that Begin gave to CommandList.Now.
        var now = CommandList.Take("test");
        now.Draw(quad, At(0, 0), new(shaders[0]));
        now.Draw(quad, At(1, 0), new(shaders[1]));
        now.SetTarget(other);
        now.ClearTarget(Colour.Black);
        now.Draw(quad, At(2, 0), new(shaders[2]));
        now.Draw(quad, At(2, 0), new(shaders[2]));
        // Back to the first picture without clearing, so the two draws made before the change must
        // still be there. The third shader is now used for both targets, one of which has a float
        // format.
        now.SetTarget(target);
        now.Draw(quad, At(3, 3), new(shaders[2]));
        now.Run();
        var (first, second) = (Texture2D.CopyOf(target), Texture2D.CopyOf(other));
        // Compares linear values whichever way the picture keeps them. The var pattern matches
        // whatever it gets and only names the pixel, so IsLinear alone decides whether it is
        // converted.
        Colour Of(Texture2D picture, int x, int y) => picture.GetPixel(x * 16 + 7, y * 16 + 7) is var c && picture.IsLinear ? c : c.Linear;
        Assert.Equal((0.4f, 0.4f, 0.4f), (Of(first, 0, 0).R, Of(first, 1, 0).G, Of(first, 3, 3).B), Near);
        // The blue square at column 2 went to the other target alone, so the first has none of it
        // there. In the other it was drawn twice: 0.4 + 0.4 = 0.8.
        Assert.Equal((0f, 0f, 0.8f), (Of(first, 2, 0).B, Of(second, 0, 0).R, Of(second, 2, 0).B), Near);
    }

    /// <summary>
    /// Takes the three channels as one point and allows a distance of 0.02, which leaves room for
    /// rounding but not for a missing or doubled 0.4.
    /// </summary>
    static bool Near((float, float, float) a, (float, float, float) b) =>
        Vector3.Distance(new(a.Item1, a.Item2, a.Item3), new(b.Item1, b.Item2, b.Item3)) < 0.02f;

    [Fact]
    public void Draws_are_clipped_and_masked_with_any_shader() {
        var now = CommandList.Now;
        // Four units wide and centred on (2, 2), it covers all sixteen fields, so whatever stays
        // black was cut away.
        var whole = Matrix4.Pose(new(2, 2, 5), Quaternion.Identity, new(4, 4, 1));
        // The clip has a corner, a width and a height. Scaled by 4, a width of 0.5 is two columns
        // and a height of 0.25 is one row.
        now.Draw(quad, whole, white, mask: new() { Clip = new(-0.5f, -0.5f, 0.5f, 0.25f) });                // in the space of the mesh
        Assert.Equal("ww.. .... .... ....", Seen());
        Begin();
        var nearer = At(1, 1, 4);
        // Marks the field in column 1, row 1 without painting it. It lies at Z 4, before the large
        // square at 5, so the white seen there next also shows that a hidden draw leaves no depth
        // behind.
        now.Draw(quad, nearer, white, mask: new() { Step = MaskStep.Raise, Hidden = true });
        Assert.Equal(".... .... .... ....", Seen());
        now.Draw(quad, whole, white, mask: new() { Step = MaskStep.Inside, Level = 1 });
        Assert.Equal(".... .w.. .... ....", Seen());
        // Takes the mark away again, so level 1 is reached nowhere and the last draw must paint
        // nothing.
        now.Draw(quad, nearer, white, mask: new() { Step = MaskStep.Lower, Level = 1, Hidden = true });
        // The depth of the large square, 5, is kept. The next one lies at Z 3, before it, so depth
        // cannot be what stops it; only the lowered mask can.
        now.ClearTarget(Colour.Black, depth: false);
        now.Draw(quad, Matrix4.Pose(new(2, 2, 3), Quaternion.Identity, new(4, 4, 1)), white, mask: new() { Step = MaskStep.Inside, Level = 1 });
        Assert.Equal(".... .... .... ....", Seen());
    }

    [Fact]
    public void Many_are_placed_by_matrices_the_shader_or_a_buffer() {
        var now = CommandList.Now;
        // Three places are given but a count of 2, so the one in column 3 must stay empty.
        now.DrawMany(quad, [At(0, 0), At(2, 0), At(3, 0)], 2, white);
        // This shader does without the matrices of the draw: it adds to the corner the place which
        // instanceNumber picks from the array.
        var counting = new Material(new Shader("counting.glsl", """
            #shader Counting
            uniform vec4 _Places[8];
            #pass Forward
            #vertex
            void main() { gl_Position = toClip(vertexPosition + _Places[instanceNumber].xyz); }
            #fragment
            void main() { pixel = vec4(0, 1, 0, 1); }
            """));
        counting.SetVectors("_Places", [new(0.5f, 1.5f, 5, 0), new(1.5f, 1.5f, 5, 0), new(3.5f, 1.5f, 5, 0)]);
        now.DrawMany(quad, 3, counting);
        // The values change after the draw of row 1 was recorded. That draw must keep the three
        // places it had, or row 1 would lose its squares.
        counting.SetVectors("_Places", [new(0.5f, 3.5f, 5, 0), new(2.5f, 3.5f, 5, 0)]);
        var arguments = new GpuBuffer(6, 4);
        // The usual five numbers of an indirect indexed draw: 6 indices, 2 instances, then first
        // index, base vertex and first instance. They begin at byte 4 and fill the 24 bytes to the
        // end; the draw must name the same offset.
        now.Write<uint>(arguments, [6, 2, 0, 0, 0], 4);
        now.DrawMany(quad, arguments, 4, counting);
        Assert.Equal("w.w. gg.g .... g.g.", Seen());
    }

    [Fact]
    public void Skinned_meshes_follow_their_bones() {
        var identity = Matrix4.Identity;
        // Each of the four corners follows bones 0 and 1 with half its weight, so the square lands
        // midway between the two. Weights of 0 make the other two indices meaningless.
        var mesh = new Mesh {
            Positions = quad.Positions, Indices = quad.Indices,
            Skin = new(["a", "b"], [identity, identity],
                [.. Enumerable.Repeat((byte[])[0, 1, 0, 0], 4).SelectMany(b => b)],
                [.. Enumerable.Repeat((float[])[0.5f, 0.5f, 0, 0], 4).SelectMany(w => w)]),
        };
        // Twelve floats, or 48 bytes, as the buffer's element size says: the three axes of an
        // unturned bone, then its place.
        float[] Bone(float x, float y) => [1, 0, 0, 0, 1, 0, 0, 0, 1, x, y, 5];
        var bones = new GpuBuffer(4, 48);
        var now = CommandList.Now;
        now.Write<float>(bones, [.. Bone(0.5f, 0.5f), .. Bone(0.5f, 0.5f), .. Bone(1.5f, 2.5f), .. Bone(3.5f, 2.5f)]);
        // The bones are given to all draws, while the keyword and the first bone come with the
        // values of a single draw.
        ShaderValues.Global.SetBuffer("engine_Bones", bones);
        var values = new ShaderValues();
        values.SetKeyword("SKINNED", true);
        now.Draw(mesh, At(3, 3), white, values: values);            // its own place counts no more
        // From bone 2 on, the pair stands at X 1.5 and 3.5 in row 2, and the middle is 2.5, so
        // column 2. The first draw must keep its first bone of 0, though the same values object
        // changes after it.
        values.SetInt("engine_FirstBone", 2);
        now.Draw(mesh, At(3, 3), white, values: values);
        Assert.Equal("w... .... ..w. ....", Seen());
    }

    [Fact]
    public void A_mesh_with_wrong_indices_is_seen_as_an_error() {
        // Three corners allow indices 0 to 2, so the 3 points beyond them. The mesh must be
        // reported by name and shown in magenta, not drawn with whatever lies behind its data.
        var broken = new Mesh { Name = "Broken", Positions = [default, Vector3.UnitX, Vector3.UnitY], Indices = [0, 1, 3] };
        var now = CommandList.Now;
        now.Draw(broken, At(1, 2), white);
        now.Draw(broken, At(1, 2), white);
        Assert.Contains("\"Broken\" has 3 vertices, and an index 3", TakeError());
        var picture = Texture2D.CopyOf(target);
        Assert.Contains(new Colour(1, 0, 1), picture.GetPixels());
        // Pixel 40 lies at 40.5 / 16 = 2.53 in both directions, just past the 2.5 to which the
        // corners reach along X. The magenta must not spread over the picture.
        Assert.Equal(Colour.Black, picture.GetPixel(40, 40));
    }

    /// <summary>
    /// One mesh is changed between draws that are only looked at in the end, so each draw must show
    /// the mesh as it was when it was recorded.
    /// </summary>
    [Fact]
    public void Vertices_have_what_was_given_and_white_without_a_colour() {
        var mesh = new Mesh { Positions = quad.Positions, Indices = quad.Indices };
        var now = CommandList.Now;
        now.Draw(mesh, At(0, 0), white);
        mesh.Set<Colour32>(VertexData.Colour, [new(255, 0, 0), new(255, 0, 0), new(255, 0, 0), new(255, 0, 0)]);
        now.Draw(mesh, At(1, 0), white);
        mesh.Colours = [new(0, 1, 0)];                  // too few: the others are white, and here they lie beyond the part that is looked at
        mesh.Positions = [new(-5, -5, 0), .. quad.Positions];
        // Everything moves up by one because a corner was put in front. Corner 0, the only green
        // one, is in no triangle.
        mesh.Indices = [1, 2, 3, 1, 3, 4];
        now.Draw(mesh, At(2, 0), white);
        // A range of no indices is allowed and draws nothing, so column 3 of the lowest row stays
        // black.
        mesh.DrawOnly(0, 0);
        now.Draw(mesh, At(3, 0), white);
        // Gives up the data that can be read, yet the mesh can still be drawn, even with another
        // range. Reading its positions throws from here on.
        mesh.DropData();
        mesh.DrawOnly(0, 6);
        now.Draw(mesh, At(3, 1), white);
        Assert.Throws<InvalidOperationException>(() => mesh.Positions);
        // An emptied mesh draws nothing and raises no error here, so row 3 stays black.
        mesh.Clear();
        now.Draw(mesh, At(0, 3), white);
        Assert.Equal("wrw. ...w .... ....", Seen());
    }

    /// <summary>
    /// The four expected orders together show what counts first: sorting layer, then sorting order,
    /// then queue, then distance with the farthest first. A group takes part as one thing, at its
    /// own distance, and sorts its members inside it.
    /// </summary>
    [Fact]
    public void Transparent_things_are_sorted_and_groups_stay_together() {
        LookAtFields();
        MeshRenderer Square(string name, float far, Transform? parent = null) {
            var r = new SceneObject(name, parent).Add<MeshRenderer>();
            // Set after the parent was given, and as a place in the world, so far is the distance
            // from the camera for members of the group too.
            r.Transform.Position = new(2, 2, far);
            (r.Mesh, r.Material) = (quad, new Material(Shader.Find("Standard")) { Name = name, Queue = 3000 });
            r.Material.SetFloat("_Gloss", far / 100);   // else they would become one draw
            return r;
        }
        var group = new SceneObject("group").Add<SortingGroup>();
        group.Transform.Position = new(0, 0, 6);
        var (near, far) = (Square("near", 2), Square("far", 9));
        var (inner, behind) = (Square("inner", 1, group.Transform), Square("behind", 12, group.Transform));
        var middle = Square("middle", 5);
        // Runs one frame with a fresh trace and takes the fourth word of each line that draws the
        // quad, up to the slash: the name of the material, which is that of its square.
        string Order() {
            CommandList.Trace = [];
            App.RunFrames(1);
            return string.Join(' ', CommandList.Trace.Where(l => l.StartsWith("Draw Quad")).Select(l => l.Split(' ')[3].Split('/')[0]));
        }
        // The group stands at 6, between far at 9 and middle at 5. Its members at 12 and 1 stay
        // together there, though alone they would be first and last.
        Assert.Equal("far behind inner middle near", Order());
        // The order of -1 moves inner only before behind, within the group. The lower queue of
        // near puts it before the rest, though it is nearest but one.
        inner.SortingOrder = -1;
        near.Material!.Queue = 2900;
        Assert.Equal("near far inner behind middle", Order());
        group.SortingOrder = 1;
        far.SortingLayer = 1;
        Assert.Equal("near middle inner behind far", Order());
        // Without the group its members count alone: inner comes first by its order of -1, even
        // before the lower queue of near, and behind goes by its distance of 12.
        group.Enabled = false;
        Assert.Equal("inner near behind middle far", Order());
    }

    [Fact]
    public void A_transparent_part_of_a_solid_thing_comes_in_its_own_queue() {
        LookAtFields();
        Material Of(string name, int queue) => new(Shader.Find("Standard")) { Name = name, Queue = queue };
        var parts = new Mesh { Name = "Parts", Positions = quad.Positions, Indices = quad.Indices };
        // A second part with the same indices, so that each of the lantern's two materials has a
        // part to draw. The sea gives one material only and is drawn once.
        parts.SetIndices(quad.Indices, 1);
        var (lantern, sea) = (new SceneObject("lantern").Add<MeshRenderer>(), new SceneObject("sea").Add<MeshRenderer>());
        (lantern.Mesh, lantern.Materials, sea.Mesh, sea.Materials) = (parts, [Of("paper", 2000), Of("glow", 3000)], parts, [Of("sea", 2501)]);
        (lantern.Transform.Position, sea.Transform.Position) = (new(2, 2, 9), new(2, 2, 5));
        CommandList.Trace = [];
        App.RunFrames(1);
        // By distance alone the glow at 9 would come before the sea at 5. Its queue of 3000
        // against 2501 puts it last, apart from the paper of the same object.
        Assert.Equal("paper sea glow", string.Join(' ', CommandList.Trace.Where(l => l.StartsWith("Draw Parts")).Select(l => l.Split(' ')[3].Split('/')[0])));
    }

    [Fact]
    public void Sprites_are_cut_by_the_masks_around_them() {
        LookAtFields();
        var sheet = new Texture2D(4, 2) { Filter = TextureFilter.Point };
        // The left half of the sheet is white and the right half transparent. The sprite takes the
        // left 2 by 2 pixels, which at one pixel per unit cover two fields each way from its lower
        // left corner.
        sheet.SetPixels([.. Enumerable.Range(0, 8).Select(i => i % 4 < 2 ? Colour.White : default)]);
        sheet.Upload();
        var picture = new Graphics.Sprite(sheet, new(0, 0, 2, 2), pivot: Vector2.Zero, pixelsPerUnit: 1);
        SpriteRenderer Show(float x, float y, Colour colour, int order) {
            var r = new SceneObject().Add<SpriteRenderer>();
            (r.Sprite, r.Colour, r.SortingOrder) = (picture, colour, order);
            r.Transform.Position = new(x, y, 5);
            return r;
        }
        Show(0, 0, new(1, 0, 0), 0);
        Show(1, 1, new(0, 1, 0), 1);
        Show(2, 2, new(0, 0, 1), 2);
        App.RunFrames(1);
        Assert.Equal("rr.. rgg. .gbb ..bb", Seen());

        // The range is open at the back: with 0 to 1 a mask cuts the green sprite of order 1, and
        // leaves red at 0 and blue at 2 whole. It stands at Z 9, behind the sprites, and works all
        // the same.
        SpriteMask Mask(float x, float y) {
            var mask = new SceneObject().Add<SpriteMask>();
            (mask.Sprite, mask.HasRange, mask.BackOrder, mask.FrontOrder) = (picture, true, 0, 1);
            mask.Transform.Position = new(x, y, 9);
            return mask;
        }
        var first = Mask(2, 0);
        App.RunFrames(1);
        // Green remains only in column 2 of row 1, the one field it shares with the mask. Where it
        // is cut, the red beneath comes out.
        Assert.Equal("rr.. rrg. ..bb ..bb", Seen());
        Mask(1, 1).Transform.LocalScale = new(0.5f);            // both together
        App.RunFrames(1);
        Assert.Equal("rr.. rgg. ..bb ..bb", Seen());
        // Without a range this mask cuts all three. Red and blue have no field in common with it
        // and vanish; green keeps what either mask covers.
        first.HasRange = false;
        App.RunFrames(1);
        Assert.Equal(".... .gg. .... ....", Seen());

        // Only so many work at a time; the next takes the place of one that is gone.
        first.SceneObject.DestroyNow();
        // With the small mask at (1, 1) these make 64, which is as many as work together. They
        // stand far outside the picture, so they use up places without showing anything.
        var many = Enumerable.Range(0, 63).Select(_ => Mask(50, 50)).ToList();
        Mask(2, 0);                                     // the 65th
        App.RunFrames(1);
        Assert.Equal("rr.. rg.. ..bb ..bb", Seen());
        many[0].SceneObject.DestroyNow();
        App.RunFrames(1);
        Assert.Equal("rr.. rgg. ..bb ..bb", Seen());
    }

    /// <summary>
    /// Covers are laid over what the camera draws, in parts of the picture from 0 to 1: half the
    /// width and a quarter of the height is two fields of the lowest row. The second frame must be
    /// black again.
    /// </summary>
    [Fact]
    public void A_camera_can_be_covered_for_one_frame() {
        var eye = new SceneObject("eye").Add<Camera>();
        (eye.Target, eye.Clear, eye.Background) = (target, CameraClear.Colour, Colour.Black);
        eye.Cover(null, new(1, 0, 0), new(0, 0, 0.5f, 0.25f));
        eye.Cover(Asset.BuiltIn<Texture2D>("White"), new(0, 1, 0), new(0.75f, 0.75f, 0.25f, 0.25f));
        App.RunFrames(1);
        Assert.Equal("rr.. .... .... ...g", Seen());
        App.RunFrames(1);
        Assert.Equal(".... .... .... ....", Seen());
    }

    [Theory]
    [InlineData(false), InlineData(true)]
    public void Beside_a_camera_for_a_part_of_the_window_is_what_others_draw_or_nothing(bool isHdr) {
        RenderPipeline.Current = new() { Hdr = isHdr };
        // These cameras have no target and so draw to the screen, a later order over an earlier
        // one.
        Camera Eye(Colour colour, Rect part, int order) {
            var eye = new SceneObject("eye").Add<Camera>();
            (eye.Clear, eye.Background, eye.Viewport, eye.Order) = (CameraClear.Colour, colour, part, order);
            return eye;
        }
        var world = Eye(new(0, 1, 0), new(0, 0, 1, 1), 0);
        var plates = Eye(new(0, 0, 1), new(0, 0, 1, 0.25f), 1);
        plates.FullSize = true;
        Eye(new(1, 0, 0), new(0.75f, 0.75f, 0.25f, 0.25f), 2);
        App.RunFrames(1);
        Assert.Equal("bbbb gggg gggg gggr", Seen(RenderTexture.Screen));
        // Green now ends at half the height. The fields above belong to no camera but the small
        // red one and must be black, not the green of the frame before.
        world.Viewport = new(0, 0, 1, 0.5f);
        App.RunFrames(1);
        Assert.Equal("bbbb gggg .... ...r", Seen(RenderTexture.Screen));
    }

    // A camera that sees the sixteen fields, and squares in the lowest row of them.
    void LookAtFields() {
        var eye = new SceneObject("eye").Add<Camera>();
        (eye.Orthographic, eye.HalfHeight, eye.Target, eye.Clear, eye.Background) = (true, 2, target, CameraClear.Colour, Colour.Black);
        // Centred on (2, 2) with a half height of 2, it sees the same fields as Begin's view. It
        // clears by itself, so no Begin is needed.
        eye.Transform.Position = new(2, 2, 0);
    }

    MeshRenderer[] RowOf(Material material) => [.. Enumerable.Range(0, 4).Select(i => {
        var r = new SceneObject().Add<MeshRenderer>();
        r.Transform.Position = new(i + 0.5f, 0.5f, 5);
        (r.Mesh, r.Material) = (quad, material);
        return r;
    })];

    // Many corners go to the driver in several parts, where there is no graphics card.
    [Theory]
    [InlineData(1)]
    [InlineData(2000)]
    public void Renderers_with_values_of_their_own_are_drawn_together(int times) {
        // Values marked as instance may differ between renderers that share a draw; the blue tint
        // and a lift of 0 hold where nobody sets them.
        var tinted = new Material(new Shader("tinted.glsl", """
            #shader Tinted
            instance colour _Tint = vec4(0, 0, 1, 1);
            instance float _Lift;
            #pass Forward
            #vertex
            void main() { gl_Position = toClip(toWorld(vertexPosition) + vec3(0, _Lift, 0)); }
            #fragment
            void main() { pixel = _Tint; }
            """)) { Name = "Tinted" };
        LookAtFields();
        var squares = RowOf(tinted);
        // Repeating the indices paints the same square again and again, so the picture stays the
        // same while 2000 times 6 makes 12000 corners for each renderer.
        var mesh = new Mesh { Positions = quad.Positions, Indices = [.. Enumerable.Repeat(quad.Indices, times).SelectMany(static i => i)] };
        foreach (var square in squares) square.Mesh = mesh;
        squares[1].Values.SetColour("_Tint", new Colour(1, 0, 0));
        squares[2].Values.SetFloat("_Lift", 1);
        CommandList.Trace = [];
        App.RunFrames(1);
        Assert.Equal("br.b ..b. .... ....", Seen());
        // Different tints and lifts must not split the four squares: one line in the trace means
        // one draw.
        Assert.Single(CommandList.Trace, l => l.Contains("Tinted/Forward"));
        tinted.SetColour("_Tint", new Colour(0, 1, 0));
        // Without its own tint this square follows the material, which has just become green. The
        // lift of the third must outlive that change.
        squares[1].Values.Clear();
        squares[3].Transform.Position += new Vector3(0, 3, 0);
        App.RunFrames(1);
        Assert.Equal("gg.. ..g. .... ...g", Seen());
    }

    [Fact]
    public void Vertex_colours_look_as_they_were_given_in_floats_and_in_bytes() {
        Colour[] given = [new(0.1f, 0.5f, 0.9f), new(0.02f, 0.25f, 0.75f)];
        // Columns 0 and 1 get their colours as floats, 2 and 3 the same two colours as bytes; both
        // ways must end within one step of 255.
        for (int i = 0; i < 4; i++) {
            var mesh = new Mesh { Positions = quad.Positions, Indices = quad.Indices };
            var all = Enumerable.Repeat(given[i % 2], mesh.VertexCount).ToArray();
            if (i < 2) mesh.Colours = all; else mesh.Set<Colour32>(VertexData.Colour, [.. all.Select(c => (Colour32)c)]);
            CommandList.Now.Draw(mesh, At(i, 0), white);
        }
        var picture = Texture2D.CopyOf(target);
        for (int i = 0; i < 4; i++) {
            var (seen, wanted) = ((Colour32)picture.GetPixel(i * 16 + 7, 7), (Colour32)given[i % 2]);
            Assert.InRange(Math.Max(Math.Abs(seen.R - wanted.R), Math.Max(Math.Abs(seen.G - wanted.G), Math.Abs(seen.B - wanted.B))), 0, 1);
        }
    }

    // So many corners go to the driver in several parts where there is no graphics card.
    [Fact]
    public void Of_many_corners_the_nearest_stay_in_the_picture() {
        Colour[] colours = [new(1, 0, 0), new(0, 1, 0), new(0, 0, 1), Colour.White];
        var materials = colours.Select(c => { var m = new Material(white.Shader); m.SetColour("_Color", c); return m; }).ToArray();
        var moved = new Mesh { Positions = quad.Positions, Indices = quad.Indices };
        string[] wanted = ["rgbw .... .... ....", "gbwr .... .... ....", "bwrg .... .... ...."];
        for (int round = 0; round < wanted.Length; round++) {
            Begin();
            moved.Positions = [.. quad.Positions.Select(p => p + new Vector3(0, 0, round * 0.1f))];
            using var list = CommandList.Take("many");
            // The nearest squares, at Z 1, are recorded first and the others at 3, 5 and 7 after
            // them, so only the depth test keeps the later ones from painting over.
            for (int far = 0; far < 4; far++)
                for (int i = 0; i < 4; i++) {
                    var places = new Matrix4[1500];
                    Array.Fill(places, At(i, 0, far * 2 + 1));
                    // The nearest colour in column i is number i + round, so each round moves the
                    // row on by one. The nearest also use the mesh that changes each round; its
                    // shift of at most 0.2 keeps it well before 3.
                    list.DrawMany(far == 0 ? moved : quad, places, places.Length, materials[(i + far + round) % 4]);
                }
            list.Run();
            Assert.Equal(wanted[round], Seen());
            App.RunFrames(1);
        }
    }

    sealed class Again(Material material) : RenderFeature {
        /// <summary>
        /// Things are drawn a second time at the depth they already have, so the test must let them
        /// pass regardless of it.
        /// </summary>
        readonly ObjectFilter filter = new() { Material = material, State = "depth always off" };
        protected internal override void Draw(RenderView view, CommandList commands) => commands.Draw(view.Visible, filter);
    }

    sealed class Parts(Mesh mesh, Material material) : RenderFeature {
        protected internal override void Draw(RenderView view, CommandList commands) {
            commands.Draw(mesh, At(0, 0), material);
            // Running in the middle of a pass must leave target and camera in force, or the three
            // squares recorded afterwards would be missing from the diagonal.
            commands.Run();
            for (int i = 1; i < 4; i++) commands.Draw(mesh, At(i, i), material);
        }
    }

    [Fact]
    public void A_pass_may_run_its_list_and_go_on_with_it() {
        LookAtFields();
        RenderPipeline.Current = new() { Paths = [new() { Features = [new Parts(quad, white)] }] };
        App.RunFrames(1);
        Assert.Equal("w... .w.. ..w. ...w", Seen());
    }

    [Theory]
    [InlineData("uniform")]
    [InlineData("instance")]
    public void Values_of_renderers_also_reach_a_material_drawn_in_place_of_theirs(string kind) {
        // Blue with the mark as red: 0 gives blue, 1 gives magenta, and the keyword gives green.
        // The mark is read in the vertex stage and handed on, and kind decides how it is declared.
        var other = new Material(new Shader("marked.glsl", $$"""
            #shader Marked
            {{kind}} float _Mark;
            #keyword GREEN
            varying float mark;
            #pass Forward
            #vertex
            void main() { mark = _Mark; gl_Position = toClip(toWorld(vertexPosition)); }
            #fragment
            void main() {
                pixel = vec4(mark, 0, 1, 1);
            #ifdef GREEN
                pixel = vec4(0, 1, 0, 1);
            #endif
            }
            """));
        LookAtFields();
        var squares = RowOf(white);
        squares[1].Values.SetFloat("_Mark", 1);             // their own shader knows neither
        squares[2].Values.SetKeyword("GREEN", true);
        RenderPipeline.Current = new() { Paths = [new() { Features = [new Again(other)] }] };
        App.RunFrames(2);
        Assert.Equal("bmgb .... .... ....", Seen());
    }

    [Fact]
    public void Vertices_for_a_frame_are_seen_in_no_other() {
        var painted = new Material(Shader.Find("Sprite"));
        var mesh = new Mesh { Indices = [0, 1, 2, 2, 3, 0, 4, 5, 6, 6, 7, 4] };
        Vector3[] corners = [new(0, 0, 5), new(0, 1, 5), new(1, 1, 5), new(1, 0, 5), new(2, 1, 5), new(2, 2, 5), new(3, 2, 5), new(3, 1, 5)];
        Colour[] colours = [.. Enumerable.Repeat(new Colour(1, 0, 0), 4), .. Enumerable.Repeat(new Colour(0, 1, 0), 4)];
        // Gives the mesh its first count corners for this frame only and draws them. They are
        // already places in the world, so the matrix is the identity.
        void Show(int count) {
            mesh.SetForFrame<Vector2>(corners.AsSpan(0, count), colours.AsSpan(0, count), new Vector2[count]);
            CommandList.Now.Draw(mesh, Matrix4.Identity, painted);
        }
        Show(8);
        Assert.Equal("r... ..g. .... ....", Seen());
        App.RunFrames(1);
        Begin();
        // The same mesh is drawn in the next frame without new corners. The old ones have lapsed,
        // so nothing may appear.
        CommandList.Now.Draw(mesh, Matrix4.Identity, painted);
        Assert.Equal(".... .... .... ....", Seen());
        // With four corners, the last six indices would point beyond them, so the range is
        // narrowed to the first square before showing.
        mesh.DrawOnly(0, 6);
        Show(4);
        Assert.Equal("r... .... .... ....", Seen());
        Assert.Throws<InvalidOperationException>(() => mesh.Positions);
        // Eight corners with no texture coordinates: the lengths must agree.
        Assert.Throws<ArgumentException>(() => mesh.SetForFrame<Vector2>(corners, colours, default));

        mesh.Clear();                                   // now it stays
        (mesh.Positions, mesh.Colours, mesh.Indices) = (corners, colours, [4, 5, 6, 6, 7, 4]);
        // The same step that made the corners vanish above. Those set through the properties must
        // outlast it.
        App.RunFrames(1);
        Begin();
        CommandList.Now.Draw(mesh, Matrix4.Identity, painted);
        Assert.Equal(".... ..g. .... ....", Seen());
    }
}

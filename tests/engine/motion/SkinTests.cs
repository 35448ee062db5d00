/*
 * Checks that skinned meshes follow their bones, by drawing small figures off screen and testing
 * single pixels. The usual path is to place the camera, build a figure from the band mesh, run a
 * frame, and ask which points are lit. A frame has to run after each change, since the pixels are
 * those of the last frame drawn. The camera looks at x = 100, so figures stand around there while
 * the points asked for are relative to the camera. Other tests look at shared bone matrices,
 * baking, draw counts, memory and the packing of weights.
 */
using System.Numerics;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Motion;
using Engine.Scenes;

namespace Engine.Tests;

public sealed class SkinTests() : EngineTest(new AppOptions { Mode = AppMode.OffScreen, Width = 80, Height = 60 }) {
    Material white => field ??= new(Shader.Find("Unlit/Colour"));

    // A flat band from (0, 0) to (0, 2). Its lower half follows "Low"; its upper edge "High", which stands at (0, 1); what is between follows both.
    static Mesh Band() {
        var mesh = new Mesh {
            Name = "Band", Positions = [new(-0.3f, 0, 0), new(0.3f, 0, 0), new(-0.3f, 1, 0), new(0.3f, 1, 0), new(-0.3f, 2, 0), new(0.3f, 2, 0)],
            Indices = [0, 2, 3, 0, 3, 1, 2, 4, 5, 2, 5, 3],
        };
        mesh.ComputeNormals();
        // Each matrix takes a vertex from the mesh to its bone: "High" stands at (0, 1), hence the
        // shift by -1. Every vertex has four index and weight pairs, and the two middle vertices
        // are shared half and half.
        mesh.Skin = new(["Low", "High"], [Matrix4.Identity, Matrix4.Pose(new(0, -1, 0), Quaternion.Identity, Vector3.One)],
            [0, 1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0], [1, 0, 0, 0, 1, 0, 0, 0, 0.5f, 0.5f, 0, 0, 0.5f, 0.5f, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0]);
        return mesh;
    }

    // The bones and the body are siblings below the object with the Animator. "Low" is added
    // first, and a later test relies on it being child 0.
    SkinnedRenderer Figure(Mesh mesh, Vector3 at) {
        var figure = new SceneObject("figure");
        figure.Transform.Position = at;
        _ = figure.Add<Animator>();
        var low = new SceneObject("Low", figure.Transform);
        new SceneObject("High", low.Transform).Transform.LocalPosition = new(0, 1, 0);
        var renderer = new SceneObject("body", figure.Transform).Add<SkinnedRenderer>();
        (renderer.Mesh, renderer.Material) = (mesh, white);
        return renderer;
    }

    static Camera Eye() {
        var eye = new SceneObject("eye").Add<Camera>();
        (eye.Orthographic, eye.HalfHeight, eye.Clear, eye.Background) = (true, 3, CameraClear.Colour, Colour.Black);
        eye.Transform.Position = new(100, 0, -10);
        return eye;
    }

    // Takes units from the middle of the view. A half height of 3 over 60 pixels makes 10 pixels a
    // unit, and (40, 30) is the middle of the picture, so (0.8, 1) is pixel (48, 40).
    static bool IsLit(float x, float y) => Texture2D.CopyOf(RenderTexture.Screen).GetPixel((int)(40 + x * 10), (int)(30 + y * 10)).R > 0.5f;

    [Fact]
    public void Parts_of_one_figure_share_the_matrices_of_their_bones() {
        Eye();
        var body = Figure(Band(), new(100, 0, 0));
        var other = Figure(Band(), new(102, 0, 0));
        var coat = new SceneObject("coat", body.Transform.Parent).Add<SkinnedRenderer>();
        (coat.Mesh, coat.Material) = (Band(), white);
        App.RunFrames(1);
        Assert.Equal((true, false), (coat.FirstBone == body.FirstBone, coat.FirstBone == other.FirstBone));
        // One figure goes and then the body is switched off, so the coat is left alone with the
        // shared matrices. It must still be drawn bent, and must follow the bone back afterwards.
        other.SceneObject.DestroyNow();
        var high = body.Transform.Parent!.Find("Low/High")!;
        high.LocalEulerAngles = new(0, 0, -90);
        App.RunFrames(1);
        body.Enabled = false;
        App.RunFrames(1);
        Assert.Equal((true, false, true), (IsLit(0, 0.5f), IsLit(0, 1.6f), IsLit(0.8f, 1)));
        high.LocalEulerAngles = new(0, 0, 0);
        App.RunFrames(1);
        Assert.Equal((true, false), (IsLit(0, 1.6f), IsLit(0.8f, 1)));
    }

    [Fact]
    public void A_mesh_bends_with_its_bones_and_a_baked_one_looks_the_same() {
        Eye();
        var body = Figure(Band(), new(100, 0, 0));
        App.RunFrames(1);
        Assert.Equal((true, true, false), (IsLit(0, 0.5f), IsLit(0, 1.5f), IsLit(1, 1)));
        var high = body.Transform.Parent!.Find("Low/High")!;
        high.LocalEulerAngles = new(0, 0, -90);         // its end now points to the right
        App.RunFrames(1);
        Assert.Equal((true, false, true), (IsLit(0, 0.5f), IsLit(0, 1.6f), IsLit(0.8f, 1)));
        Assert.InRange(body.Bounds.Max.X, 101, 102.5f);

        body.Transform.LocalEulerAngles = new(0, 0, 30);            // no matter: the bones count
        body.Transform.LocalScale = new(2, 1, 1);
        // No frame has run since the body was turned and stretched, so this is still the picture
        // from before.
        var expected = Texture2D.CopyOf(RenderTexture.Screen).GetPixels();
        var baked = new Mesh();
        body.Bake(baked);
        body.Enabled = false;
        var hidden = new Mesh();
        body.Bake(hidden);
        Assert.Equal(baked.Positions, hidden.Positions);
        var still = new SceneObject("still").Add<MeshRenderer>();
        (still.Mesh, still.Material) = (baked, white);
        // Baked positions are relative to the body's own object. Only with the same pose and scale
        // does the plain mesh land where the bones had put the skinned one.
        still.Transform.SetPose(body.Transform.Position, body.Transform.Rotation);
        still.Transform.LocalScale = body.Transform.WorldScale;
        App.RunFrames(1);
        Assert.Equal(expected, Texture2D.CopyOf(RenderTexture.Screen).GetPixels());
        Assert.Equal(-1, baked.Normals[0].Z, 0.001f);
    }

    [Fact]
    public void Figures_with_the_same_mesh_are_one_draw_and_cost_no_memory() {
        Eye();
        var mesh = Band();
        var all = Enumerable.Range(0, 12).Select(i => Figure(mesh, new(97 + i * 0.5f, -1, 0))).ToList();
        // One figure in another pose must not split the draw: the twelve share mesh and material,
        // and differ in their bones only.
        all[3].Transform.Parent!.Find("Low")!.LocalPosition = new(0, 1, 0);
        CommandList.Trace = [];
        App.RunFrames(1);
        Assert.Contains(CommandList.Trace, static l => l.Contains("Band 0 x 12", StringComparison.Ordinal));
        // Recording would add to the list in each frame and spoil the memory count.
        CommandList.Trace = null;
        void Frames() {
            for (int i = 0; i < 20; i++) {
                foreach (var body in all) body.Transform.Parent!.Child(0).LocalPosition += new Vector3(0, 0.001f, 0);
                App.RunFrames(1);
            }
        }
        // One round beforehand, so that what is set up on first use is not counted.
        Frames();
        Assert.Equal(0, LeastAllocated(Frames));
    }

    [Fact]
    public void Bones_are_found_again_and_missing_ones_follow_the_root() {
        Eye();
        var body = Figure(Band(), new(100, 0, 0));
        body.BonesPerVertex = 1;
        var figure = body.Transform.Parent!;
        figure.Find("Low/High")!.SceneObject.DestroyNow();
        App.RunFrames(1);
        Assert.True(IsLit(0, 1.5f));                    // where it was made
        // The new "High" hangs below the figure and not below "Low", and is not noticed until
        // Rebind looks for the bones again. Then the top of the band moves 1 to the right, over
        // (0.7, 1.7).
        var later = new SceneObject("High", figure).Transform;
        later.LocalPosition = new(1, 1, 0);
        App.RunFrames(1);
        Assert.False(IsLit(0.7f, 1.7f));
        figure.SceneObject.Get<Animator>()!.Rebind();
        App.RunFrames(1);
        Assert.True(IsLit(0.7f, 1.7f));
        var other = Figure(Band(), new(98, 0, 0)).Transform.Parent!;
        other.Find("Low")!.LocalPosition = new(0, -3, 0);
        body.Transform.SetParent(null);
        body.Transform.SetParent(other);                // now it follows the bones there
        App.RunFrames(1);
        Assert.Equal((false, true), (IsLit(0.7f, 1.7f), IsLit(-2, -2.5f)));
        // Two children are called "body" now. The one made with this figure is found first and
        // goes; the one that moved here stays and is used below.
        other.Find("body")!.SceneObject.DestroyNow();
        body.Mesh = Asset.BuiltIn<Mesh>("Cube");        // without a skin it stands where its object is
        body.Transform.Position = new(98, -2, 0);
        App.RunFrames(1);
        Assert.Equal((true, false), (IsLit(-2, -2), IsLit(0.7f, 1.7f)));
        body.Mesh = null;
        App.RunFrames(1);
        Assert.False(IsLit(-2, -2));
    }

    [Fact]
    public void A_mesh_that_grows_is_still_seen_where_only_the_new_part_is() {
        var eye = Eye();
        var mesh = Band();
        Figure(mesh, new(100, 0, 0));
        eye.Transform.Position = new(100, 20, -10);
        App.RunFrames(1);
        Assert.False(IsLit(0, 0));
        // The view reaches from y = 17 to 23 and the band only to 2, so it is out of sight at
        // first. Twelve times as high it reaches 24; if its old bounds were kept, it would still
        // be left out.
        mesh.Positions = [.. mesh.Positions.Select(static p => p with { Y = p.Y * 12 })];
        App.RunFrames(1);
        Assert.True(IsLit(0, 0));
    }

    [Fact]
    public void Weights_make_a_whole() {
        // The first vertex is sorted by weight, heaviest first, and equal ones keep their order.
        // As bytes, 0.6 and twice 0.2 become 153, 51 and 51, which add up to 255. The second has
        // no weight at all and is given wholly to its first bone.
        var skin = new Skin(["a", "b", "c"], new Matrix4[3], [0, 1, 2, 0, 0, 0, 0, 0], [0.2f, 0.2f, 0.6f, 0, 0, 0, 0, 0]);
        Assert.Equal([2, 0, 1, 0], skin.Indices[..4]);
        Assert.Equal([(byte)153, (byte)51, (byte)51, (byte)0, (byte)255, (byte)0, (byte)0, (byte)0], skin.Weights);
    }
}

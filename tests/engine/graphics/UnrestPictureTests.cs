/*
 * Draws four unit squares in a row into a 64 by 64 texture, disturbs the engine before or during a
 * frame, and checks the picture as a word of four letters. Build makes the camera and the squares,
 * Picture runs one frame, and Seen turns the texture into the word. Many disturbances enter
 * through Act, a feature added to path that runs a test's own code while a frame is put together.
 * The test runner makes a new instance for each test, so the fields are not shared between tests.
 */
using System.Numerics;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Engine.Tests;

/// <summary>Things come, go and change while a picture is made. Four squares stand side by side: two opaque ones, two transparent ones.</summary>
public sealed class UnrestPictureTests : EngineTest {
    /// <summary>
    /// Static because the base constructor takes it, where no instance field can be read yet.
    /// </summary>
    static readonly AppOptions options = new() { Mode = AppMode.OffScreen, Width = 64, Height = 64 };

    readonly RenderTexture target = new(64, 64);        // without depth, as a program makes one that thinks of nothing
    readonly RenderPath path = new();
    Camera eye;
    MeshRenderer[] squares;

    public UnrestPictureTests() : base(options) {
        (eye, squares) = Build();
        RenderPipeline.Current = new() { Paths = [path] };
    }

    (Camera, MeshRenderer[]) Build() {
        var camera = new SceneObject("eye").Add<Camera>();
        (camera.Orthographic, camera.HalfHeight, camera.Target, camera.Clear, camera.Background) = (true, 2, target, CameraClear.Colour, Colour.Black);
        // A half height of 2 around (2, 2) on a square target shows x and y from 0 to 4, so one
        // unit is 16 pixels and each square fills a block of 16 by 16.
        camera.Transform.Position = new(2, 2, 0);
        return (camera, [.. Enumerable.Range(0, 4).Select(i => Square(i, 5, Colour.White, i < 2 ? 2000 : 3000))]);
    }

    static MeshRenderer Square(float x, float far, Colour colour, int queue = 2000) {
        var r = new SceneObject("square").Add<MeshRenderer>();
        r.Transform.Position = new(x + 0.5f, 0.5f, far);
        (r.Mesh, r.Material) = (Asset.BuiltIn<Mesh>("Quad"), new Material(Shader.Find("Unlit/Colour")) { Queue = queue });
        r.Material.SetColour("_Color", colour);
        return r;
    }

    /// <summary>
    /// Samples one point near the middle of each block: square 2 is read at x = 2 * 16 + 7 = 39.
    /// White also satisfies the patterns for red and blue, so it has to be tried first. Anything
    /// dark, such as the background, becomes a dot.
    /// </summary>
    static string Seen(RenderTexture picture) {
        var copy = Texture2D.CopyOf(picture);
        char Letter(int x) => copy.GetPixel(x * 16 + 7, 7) switch { { R: > 0.5f, B: > 0.5f } => 'w', { R: > 0.5f } => 'r', { B: > 0.5f } => 'b', _ => '.' };
        return string.Concat(Enumerable.Range(0, 4).Select(Letter));
    }

    string Picture() {
        App.RunFrames(1);
        return Seen(target);
    }

    /// <summary>
    /// Runs the action either when the feature is created or whenever passes are added. In the
    /// first case it gets null for the view, so it must not use its argument.
    /// </summary>
    sealed class Act(Action<RenderView> act, bool whenCreated = false) : RenderFeature {
        protected internal override void OnCreated() { if (whenCreated) act(null!); }
        protected internal override void AddPasses(RenderView view) { if (!whenCreated) act(view); }
    }

    sealed class Vanishing : Renderer {
        protected internal override void Collect(DrawQueue queue) => SceneObject.DestroyNow();
        private protected override Bounds OwnBounds => new(default, Vector3.One);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void While_nobody_looks_nothing_is_drawn(bool isMinimised) {
        void Look(bool on) { if (isMinimised) App.ReportPause(!on); else Gpu.DrawsFrames = on; }
        string before = Picture();
        squares[0].Enabled = false;
        Look(false);
        // The frame runs but draws nothing, so the texture still shows the square that was
        // switched off. The third picture is made inside the assertion, after Look(true).
        string unseen = Picture();
        Look(true);
        Assert.Equal(("wwww", "wwww", ".www"), (before, unseen, Picture()));
    }

    [Theory]
    [InlineData("a feature is done after one picture", "wwww")]
    [InlineData("a feature brings another", "wwww")]
    [InlineData("a feature leaves as it comes", "wwww")]
    [InlineData("the list has an empty entry", "wwww")]
    [InlineData("a transparent thing ends", "ww.w")]
    [InlineData("an opaque thing ends", "w.ww")]
    [InlineData("a material is drawn no longer", ".www")]
    [InlineData("a renderer ends itself", "wwww")]
    [InlineData("a batch renderer ends itself", "wwww")]
    [InlineData("a camera goes before its turn", "wwww")]
    [InlineData("a camera ends in its turn", "wwww")]
    public unsafe void What_changes_meanwhile_costs_nobody_else_a_picture(string change, string expected) {
        // Declared apart because the lambdas name it. It is assigned before Add is called, so it
        // is set even if adding the feature already runs the lambda.
        RenderFeature? act = null;
        switch (change) {
            case "a feature is done after one picture": path.Features.Add(act = new Act(_ => path.Features.Remove(act!))); break;
            case "a feature brings another":
                path.Features.Add(new Act(_ => { if (path.Features.Count < 5) path.Features.Add(new Act(static _ => { })); }));
                break;
            case "a feature leaves as it comes": path.Features.Add(act = new Act(_ => path.Features.Remove(act!), whenCreated: true)); break;
            case "the list has an empty entry": path.Features.Add(null!); break;
            case "a transparent thing ends": path.Features.Add(new Act(_ => squares[2].SceneObject.DestroyNow())); break;
            case "an opaque thing ends": path.Features.Add(new Act(_ => squares[1].Enabled = false)); break;
            case "a material is drawn no longer":
                for (int i = 0; i < 5; i++) Assert.Equal("wwww", Picture());            // until it is drawn together with its neighbour's
                // Added only after the pictures above, which need all four squares. It has to take
                // out this square alone and leave the neighbour it was drawn together with.
                path.Features.Add(new Act(_ => squares[0].Material!.SetPass("Forward", false)));
                break;
            case "a renderer ends itself": new SceneObject().Add<Vanishing>().Transform.Position = new(2, 2, 3); break;
            case "a batch renderer ends itself":
                // Each round has its own variable, so each callback disposes its own batch
                // renderer, and another one is still listed when the first takes itself away.
                for (int i = 0; i < 2; i++) {
                    BatchRenderer? batches = null;
                    batches = new((_, _) => { batches!.Dispose(); return default; });
                    batches.Add([], new GpuBuffer(4, 4));
                }
                break;
            default:
                var other = new SceneObject("other").Add<Camera>();
                (other.Target, other.Order) = (new(8, 8), -1);
                Camera.Drawing += c => {
                    if (change == "a camera ends in its turn" ? c == other : c != eye) { if (other.Alive()) other.SceneObject.DestroyNow(); }
                };
                break;
        }
        Assert.Equal(expected, Picture());
        // The second picture shows whether the first left something behind for what has gone.
        Assert.Equal(expected, Picture());
    }

    [Fact]
    public unsafe void Nobody_writes_where_somebody_wanted_to_know_who_is_seen_once_he_has_gone() {
        int seenAt = 0;
        // The lambda captures this pointer and not seenAt: a captured local would move into an
        // object on the heap, where its address could not be taken without pinning.
        int* place = &seenAt;
        var aside = Square(9, 5, Colour.White);
        aside.SeenAt = place;
        path.Features.Add(new Act(view => {
            aside.SeenAt = null;
            *place = -5;                                // whoever has this memory now
            // Shifts the world by -7.5 before the view is applied, so the square's centre goes
            // from 9.5, outside the view, to 2, its middle. This culling does see the square, and
            // a remembered pointer would overwrite the -5.
            view.Cull(Matrix4.Pose(new(-7.5f, 0, 0), Quaternion.Identity, Vector3.One) * view.WorldToView, view.Projection, -1);
        }));
        Picture();
        Assert.Equal(-5, seenAt);
    }

    [Fact]
    public void Nearer_things_hide_others_also_without_a_depth_of_the_target() {
        // Red at 3 lies in front of the white square at 5 and blue at 9 behind it, though blue is
        // made last. The second blue square has the higher queue, 2400, and must still stay hidden
        // behind white.
        Square(0, 3, new(1, 0, 0));
        Square(0, 9, new(0, 0, 1));
        Square(1, 9, new(0, 0, 1), 2400);
        eye.Clear = CameraClear.Nothing;
        Assert.Equal("rwww", Picture());
        Assert.False(target.HasDepth);
    }

    [Fact]
    public void Copies_of_depth_and_colour_follow_the_size_of_the_window() {
        var seen = new List<(int, int)>();
        path.Features.Add(new Watch { Seen = seen });
        (RenderPipeline.Current.NeedsDepth, RenderPipeline.Current.NeedsColour, eye.Target) = (true, true, null);
        foreach (var (width, height) in new[] { (64, 64), (90, 30), (20, 70) }) {
            Screen.SetSize(width, height);
            App.RunFrames(2);
            Assert.All(seen, s => Assert.Equal((width, height), s));
            // Two frames with two textures each make four. The count also catches missing copies,
            // since the check above passes on an empty list.
            Assert.Equal(4, seen.Count);
            seen.Clear();
        }
        Assert.Throws<ArgumentOutOfRangeException>(() => Screen.SetSize(100_000, 100));
    }

    sealed class Watch : RenderFeature {
        public List<(int, int)> Seen = [];
        public Watch() => Position = PassPosition.BeforeTransparent;
        protected internal override void Draw(RenderView view, CommandList commands) {
            foreach (string name in (string[])["_CameraDepthTexture", "_CameraColourTexture"])
                if (ShaderValues.Global.GetTexture(name) is { } t) Seen.Add((t.Width, t.Height));
        }
    }

    [Fact]
    public void Copies_of_an_object_keep_their_look_when_the_first_ends() {
        squares[0].OwnMaterial()!.SetColour("_Color", new(1, 0, 0));
        var copy = squares[0].SceneObject.Copy().Get<MeshRenderer>()!;
        // Moves the copy out of the sampled row, so that it does not cover the first object while
        // that one is read.
        copy.Transform.Position += Vector3.UnitY;
        squares[0].Material!.SetColour("_Color", new(0, 0, 1));
        Assert.Equal("bwww", Picture());
        squares[0].SceneObject.DestroyNow();
        copy.Transform.Position -= Vector3.UnitY;
        Assert.Equal("rwww", Picture());
    }

    [Fact]
    public void A_target_outlives_the_engine_that_drew_into_it() {
        Assert.Equal("wwww", Picture());
        App.Stop();
        App.Start(options with { PersistentFolder = TemporaryFolder });
        Log.Written += (text, _, kind) => { if (kind is LogKind.Error or LogKind.Exception) Errors.Add(text); };
        (eye, squares) = Build();
        Assert.Equal("wwww", Picture());
    }

    [Fact]
    public void A_window_that_is_dragged_larger_does_not_fill_the_gpu() {
        (eye.Target, eye.Smooth, Gpu.SaveWork) = (null, true, false);
        RenderPipeline.Current.Hdr = true;
        for (int i = 0; i < 50; i++) {
            Screen.SetSize(1000 + i * 8, 700);
            App.RunFrames(1);
        }
        // The widths 1000 to 1392 add up to 59,800, which with 700 rows makes 41,860,000 pixels.
        // Even one target of 4 bytes a pixel kept for each size would take 167,440,000 bytes, more
        // than the 157,286,400 allowed here.
        Assert.InRange(Gpu.LastFrame.TargetBytes, 0, 150L << 20);       // all sizes together: a gigabyte
    }
}

/*
 * Checks how UIModelRenderManager shows models inside UI panels, and how MUIBlockMgr hides
 * elements that lie wholly behind a panel. The constructor sets up an off-screen picture of 200 by
 * 100 pixels and hands the camera eye to the manager's shared instance; Panel, Plate and Wall
 * build the canvases and models. A typical test binds a model to a panel with AddModelUINode, runs
 * frames, and reads the outcome from the panel image's UV rectangle, the camera, the stencil
 * values on the renderer or the model's place on the screen. Changes that must take effect at once
 * are checked without a frame in between.
 */
using System.Numerics;
using System.Reflection;
using Client.Stage;
using Client.UI;
using Engine;
using Engine.Jobs;
using Engine.Assets;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Maths;
using Engine.Scenes;
using Engine.Tests;
using Engine.UI;
using Vexmoor.Base;

namespace Client.Tests;

public class PanelModelTests : EngineTest {
    readonly Camera eye;

    public PanelModelTests() : base(new AppOptions { Mode = AppMode.OffScreen, Width = 200, Height = 100 }) {
        eye = new SceneObject("eye").Add<Camera>();
        (eye.Transform.Position, eye.Far, eye.FieldOfView) = (new(0, -50, 0), 60, 30);
        Models.m_kModelCamera = eye;
    }

    static UIModelRenderManager Models => UIModelRenderManager.Instance;

    // A panel on a canvas of its own, in pixels from the lower left.
    static (Canvas Canvas, UIRect Node, RawImage Image) Panel(int order, float x, float width) {
        var canvas = new SceneObject($"canvas {order}").Add<Canvas>();
        canvas.SortingOrder = order;
        var image = new SceneObject("model", canvas.Transform).Add<RawImage>();
        image.Rect.SetAnchors(default, default);
        (image.Rect.Pivot, image.Rect.Size, image.Rect.AnchoredPosition) = (default, new(width, 100), new(x, 0));
        return (canvas, image.Rect, image);
    }

    // As large as the whole picture, so that only its panel cuts it.
    static Transform Wall(Colour colour) {
        var wall = new SceneObject("wall").Add<MeshRenderer>();
        wall.Mesh = Asset.BuiltIn<Mesh>("Cube");
        var material = new Material(Shader.Find("Standard"));
        // Black with a glow, so that the wall is visible without a light.
        material.SetColour("_Color", Colour.Black);
        material.SetColour("_Glow", colour);
        wall.Materials = [material];
        wall.Transform.LocalScale = new(100, 100, 1);
        return wall.Transform;
    }

    [Fact]
    public void Every_panel_cuts_with_a_box_of_its_own_the_upper_one_last() {
        RenderPipeline.Current = new() { Paths = [new() { Features = [new UIModelEffectFeature()] }] };
        var (under, over) = (Panel(1, 0, 120), Panel(2, 80, 60));
        // The upper panel is added first, so the order of the boxes has to come from SortingOrder
        // and not from the order of the calls.
        Models.AddModelUINode(over.Node, over.Canvas, Wall(new(0, 1, 0)));
        Models.AddModelUINode(under.Node, under.Canvas, Wall(new(1, 0, 0)));
        App.RunFrames(3);
        Assert.Equal((1, 2), (UIModelRenderManager.GetCubeStencilId(0), UIModelRenderManager.GetCubeStencilId(1)));
        Assert.Equal(2, UIModelRenderManager.GetActiveCubeCount());
        // The panel starts at pixel 80 of 200, which is 0.4, and is 60 of 200 wide, which is 0.3.
        Assert.Equal(new Rect(0.4f, 0, 0.3f, 1), over.Image.UV);
        // The box covers its panel: seen by the camera it has the panel's edges.
        foreach (var (cube, left, right) in new[] { (0, 0f, 120f), (1, 80f, 140f) }) {
            // The matrix places a cube with sides of 1 around its origin, so x = -0.5 and x = 0.5
            // are its left and right faces.
            var box = UIModelRenderManager.GetCubeMatrix(cube);
            Assert.Equal(left, eye.WorldToScreen(box.Point(new(-0.5f, 0, 0))).X, 0.5f);
            Assert.Equal(right, eye.WorldToScreen(box.Point(new(0.5f, 0, 0))).X, 0.5f);
        }
    }

    [Fact]
    public void A_panel_cuts_by_every_name_that_shaders_have_for_it_and_then_the_material_counts_again() {
        RenderPipeline.Current = new() { Paths = [new() { Features = [new UIModelEffectFeature()] }] };
        var panel = Panel(1, 0, 100);
        var model = Wall(Colour.White);
        var look = model.SceneObject.Get<MeshRenderer>()!;
        // Reference 1 with comparison 3, equal, passes only where the stencil already holds 1. By
        // itself this material therefore shows nothing over an empty stencil.
        look.Material!.SetInt("_StencilRef", 1);        // of its own, where nothing stands
        look.Material.SetInt("_StencilComp", 3);
        Models.AddModelUINode(panel.Node, panel.Canvas, model);
        App.RunFrames(2);
        // These values sit on the renderer and outweigh the material: four names carry the number
        // of the box, 1, and two the comparison, 3.
        Assert.Equal([1, 1, 1, 1, 3, 3], new[] { "_StencilValue", "_StencilRef", "_StencilParam", "_Stencil", "_StencilCompParam", "_StencilComp" }
            .Select(name => look.Values.GetInt(name)));

        Models.RemoveModelUINode(model, panel.Canvas);
        // From here a second camera draws the wall into a small target of its own, where no panel
        // has marked the stencil. What it sees depends on the material alone.
        eye.Enabled = false;
        var other = new SceneObject("other").Add<Camera>();
        (other.Background, other.Clear, other.Target) = (Colour.Black, CameraClear.Colour, new(20, 10));
        model.Position = new(0, 0, 20);
        float Seen() {
            App.RunFrames(3);
            return Texture2D.CopyOf(other.Target!).GetPixel(10, 5).R;
        }
        Assert.Equal(0, Seen());
        look.Material.SetInt("_StencilComp", 0);
        Assert.True(Seen() > 0.5f);
    }

    [Fact]
    public void A_model_belongs_to_the_panel_that_asked_last_and_leaves_nothing_behind() {
        var (first, second) = (Panel(1, 0, 100), Panel(2, 100, 100));
        var model = Wall(Colour.White);
        Models.AddModelUINode(first.Node, first.Canvas, model);
        Models.AddModelUINode(second.Node, second.Canvas, model);
        Assert.Equal("Clear", first.Image.Texture!.Name);
        Assert.Null(first.Node.SceneObject.Get<UIModelVisibleCtrl>());
        // The first canvas no longer owns the model, so this call must change nothing: the camera
        // stays on, and the model stays in the middle of the second panel, at (100 + 200) / 2 =
        // 150.
        Models.RemoveModelUINode(model, first.Canvas);
        App.RunFrames(1);
        Assert.True(eye.Enabled);
        Assert.Same(eye.Target, second.Image.Texture);
        Assert.Equal(150, eye.WorldToScreen(model.Position).X, 0.5f);

        Models.CacheAllModelNodeStatue();
        // The second call finds the model already hidden. If it remembered that state, the single
        // restore below could not bring the model back.
        Models.CacheAllModelNodeStatue();
        Assert.False(model.SceneObject.Active);
        Models.RestoreAllModelNodeStatue();
        Assert.True(model.SceneObject.Active);

        second.Canvas.SceneObject.Active = false;       // it goes and comes with its panel
        Assert.False(model.SceneObject.Active);
        second.Canvas.SceneObject.Active = true;
        Assert.True(model.SceneObject.Active);

        second.Canvas.SceneObject.Active = false;       // it opens while all models are hidden
        Models.CacheAllModelNodeStatue();
        second.Canvas.SceneObject.Active = true;
        Models.RestoreAllModelNodeStatue();
        Assert.True(model.SceneObject.Active);

        Models.CacheAllModelNodeStatue();               // its panel closes meanwhile: what becomes of it then, its user says
        Models.RemoveModelUINode(model, second.Canvas);
        // Unbinding shows the model even while all others are hidden, and also drops it from what
        // is remembered, so the later restore leaves alone what its user sets.
        Assert.True(model.SceneObject.Active);
        model.SceneObject.Active = false;
        Models.RestoreAllModelNodeStatue();
        Assert.False(model.SceneObject.Active);
        Models.AddModelUINode(second.Node, second.Canvas, model);

        Models.CacheAllModelNodeStatue();               // its pool has it again
        // Sets the pool node and makes it the parent in one step. A model that has moved there
        // since it was hidden must not be shown by the restore.
        model.SetParent(CoreSetting.m_kPoolNode = new SceneObject("pool") { Active = false }.Transform);
        Models.RestoreAllModelNodeStatue();
        Assert.False(model.SceneObject.Active);

        model.SceneObject.DestroyNow();                 // nobody has unbound it
        App.RunFrames(2);
        // No RemoveModelUINode call follows the destruction, so the manager has to notice it by
        // itself and release the camera and its target within two frames.
        Assert.Equal(0, Models.m_iWillShowModelCount);
        Assert.False(eye.Enabled);
        Assert.Null(eye.Target);
    }

    [Fact]
    public void A_model_for_a_closed_panel_waits_for_it_and_is_seen_nowhere_else() {
        RenderPipeline.Current = new() { Paths = [new() { Features = [new UIModelEffectFeature()] }] };
        var (open, closed) = (Panel(1, 0, 200), Panel(2, 0, 200));
        closed.Node.SceneObject.Active = false;         // on an open canvas
        Transform shown = Wall(Colour.White), first = Wall(Colour.White), second = Wall(Colour.White);
        shown.SceneObject.Active = false;
        Models.AddModelUINode(open.Node, open.Canvas, shown);
        Models.AddModelUINode(closed.Node, closed.Canvas, first);
        // Two models share this panel: both must wait for it and both appear with it. Until then
        // it takes no box, so the count stays at 1.
        Models.AddModelUINode(closed.Node, closed.Canvas, second);
        bool[] Seen() => [.. new[] { shown, first, second }.Select(static model => model.SceneObject.Active)];
        App.RunFrames(2);
        Assert.Equal([true, false, false], Seen());
        Assert.Equal(1, UIModelRenderManager.GetActiveCubeCount());
        closed.Node.SceneObject.Active = true;
        // No frame runs in between, as opening the panel has to show its models at once.
        Assert.Equal([true, true, true], Seen());
    }

    [Fact]
    public void Another_camera_takes_over_all_that_the_first_one_had() {
        var panel = Panel(1, 0, 100);
        Models.AddModelUINode(panel.Node, panel.Canvas, Wall(Colour.White));
        App.RunFrames(1);
        var next = new SceneObject("next").Add<Camera>();
        next.Transform.Position = new(0, -90, 0);
        // The model is not added again. The new camera must draw into the texture that the panel
        // shows, and the old one must switch off and let go of its target.
        Models.m_kModelCamera = next;
        App.RunFrames(1);
        Assert.Equal((false, true), (eye.Enabled, next.Enabled));
        Assert.Null(eye.Target);
        Assert.Same(next.Target, panel.Image.Texture);
    }

    [Fact]
    public void The_wheel_turned_over_a_list_beside_a_model_leaves_it_where_it_is() {
        Models.GetCameraMaxNearOffset = Models.GetCameraMaxFarOffset = static () => 9;
        // The window lies on a higher canvas and covers x 0 to 50 and y 50 to 100. So (20, 70)
        // hits the window, while (60, 70) hits only the panel and moves the camera by 1.
        var (panel, window) = (Panel(1, 0, 100), Plate(5, 0, 50, 50, 50));
        Models.AddModelUINode(panel.Node, panel.Canvas, Wall(Colour.White));
        foreach (var (x, y, z) in new[] { (150, 50, 0), (20, 70, 0), (60, 70, 1) }) {         // beside it, on a window before it, on it
            SimulatedInput.MoveMouse(x, y);
            App.RunFrames(1);
            SimulatedInput.TurnWheel(1);
            App.RunFrames(1);
            Assert.Equal(z, eye.Transform.LocalPosition.Z);
        }
        Assert.True(window.Alive());
        panel.Canvas.SceneObject.Active = false;
        App.RunFrames(1);
        panel.Canvas.SceneObject.Active = true;
        Models.GetCameraMaxFarOffset = static () => 0;  // what the wheel did before can be taken back
        App.RunFrames(1);
        // The mouse still rests on the panel and the camera still stands at 1. The step back must
        // lead to 0 although the far offset has become 0 meanwhile.
        SimulatedInput.TurnWheel(-1);
        App.RunFrames(1);
        Assert.Equal(0, eye.Transform.LocalPosition.Z);
    }

    [Fact]
    public void Hidden_panels_cut_nothing_and_what_is_taken_off_a_model_is_seen_again() {
        RenderPipeline.Current = new() { Paths = [new() { Features = [new UIModelEffectFeature()] }] };
        var (under, over) = (Panel(1, 0, 200), Panel(2, 0, 200));
        Transform lower = Wall(Colour.White), upper = Wall(Colour.White), hat = Wall(Colour.White);
        // Hanging under lower, the hat must be cut along with it without being added itself.
        hat.SetParent(lower);
        Models.AddModelUINode(under.Node, under.Canvas, lower);
        Models.AddModelUINode(over.Node, over.Canvas, upper);
        const int never = 1, equal = 3;
        // Gives one number for each wall, in the order lower, upper, hat. 3 draws inside the box,
        // 1 draws nowhere, and 0 is what a wall without a panel reports.
        string Tests() {
            App.RunFrames(2);
            return string.Join(' ', new[] { lower, upper, hat }.Select(static one => one.SceneObject.Get<MeshRenderer>()!.Values.GetInt("_StencilComp")));
        }
        Assert.Equal($"{equal} {equal} {equal}", Tests());
        over.Canvas.Enabled = false;
        Assert.Equal($"{equal} {never} {equal}", Tests());
        Assert.Equal(1, UIModelRenderManager.GetActiveCubeCount());
        over.Canvas.Enabled = true;
        // The second way to hide a panel: the canvas stays enabled, but an alpha of 0 must stop
        // its model and free its box just as a disabled canvas does.
        over.Canvas.SceneObject.Add<UIGroup>().Alpha = 0;
        hat.SetParent(null);
        Assert.Equal($"{equal} {never} 0", Tests());
        Assert.Equal(1, UIModelRenderManager.GetActiveCubeCount());
    }

    [Fact]
    public void A_panel_that_changes_its_size_takes_its_model_along() {
        var panel = Panel(1, 0, 100);
        var model = Wall(Colour.White);
        Models.AddModelUINode(panel.Node, panel.Canvas, model);
        panel.Node.Size = new(200, 50);
        App.RunFrames(1);
        // 200 by 50 pixels are the full width and half the height of the picture, and the panel's
        // middle moves to (100, 25).
        Assert.Equal(new Rect(0, 0, 1, 0.5f), panel.Image.UV);
        Assert.Equal((100, 25), (MathF.Round(eye.WorldToScreen(model.Position).X), MathF.Round(eye.WorldToScreen(model.Position).Y)));

        panel.Node.LocalScale = new(0.5f, 1, 1);        // its window opens by growing
        App.RunFrames(1);
        Assert.Equal(new Rect(0, 0, 0.5f, 0.5f), panel.Image.UV);
        panel.Node.LocalScale = Vector3.One;

        int told = 0;                                   // its parts come while the panel is closed and resized
        Models.LuaRefreshUIModel = (_, _) => told++;
        panel.Canvas.SceneObject.Active = false;
        new SceneObject("part", model).Add<MeshRenderer>();
        panel.Node.Size = new(50, 100);
        App.RunFrames(1);
        panel.Canvas.SceneObject.Active = true;
        // Both changes came while the panel was closed, and opening applies them without a frame:
        // 50 / 200 gives a width of 0.25, and the callback has run one time for the new part.
        Assert.Equal((new Rect(0, 0, 0.25f, 1), 1), (panel.Image.UV, told));
        Assert.Equal(25, MathF.Round(eye.WorldToScreen(model.Position).X));
    }

    [Fact]
    public void Models_that_came_before_the_camera_are_placed_with_it_whatever_scripts_do() {
        var (first, second, third) = (Panel(1, 0, 40), Panel(2, 40, 40), Panel(3, 80, 40));
        Transform one = Wall(Colour.White), two = Wall(Colour.White), three = Wall(Colour.White);
        Models.m_kModelCamera = null;
        Models.AddModelUINode(first.Node, first.Canvas, one);
        Models.AddModelUINode(second.Node, second.Canvas, two);
        // While the waiting models are being placed, this callback adds a third one and then
        // throws. Neither may keep the others from their places, the middles at 20, 60 and 100,
        // and the exception must be recorded as an error instead of leaving the camera's setter.
        Models.LuaRefreshUIModel = (model, _) => {
            if (model != one) return;
            Models.AddModelUINode(third.Node, third.Canvas, three);
            throw new InvalidOperationException("torn");
        };
        Models.m_kModelCamera = eye;
        Assert.Contains("torn", TakeError());
        Assert.Equal([20, 60, 100], new[] { one, two, three }.Select(model => MathF.Round(eye.WorldToScreen(model.Position).X)));
    }

    [Fact]
    public void Every_canvas_has_its_own_view() {
        var (under, over) = (Panel(1, 0, 100), Panel(2, 0, 100));
        Models.AddModelUINode(under.Node, under.Canvas, Wall(Colour.White));
        Models.SetCameraChange(new(0, -50, 9), Quaternion.Identity, 0, 12, default);
        var upper = Wall(Colour.White);
        Models.AddModelUINode(over.Node, over.Canvas, upper);
        // The second canvas starts with the camera as the constructor set it up, not with the 9
        // and 12 given to the first.
        Assert.Equal((0, 30), (eye.Transform.LocalPosition.Z, eye.FieldOfView));
        Models.SetCameraChange(new(0, -50, 4), Quaternion.Identity, 10, 0, default);
        Models.RemoveModelUINode(upper, over.Canvas);
        App.RunFrames(1);
        Assert.Equal((9, 12), (eye.Transform.LocalPosition.Z, eye.FieldOfView));
        Models.AddModelUINode(over.Node, over.Canvas, upper);           // its camera was on the way when it closed
        // Closing cut the movement short, so on its return the camera stands at the goal, 4, at
        // once. The 0 passed as field of view has left it at 30.
        Assert.Equal((4, 30), (eye.Transform.LocalPosition.Z, eye.FieldOfView));
    }

    /// <summary>
    /// Four zeros do not give a straight line: 0.802 is what the ease curve of CSS, (0.25, 0.1,
    /// 0.25, 1), yields at half time. The curve (0, 0, 1, 1) is straight and keeps 0.5, and times
    /// outside 0 to 1 end at 0 or 1 whatever the curve.
    /// </summary>
    [Theory]
    [InlineData(0.5f, 0, 0, 0, 0, 0.802f)]
    [InlineData(0.5f, 0, 0, 1, 1, 0.5f)]
    [InlineData(-1, 0.3f, 0.9f, 0.1f, 1, 0)]
    [InlineData(2, 0.3f, 0.9f, 0.1f, 1, 1)]
    public void Curves_of_movements_are_those_of_style_sheets(float time, float x1, float y1, float x2, float y2, float expected) =>
        Assert.Equal(expected, UIModelRenderManager.EvaluateCubicBezierEasing(time, new(x1, y1, x2, y2)), 0.002f);

    static UIRect Plate(int order, float x, float y, float width, float height) {
        var canvas = new SceneObject($"canvas {order}").Add<Canvas>();
        canvas.SortingOrder = order;
        var rect = new SceneObject("plate", canvas.Transform).Add<RawImage>().Rect;
        rect.SetAnchors(default, default);
        (rect.Pivot, rect.Size, rect.AnchoredPosition) = (default, new(width, height), new(x, y));
        return rect;
    }

    /// <summary>A loader that has a material, and nothing else.</summary>
    public class Delivery : DispatchProxy {
        /// <summary>
        /// Receives the calls made on the proxied interface. A load hands its material to the
        /// callback, the second argument, before it returns, so no test has to wait for it.
        /// </summary>
        protected override object? Invoke(MethodInfo? asked, object?[]? with) {
            if (asked!.Name == nameof(IResourceLoad.LoadUObjectAsync)) ((Action<EngineObject?>)with![1]!)(new Material(Shader.Find("Unlit/Colour")));
            // A method that returns long needs a boxed long, since null cannot be unboxed to one.
            return asked.ReturnType == typeof(long) ? 0L : null;
        }
    }

    [Fact]
    public void A_panel_spares_the_world_behind_it_and_hides_what_lies_there() {
        RD_RenderSetting.m_kResourceLoder = DispatchProxy.Create<IResourceLoad, Delivery>();
        RenderPipeline.Current = new() { Paths = [new() { Features = [new MUIBlockRenderFeature()] }] };
        var world = new SceneObject("world").Add<Camera>();
        world.SceneObject.Add<MUIBlockBuffer>().mainCamera = world;
        // The panel covers x 20 to 120 and y 10 to 90. behind lies inside it on a lower canvas,
        // across reaches from 100 to 140 and so past its edge, and before lies inside it but on a
        // higher canvas. Only behind may be hidden.
        UIRect panel = Plate(5, 20, 10, 100, 80), behind = Plate(2, 30, 20, 40, 40), across = Plate(2, 100, 20, 40, 40), before = Plate(9, 30, 20, 40, 40);
        panel.SceneObject.Add<UIBlock>().OcclusionImages.Add(panel.SceneObject.Get<RawImage>()!);
        var blocks = MUIBlockMgr.Instance;
        foreach (var element in new[] { behind, across, before, panel }) blocks.AddBlockCheckTransform(element);
        // Gives one sign for each element in the order behind, across, before, panel: x if a
        // UIGroup has set its alpha to 0. So "x---" means that only behind is hidden.
        string Hidden() {
            App.RunFrames(3);
            return string.Concat(new[] { behind, across, before, panel }.Select(static e => e.SceneObject.Get<UIGroup>() is { Alpha: 0 } ? 'x' : '-'));
        }
        Assert.Equal("----", Hidden());
        int draws = Gpu.LastFrame.Draws;
        blocks.AddUINames(panel);
        Assert.Equal("x---", Hidden());
        Assert.Equal(draws, Gpu.LastFrame.Draws);       // one more for the panel, one less for what it hides
        Assert.Null(across.SceneObject.Get<UIGroup>());
        // A frame in which nothing moves must not allocate, although the check stays in force.
        Assert.Equal(0, LeastAllocated(static () => App.RunFrames(1)));
        behind.AnchoredPosition = new(0, 20);
        Assert.Equal("----", Hidden());
        behind.AnchoredPosition = new(30, 20);
        Assert.Equal("x---", Hidden());
        world.SceneObject.DestroyNow();                 // another scene, in which no panel is left
        // Without the camera nothing draws the world for the panel any more, so the hidden element
        // must come back even though the panel is still registered.
        Assert.Equal("----", Hidden());
        blocks.RemoveUINames(panel);
        world = new SceneObject("next world").Add<Camera>();
        world.SceneObject.Add<MUIBlockBuffer>().mainCamera = world;
        Assert.Equal("----", Hidden());
        panel.SceneObject.Active = false;               // is made known before it opens
        blocks.AddUINames(panel);
        Assert.Equal("----", Hidden());
        panel.SceneObject.Active = true;
        Assert.Equal("x---", Hidden());
        blocks.RemoveUINames(panel);
        Assert.Equal("----", Hidden());
        Assert.Equal(0, LeastAllocated(static () => App.RunFrames(1)));
        // The loader is held in a static member and would otherwise stay in place for later tests.
        RD_RenderSetting.m_kResourceLoder = null;
    }

    [Fact]
    public void Elements_wholly_behind_a_panel_are_found() {
        var camera = new SceneObject("ui").Add<Camera>();
        // Rectangles are given as left, right, bottom, top. The block covers the pixels 60 to 140
        // and 20 to 80, around the middle of the picture, at a depth of 10.5.
        var job = new JobCheckOccTransform {
            localRects = new(4), localToWorlds = new(4), occluded = new(4), blockRects = new(1), blockDepths = new(1),
            worldToCamera = camera.WorldToView, projection = camera.Projection, pixelRect = new(0, 0, 200, 100)
        };
        (job.blockRects[0], job.blockDepths[0]) = (new(60, 140, 20, 80), 10.5f);
        // Only the first place is both deeper than 10.5 and inside the block. The second, at 10,
        // falls just short of that depth, and the third is deep enough but lies too far to the
        // side.
        Vector3[] places = [new(0, 0, 20), new(0, 0, 10), new(10, 0, 20), new(0, 0, 5)];       // behind; in the panel; past its edge; before it
        for (int i = 0; i < 4; i++) (job.localRects[i], job.localToWorlds[i]) = (new(-1, 1, -1, 1), Matrix4.Pose(places[i], Quaternion.Identity, Vector3.One));
        Job.Each(job, 4, 2).Wait();
        Assert.Equal([1, 0, 0, 0], job.occluded.Span.ToArray());
    }
}

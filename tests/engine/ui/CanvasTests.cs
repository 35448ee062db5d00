/*
 * Checks what canvases draw, by single pixels of an off-screen picture of 320 by 240 and by the
 * counters in Canvas.Content. A test builds its tree with NewCanvas and New, changes it and calls
 * Picture, which runs one frame before it copies the screen, so what was written before the call
 * has to be in it; Shows then compares pixels. DrawCount, Gathered and Replaced tell whether the
 * cheap way was taken, which the picture alone cannot. Two tests with random changes hold the
 * picture after small updates against one gathered wholly anew.
 */
using System.Numerics;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Engine.Tests;

public sealed class CanvasTests() : EngineTest(new AppOptions { Mode = AppMode.OffScreen, Width = 320, Height = 240 }) {
    static readonly Colour red = new(1, 0, 0), green = new(0, 1, 0), blue = new(0, 0, 1);

    static Canvas NewCanvas(string name = "canvas", Transform? parent = null) => new SceneObject(name, parent).Add<Canvas>();

    // With anchors and pivot at zero, x and y are the lower left corner of the graphic, counted
    // from that of its parent's rectangle. Without a colour it is white, which leaves the pixels
    // of a RawImage's texture as they are.
    static T New<T>(Component parent, float x, float y, float width, float height, Colour? colour = null) where T : Graphic, new() {
        var graphic = new SceneObject(typeof(T).Name, parent.Transform).Add<T>();
        graphic.Rect.SetAnchors(Vector2.Zero, Vector2.Zero);
        graphic.Rect.Pivot = Vector2.Zero;
        graphic.Rect.AnchoredPosition = new(x, y);
        graphic.Rect.Size = new(width, height);
        graphic.Colour = colour ?? Colour.White;
        return graphic;
    }

    static Texture2D Picture() {
        App.RunFrames(1);
        return Texture2D.CopyOf(RenderTexture.Screen);
    }

    // The distance runs over red, green, blue and alpha together; 0.02 leaves room for rounding
    // and still tells the colours used here apart.
    static void Shows(Texture2D picture, params (int X, int Y, Colour Colour)[] pixels) {
        foreach (var (x, y, colour) in pixels) {
            var seen = picture.GetPixel(x, y);
            Assert.True(Vector4.Distance(seen, colour) < 0.02f, $"({x}, {y}) shows {seen}, not {colour}");
        }
    }

    // The canvas drives the rectangle to the screen's 320 by 240, yet 100 by 40 at (5, 6) must not
    // be lost: below another canvas the old values come back, whether or not SetParent is asked to
    // keep the world pose.
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_canvas_that_comes_below_another_one_lies_as_it_did_before_the_screen_said_how(bool keepWorldPose) {
        // Off while it is put together, so that size and position are written before the canvas
        // takes the rectangle over.
        var badge = new SceneObject("badge") { Active = false };
        var rect = badge.Add<UIRect>();
        (rect.Size, rect.AnchoredPosition) = (new(100, 40), new(5, 6));
        badge.Add<Canvas>();
        badge.Active = true;
        App.RunFrames(1);
        Assert.Equal(new(320, 240), rect.Size);
        rect.SetParent(NewCanvas().Transform, keepWorldPose);
        Assert.Equal((new(100, 40), new(5, 6), Vector3.One), (rect.Size, rect.AnchoredPosition, rect.LocalScale));
    }

    // Ten plain images and ten pictures, which do not overlap among their own kind, can share one
    // draw for each kind. Along x, red covers 0 to 30 and its picture 5 to 15, then two pixels
    // stay black up to the next image at 32.
    [Fact]
    public void Later_graphics_lie_over_earlier_ones_in_few_draws() {
        var canvas = NewCanvas();
        var stripes = new Texture2D(2, 2);
        stripes.SetPixels([green, green, green, green]);
        stripes.Upload();
        for (int i = 0; i < 10; i++) {                  // plain ones below, pictures on top, side by side
            New<Image>(canvas, i * 32, 0, 30, 30, red);
            New<RawImage>(canvas, i * 32 + 5, 5, 10, 10).Texture = stripes;
        }
        // Plain like the red ones, but it also covers a corner of the first picture, from 5 to 8,
        // so it cannot join their draw below the pictures and needs a third.
        var over = New<Image>(canvas, 0, 0, 8, 8, blue);
        var picture = Picture();
        Shows(picture, (2, 2, blue), (10, 10, green), (20, 20, red), (31, 10, Colour.Black), (33, 2, red), (42, 12, green));
        Assert.Equal(3, canvas.Content.DrawCount);

        // As the first child it lies below everything and can go with the red images, which saves
        // a draw.
        over.Transform.SiblingIndex = 0;
        Shows(Picture(), (2, 2, red));
        Assert.Equal(2, canvas.Content.DrawCount);
        for (int i = 0; i < 2; i++) {                   // off and on again
            // Child 0 is now the blue image, so child 1 is the first red one. The second round
            // checks that a graphic that has come back can leave again.
            canvas.Transform.Child(1).SceneObject.Active = false;
            Shows(Picture(), (20, 20, Colour.Black));
            canvas.Transform.Child(1).SceneObject.Active = true;
            Shows(Picture(), (20, 20, red));
        }
        over.SceneObject.Active = false;
        canvas.Enabled = false;
        Shows(Picture(), (2, 2, Colour.Black));
    }

    // No rectangle is set here; the pixels show the panel to be 100 by 100 in the middle, x from
    // 110 to 210 and y from 70 to 170. The tags in the text are not counted: two Chinese
    // characters, a space and two letters make five.
    [Fact]
    public void A_line_of_text_stands_on_a_panel() {
        var canvas = new SceneObject("canvas").Add<Canvas>();
        var panel = new SceneObject("panel", canvas.Transform).Add<Image>();
        panel.Colour = new Colour(0.2f, 0.4f, 0.8f, 1);
        var label = new SceneObject("text", panel.Transform).Add<Label>();
        label.Text = "登录 <b>OK</b>";
        App.RunFrames(1);
        Assert.Equal(5, label.CharacterCount);
        Shows(Picture(), (111, 71, panel.Colour), (208, 168, panel.Colour), (108, 120, Colour.Black));
    }

    [Fact]
    public void Plain_objects_between_canvas_and_graphics_do_no_harm() {
        Canvas first = NewCanvas("first"), second = NewCanvas("second");
        var plain = new SceneObject("plain", first.Transform);
        // A plain transform counts from the middle of the canvas, so minus half of 320 and 240
        // brings it to the lower left corner, and the image covers pixels 0 to 50.
        plain.Transform.LocalPosition = new(-160, -120, 0);
        New<Image>(plain.Transform, 0, 0, 50, 50, red);
        Shows(Picture(), (10, 10, red));
        plain.Active = false;
        Shows(Picture(), (10, 10, Colour.Black));
        plain.Active = true;
        plain.Transform.SetParent(second.Transform);
        // The higher order lifts the first canvas over the second, to which the red image now
        // belongs: blue covers it up to 20, and red is still seen at 30.
        first.SortingOrder = 5;
        New<Image>(first, 0, 0, 20, 20, blue);
        Shows(Picture(), (10, 10, blue), (30, 30, red));
        plain.DestroyNow();
        Shows(Picture(), (10, 10, blue), (30, 30, Colour.Black));
    }

    // At first the inner canvas is drawn in its place among the siblings, over red and under blue.
    // With OwnOrder it leaves that row and covers blue too, and with -1 against 1 it goes below
    // the canvas it is a child of.
    [Fact]
    public void Canvases_keep_their_place_or_take_one_of_their_own() {
        var first = NewCanvas("first");
        New<Image>(first, 0, 0, 100, 100, red);
        var inner = NewCanvas("inner", first.Transform);
        inner.Rect.Fill();
        New<Image>(inner, 0, 0, 50, 50, green);
        New<Image>(first, 25, 25, 50, 50, blue);
        Shows(Picture(), (10, 10, green), (40, 40, blue), (90, 90, red));

        inner.OwnOrder = true;
        Shows(Picture(), (40, 40, green));
        (inner.SortingOrder, first.SortingOrder) = (-1, 1);
        Shows(Picture(), (10, 10, red));

        // A group above still reaches into a canvas with its own order, until a group there
        // ignores its parents. At (60, 60) green has nothing to show, as it ends at 50.
        var group = first.SceneObject.Add<UIGroup>();
        group.Alpha = 0;
        Shows(Picture(), (10, 10, Colour.Black), (40, 40, Colour.Black));
        inner.SceneObject.Add<UIGroup>().IgnoresParents = true;
        Shows(Picture(), (10, 10, green), (60, 60, Colour.Black));
    }

    // A canvas within another keeps the size it was given and does not take that of the screen; a
    // copy must bring it along.
    [Fact]
    public void A_canvas_inside_keeps_its_size_in_copies() {
        var card = new SceneObject("card", NewCanvas().Transform).Add<UIRect>();
        ((UIRect)NewCanvas("inner", card).Transform).Size = new(40, 30);
        Assert.Equal(new Vector2(40, 30), ((UIRect)card.SceneObject.Copy(card.Parent).Transform.Child(0)).Size);
    }

    [Fact]
    public void Masks_cut_to_a_shape_and_clean_up_after_themselves() {
        var canvas = NewCanvas();
        // The left pixel is opaque and the right one clear; point filtering makes the edge sharp,
        // so over a width of 100 the mask lets through x below 50.
        var half = new Texture2D(2, 1) { Filter = TextureFilter.Point, Wrap = TextureWrap.Clamp };
        half.SetPixels([Colour.White, Colour.Clear]);
        half.Upload();
        var shape = New<RawImage>(canvas, 0, 0, 100, 100);
        shape.Texture = half;
        var mask = shape.SceneObject.Add<Mask>();
        New<Image>(shape, 0, 0, 100, 50, red);
        var inner = New<Image>(shape, 0, 50, 30, 30, blue);
        // It cuts what lies below it without being drawn itself, so (10, 60) shows the white shape
        // and not blue. Nested masks add up: green begins at 20 and ends at 30, where the inner
        // one does, and at y 80.
        inner.SceneObject.Add<Mask>().ShowGraphic = false;
        New<Image>(inner, 20, 0, 100, 100, green);
        New<Image>(shape, 30, 90, 60, 10, red);
        // This one comes after the masked graphics but is no child of the shape, so the masks have
        // to be taken back before it is drawn.
        New<Image>(canvas, 150, 0, 50, 50, red);
        Shows(Picture(), (25, 25, red), (75, 25, Colour.Black),
            (10, 60, Colour.White), (25, 60, green), (40, 60, Colour.White),
            (25, 85, Colour.White), (40, 95, red), (60, 95, Colour.Black),
            (160, 10, red));
        // Hidden, the shape goes on cutting. Once the mask is disabled, the shape is an ordinary
        // picture again and is drawn, although ShowGraphic is still false.
        mask.ShowGraphic = false;
        Shows(Picture(), (10, 60, Colour.Black), (25, 60, green));
        mask.Enabled = false;
        Shows(Picture(), (75, 25, red), (25, 85, Colour.White));
    }

    // The view covers 100 to 150 both ways. The content runs from 50 to 250 and is cut; outside
    // starts at 180, wholly beyond, and is culled; free lies below the view at y 80 to 90 and is
    // seen because it is not maskable.
    [Fact]
    public void Clip_rectangles_hold_for_what_lies_below_also_when_turned() {
        var canvas = NewCanvas();
        var view = New<Image>(canvas, 100, 100, 50, 50, blue);
        view.SceneObject.Add<RectMask>();
        var content = New<Image>(view, -50, 10, 200, 20, red);
        var outside = New<Image>(view, 80, 0, 10, 10, red);
        var free = New<Image>(view, 0, -20, 10, 10, green);
        free.Maskable = false;
        Shows(Picture(), (90, 120, Colour.Black), (110, 120, red), (110, 140, blue), (160, 120, Colour.Black), (105, 85, green));
        Assert.Equal((true, false, false), (outside.IsCulled, content.IsCulled, free.IsCulled));
        Assert.Same(view.SceneObject, content.ClippedBy!.SceneObject);

        view.Rect.LocalEulerAngles = new(0, 0, 45);     // its corner stays where it was, and it stands on it
        // The diagonal of 50 by 50 is about 70.7, so straight above the corner the view ends near
        // y 170: 160 is in, 175 is out. In the view's own axes (80, 125) is about (3.5, 31.8),
        // just above the content, which ends at 30.
        Shows(Picture(), (100, 160, blue), (100, 175, Colour.Black), (80, 125, blue));
    }

    [Fact]
    public void A_camera_draws_its_canvas_among_its_objects() {
        var eye = new SceneObject("eye") { Tag = "MainCamera" }.Add<Camera>();
        (eye.Clear, eye.Background) = (CameraClear.Colour, Colour.Black);
        eye.Transform.SetPose(new(5, 6, 7), Quaternion.Euler(20, 130, 0));
        var canvas = NewCanvas();
        (canvas.Mode, canvas.Camera, canvas.PlaneDistance, canvas.ReferenceSize) = (CanvasMode.Camera, eye, 10, new(640, 480));
        New<Image>(canvas, 0, 0, 640, 240, red);
        Assert.Equal((0.5f, new Vector2(640, 480)), (canvas.Scale, canvas.Rect.Size));
        Shows(Picture(), (1, 1, red), (318, 118, red), (160, 122, Colour.Black));
        // The scale is 320 / 640, so pixel (320, 170) is (640, 340) in units; less the middle at
        // (320, 240) that leaves (320, 100), since the rectangle counts from its pivot.
        Assert.Equal(new(320, 100), canvas.Rect.FromScreen(new(320, 170))!.Value, (a, b) => Vector2.Distance(a, b) < 0.05f);

        // At half scale the mask covers pixels 200 to 250 by 150 to 200, and the green image 225
        // to 325 by 125 to 175; only the overlap may be green.
        var mask = New<Image>(canvas, 400, 300, 100, 100, red);
        mask.SceneObject.Add<Mask>();
        New<Image>(mask, 50, -50, 200, 100, green);
        Shows(Picture(), (205, 155, red), (230, 155, green), (230, 145, Colour.Black), (260, 155, Colour.Black), (230, 185, red));
        mask.SceneObject.DestroyNow();

        var cube = new SceneObject("cube").Add<MeshRenderer>();         // nearer than the canvas
        (cube.Mesh, cube.Material) = (Asset.BuiltIn<Mesh>("Cube"), new Material(Shader.Find("Unlit/Colour")));
        cube.Material!.SetColour("_Color", green);
        cube.Transform.Position = eye.ScreenToWorld(new(160, 60, 5));
        Shows(Picture(), (160, 60, green), (10, 10, red));

        canvas.Mode = CanvasMode.World;
        // 100 units at a scale of 0.01 make a sign one world unit wide, facing the camera at a
        // distance of 4. Moving the camera 20 forward then leaves the sign behind it.
        canvas.Rect.SetPose(eye.ScreenToWorld(new(160, 120, 4)), eye.Transform.Rotation);
        (canvas.Rect.Size, canvas.Rect.LocalScale) = (new(100), new(0.01f));
        canvas.Transform.Child(0).SceneObject.Get<Image>()!.Rect.Fill();
        Shows(Picture(), (160, 120, red), (100, 120, Colour.Black));
        eye.Transform.Position += eye.Transform.Forward * 20;
        Shows(Picture(), (160, 120, Colour.Black));
    }

    [Fact]
    public void Of_two_canvases_in_the_world_the_nearer_one_lies_in_front() {
        var eye = new SceneObject("eye") { Tag = "MainCamera" }.Add<Camera>();
        (eye.Clear, eye.Background) = (CameraClear.Colour, Colour.Black);
        Canvas Sign(string name, float distance, Colour colour) {
            var canvas = NewCanvas(name);
            canvas.Mode = CanvasMode.World;
            (canvas.Rect.Position, canvas.Rect.Size, canvas.Rect.LocalScale) = (new(0, 0, distance), new(100), new(0.01f));
            New<Image>(canvas, 0, 0, 100, 100, colour);
            return canvas;
        }
        Canvas near = Sign("near", 3, red), far = Sign("far", 4, blue);
        Shows(Picture(), (160, 120, red));
        // The pointer must agree with the picture: hits come front first, by distance, and once
        // SortingOrder is raised by that order, even though near then stands at 5, behind the
        // other at 4.
        Assert.Equal([near, far], Pointer.Cast(new(160, 120)).Select(h => h.Canvas!));
        near.Rect.Position = new(0, 0, 5);
        Shows(Picture(), (160, 120, blue));
        Assert.Same(far, Pointer.Cast(new(160, 120))[0].Canvas);
        near.SortingOrder = 1;
        Shows(Picture(), (160, 120, red));
        Assert.Same(near, Pointer.Cast(new(160, 120))[0].Canvas);
    }

    [Fact]
    public void Grey_and_dark_images_and_tints_of_their_kind() {
        var canvas = NewCanvas();
        New<Image>(canvas, 0, 0, 10, 10, red).m_iExposureValue = 0;
        var grey = New<Image>(canvas, 10, 0, 10, 10, new(0.5f, 0.5f, 0.5f));
        grey.m_ColorFulness = 0;
        var blue = New<Image>(canvas, 20, 0, 10, 10, CanvasTests.blue);
        blue.m_ColorFulness = 0;
        var picture = Picture();
        Shows(picture, (5, 5, Colour.Black), (15, 5, new(0.5f, 0.5f, 0.5f)));
        // Without its colour the blue becomes a grey: its red and blue channels are exactly equal
        // and not black. The grey image beside it has no colour to lose and stays at 0.5.
        var shown = picture.GetPixel(25, 5);
        Assert.True(shown.R > 0.1f && shown.R == shown.B);
        Assert.Equal((0, 1), (blue.Mesh.Vertices[2].UV0.W, blue.Mesh.Vertices[2].UV1.W));
    }

    [Fact]
    public void Nothing_is_gathered_or_allocated_while_nothing_changes() {
        var canvas = NewCanvas();
        var all = new List<Image>();
        for (int i = 0; i < 300; i++) all.Add(New<Image>(canvas, i % 20 * 16, i / 20 * 16, 14, 14, new(i / 300f, 0.5f, 0.5f)));
        var other = new SceneObject("other");
        void Frames(int count, Action change) {
            for (int i = 0; i < count; i++) { change(); App.RunFrames(1); }
        }
        // Both actions are made once, up front, so that creating the delegates is not counted in
        // the measured frames.
        Action moveOther = () => other.Transform.LocalPosition += Vector3.UnitX;
        Action moveBoth = () => { moveOther(); all[7].Rect.AnchoredPosition += Vector2.UnitX; all[8].Alpha -= 0.001f; };
        Frames(70, moveBoth);
        int gathered = canvas.Content.Gathered;
        Frames(10, moveOther);
        int still = canvas.Content.Gathered;
        Frames(10, moveBoth);
        // Ten frames in which only an object outside the canvas moves add nothing; ten in which
        // two images change add one each, so Gathered counts passes and not graphics.
        Assert.Equal((gathered, gathered + 10), (still, canvas.Content.Gathered));
        Assert.Equal(0, LeastAllocated(() => Frames(10, moveBoth)));
    }

    [Fact]
    public void Of_a_small_panel_only_what_changes_is_replaced() {
        var canvas = NewCanvas();
        New<Image>(canvas, 0, 0, 60, 60, green);
        var mark = New<Image>(canvas, 10, 10, 4, 4, red);
        App.RunFrames(2);
        int replaced = canvas.Content.Replaced;
        mark.Rect.AnchoredPosition += new Vector2(20, 0);
        Shows(Picture(), (32, 12, red), (12, 12, green));
        // Only the mark is replaced when it moves from 10 to 30, yet the green it had covered must
        // come back.
        Assert.Equal(replaced + 1, canvas.Content.Replaced);
    }

    // Of two textures, so that it stands in two draws.
    sealed class Halves : Graphic {
        /// <summary>
        /// FillMesh reads the first two, so they must be set before a frame fills the mesh.
        /// </summary>
        public Texture2D[] Textures = [];

        protected override void FillMesh(UIMesh mesh) {
            foreach (int half in (ReadOnlySpan<int>)[0, 1]) {
                mesh.Use(Textures[half]);
                mesh.AddQuad(new(half * 20, 0, 20, 20), Colour, new(0, 0, 1, 1));
            }
        }
    }

    [Fact]
    public void What_hides_leaves_the_picture_and_its_draws() {
        var canvas = NewCanvas();
        New<Image>(canvas, 0, 0, 60, 60, green);
        Texture2D[] plain = [new(1, 1), new(1, 1), new(1, 1)];
        foreach (var texture in plain) {
            texture.SetPixels([Colour.White]);
            texture.Upload();
        }
        // Halves stands in the draws of the first two textures and the mark in that of the third,
        // so hiding the mark empties a whole draw.
        var halves = New<Halves>(canvas, 10, 10, 40, 20, red);
        halves.Textures = plain;
        var mark = New<RawImage>(canvas, 10, 40, 10, 10, blue);
        mark.Texture = plain[2];
        UIGroup ofMark = mark.SceneObject.Add<UIGroup>(), ofHalves = halves.SceneObject.Add<UIGroup>();
        App.RunFrames(2);
        int draws = canvas.Content.DrawCount;
        ofMark.Alpha = 0;
        Shows(Picture(), (15, 45, green), (15, 15, red));
        Assert.Equal(draws - 1, canvas.Content.DrawCount);
        ofMark.Alpha = 1;
        ofHalves.Alpha = 0;
        Shows(Picture(), (15, 45, blue), (15, 15, green), (35, 15, green));
        ofHalves.Alpha = 1;
        Shows(Picture(), (15, 15, red), (35, 15, red));
        Assert.Equal(draws, canvas.Content.DrawCount);
    }

    [Fact]
    public void Graphics_replaced_in_place_look_as_if_all_were_gathered_anew() {
        var canvas = NewCanvas();
        var stripes = new Texture2D(2, 2);
        stripes.SetPixels([green, blue, blue, green]);
        stripes.Upload();
        var random = new Random(1);
        var all = new List<Graphic>();
        for (int i = 0; i < 90; i++) {                  // they overlap, so that their order shows
            int x = random.Next(290), y = random.Next(220);
            if (i % 3 == 0) New<RawImage>(canvas, x, y, 30, 20).Texture = stripes;
            else if (i % 3 == 1) all.Add(New<Image>(canvas, x, y, 30, 20, new(random.NextSingle(), random.NextSingle(), 0.5f)));
            else {
                var label = New<Label>(canvas, x, y, 40, 20);
                (label.Text, label.FontSize) = ($"{i}", 12);
                all.Add(label);
            }
        }
        App.RunFrames(3);
        for (int round = 0; round < 60; round++) {
            for (int i = 0; i < 3; i++) {
                var graphic = all[random.Next(all.Count)];
                switch (random.Next(5)) {
                    case 0: graphic.Colour = new(random.NextSingle(), 0.5f, random.NextSingle()); break;
                    case 1: graphic.Rect.AnchoredPosition += new Vector2(random.Next(-9, 9), random.Next(-9, 9)); break;
                    case 2: graphic.Tint = new(1, random.NextSingle(), 1); break;
                    case 3: graphic.Alpha = random.Next(2); break;
                    // Lengths from 0 to 6 and widths from 0 to 59, so that graphics also become
                    // empty and come back.
                    default: if (graphic is Label label) label.Text = new string('8', random.Next(7)); else graphic.Rect.Size = new(random.Next(60), 20); break;
                }
            }
            App.RunFrames(1);
            var replaced = Picture().GetPixels();
            // Raising the version makes the next frame gather everything, and that picture is the
            // measure for the one made by replacing.
            CanvasContent.ScreenVersion++;
            Assert.Equal(Picture().GetPixels(), replaced);
        }
        // If nothing had been replaced in place, the loop would have compared full gatherings with
        // each other and proved nothing.
        Assert.True(canvas.Content.Replaced > 60, $"{canvas.Content.Replaced} replaced");
    }

    [Fact]
    public void What_comes_and_goes_looks_as_if_all_were_gathered_anew() {
        var canvas = NewCanvas();
        var stripes = new Texture2D(2, 2);
        stripes.SetPixels([green, blue, blue, green]);
        stripes.Upload();
        var random = new Random(2);
        var panels = new List<SceneObject>();
        for (int i = 0; i < 70; i++) {                  // half of the panels lie in others, and all overlap
            // An odd panel picks its parent among those made before it, as random.Next(i) stays
            // below i.
            var above = i % 2 == 0 ? (Component)canvas : panels[random.Next(i)].Transform;
            var panel = New<Image>(above, random.Next(200), random.Next(150), 60, 50, new(random.NextSingle(), random.NextSingle(), 0.5f));
            New<RawImage>(panel, 5, 5, 30, 20).Texture = stripes;
            var label = New<Label>(panel, 20, 20, 40, 20);
            (label.Text, label.FontSize) = ($"{i}", 12);
            panels.Add(panel.SceneObject);
            if (i == 5) panel.SceneObject.Add<Mask>();
            if (i == 9) panel.SceneObject.Add<RectMask>();
            if (i == 13) NewCanvas("inner", panel.Transform).Rect.Fill();
            if (i % 4 == 0) panel.SceneObject.Add<UIGroup>();
        }
        App.RunFrames(3);
        int replaced = canvas.Content.Replaced;
        for (int round = 0; round < 120; round++) {
            for (int i = random.Next(3); i >= 0; i--) {
                var panel = panels[random.Next(panels.Count)];
                switch (random.Next(7)) {
                    case 0: case 1: panel.Active = !panel.Active; break;
                    // There are at least two children, since nothing here destroys or moves away
                    // the picture and the label of a panel.
                    case 2: panel.Transform.Child(random.Next(2)).SceneObject.Active ^= true; break;
                    case 3: panel.Transform.SiblingIndex = random.Next(6); break;
                    case 4: if (panel.Get<UIGroup>() is { } group) group.Alpha = random.Next(3) / 2f; break;
                    case 5:
                        var other = panels[random.Next(panels.Count)].Transform;
                        // Walks up from the new parent; if the panel itself is met, the move would
                        // close a ring, and it is dropped.
                        for (var at = other; at != null && other != null; at = at.Parent) if (at == panel.Transform) other = null;
                        if (other != null) panel.Transform.SetParent(other);
                        break;
                    default: New<Image>(panel.Transform, random.Next(40), random.Next(40), 9, 9, red); break;
                }
            }
            App.RunFrames(1);
            var seen = Picture().GetPixels();
            canvas.Content.MarkAll();
            Assert.Equal(Picture().GetPixels(), seen);
        }
        Assert.True(canvas.Content.Replaced > replaced + 60, $"{canvas.Content.Replaced - replaced} replaced");
    }

    [Fact]
    public void What_leaves_an_object_without_a_rectangle_is_not_shown_there_any_more() {
        Canvas canvas = NewCanvas(), other = NewCanvas("other");
        var plain = new SceneObject("plain", New<Image>(canvas, 0, 0, 100, 100, green).Transform).Transform;
        Image first = New<Image>(plain, 10, 10, 20, 20, red), second = New<Image>(plain, 50, 10, 20, 20, red);
        var hidden = New<Image>(canvas, 0, 0, 1, 1);
        hidden.SceneObject.Active = false;
        Shows(Picture(), (15, 15, red), (55, 15, red));
        // One goes into an object that is off, the other into another canvas. Both hung below a
        // transform without a rectangle, and the old canvas must still notice that they left.
        first.Transform.SetParent(hidden.Transform);
        second.Transform.SetParent(other.Transform);
        second.Rect.AnchoredPosition = new(200, 10);
        Shows(Picture(), (15, 15, green), (55, 15, green), (205, 15, red));
        Assert.Equal(2, canvas.Content.Items.Length + other.Content.Items.Length);
    }

    [Fact]
    public void What_changes_while_it_is_off_for_a_moment_is_seen() {
        var canvas = NewCanvas();
        var row = New<Image>(canvas, 0, 0, 60, 60, green);
        var mark = New<Image>(row, 10, 10, 20, 20, red);
        App.RunFrames(2);
        // Off, changed and on again without a frame between: the tree looks the same as before,
        // yet the new colour must not be missed.
        row.SceneObject.Active = false;
        mark.Colour = blue;
        row.SceneObject.Active = true;
        Shows(Picture(), (15, 15, blue), (5, 5, green));
    }

    [Fact]
    public void Showing_one_of_many_gathers_nothing_else() {
        var canvas = NewCanvas();
        var marks = new List<SceneObject>();
        for (int i = 0; i < 200; i++) marks.Add(New<Image>(New<Image>(canvas, i % 20 * 16, i / 20 * 16, 14, 14, red), 2, 2, 4, 4, blue).SceneObject);
        App.RunFrames(2);
        int replaced = canvas.Content.Replaced;
        marks[70].Active = false;
        // Number 70 stands in column 10 and row 3 of a grid of 16 pixels, and its blue mark covers
        // 2 to 6 of the cell, hence 4.
        Shows(Picture(), (10 * 16 + 4, 3 * 16 + 4, red), (11 * 16 + 4, 3 * 16 + 4, blue));
        marks[70].Active = true;
        Shows(Picture(), (10 * 16 + 4, 3 * 16 + 4, blue), (9 * 16 + 4, 3 * 16 + 4, blue));
        // Off and on together cost a single replacement, although 400 graphics stand on the
        // canvas.
        Assert.Equal(replaced + 1, canvas.Content.Replaced);
        Assert.Equal(0, LeastAllocated(() => {
            for (int i = 0; i < 20; i++) { marks[i].Active = !marks[i].Active; App.RunFrames(1); }
        }));
    }
}

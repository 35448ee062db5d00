/*
 * Plays small animations on a two-block arm and checks where the arm ends up, by its mesh or by
 * pixels of an off-screen picture. Most tests build the arm, show it on a canvas, move time with
 * Step or with whole frames, and then read the middle of the lower block. That one point tells
 * both rotations: it is (30, 0) at rest and 30 above the origin when the upper bone is raised.
 * Drawing brings the mesh up to date, so it has to come before the vertices are read.
 */
using System.Numerics;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Motion;
using Engine.Scenes;
using Engine.UI;

namespace Engine.Tests;

public sealed class PuppetTests() : EngineTest(new AppOptions { Mode = AppMode.OffScreen, Width = 200, Height = 100 }) {
    static readonly Colour red = new(1, 0, 0), blue = new(0, 0, 1);

    // The pivot is the middle of the left edge, so a block turns about its bone and reaches 20 to
    // the right of it.
    static Sprite Block(Colour colour, int width = 20, int height = 10) {
        var texture = new Texture2D(width, height);
        texture.SetPixels([.. Enumerable.Repeat(colour, width * height)]);
        texture.Upload();
        return new(texture, pivot: new(0, 0.5f));
    }

    static MotionClip Clip(string curves, float duration = 1) =>
        Asset.Parse<MotionClip>($$"""{ "duration": {{duration}}, "straight": true, "curves": { {{curves}} } }""");

    // An arm of two blocks: "Upper" stands at the origin, "Lower" at its end.
    static Puppet Arm() => new() {
        Name = "Arm",
        Bones = [new() { Name = "Upper" }, new() { Name = "Lower", Parent = "Upper", Position = new(20, 0) }],
        Parts = [new() { Name = "A", Bone = "Upper", Sprite = Block(red) }, new() { Name = "B", Bone = "Lower", Sprite = Block(blue) }],
        Animations = [
            new() { Name = "rest", Clip = Clip("""  "Upper": { "rotation": [[0, 0, 0, 0]] }  """) },
            new() { Name = "raise", Clip = Clip("""  "Upper": { "rotation": [[0, 0, 0, 0], [1, 0, 0, 90]] }  """) },
            new() { Name = "bend", Clip = Clip("""  "Lower": { "rotation": [[0, 0, 0, 90]], "position": [[0, 20, 0, 0]] }  """) },
            new() { Name = "blink", Clip = Clip("", 1), Swaps = [new() { Time = 0.5f, Part = "B" }] },
        ],
    };

    // The holder stays inactive until puppet, animation and place are set, so that it starts with
    // all of them at once. With both anchors at zero, (100, 50) is the middle of the 200 by 100
    // screen.
    static PuppetGraphic Show(Puppet? puppet, string animation = "") {
        var canvas = new SceneObject("canvas").Add<Canvas>();
        var holder = new SceneObject("puppet", canvas.Transform) { Active = false };
        var graphic = holder.Add<PuppetGraphic>();
        graphic.Rect.SetAnchors(Vector2.Zero, Vector2.Zero);
        (graphic.Rect.AnchoredPosition, graphic.Puppet, graphic.Animation) = (new(100, 50), puppet, animation);
        holder.Active = true;
        return graphic;
    }

    // Where the middle of the lower block is.
    static Vector2 Hand(PuppetGraphic graphic) {
        // The lower block is the last part, so its four vertices are the last ones. Two opposite
        // corners give its middle, and rounding to a tenth lets tests compare it exactly.
        graphic.Draw();
        var v = graphic.Mesh.Vertices;
        var at = (v[^4].Position + v[^2].Position) / 2;
        return new(MathF.Round(at.X, 1), MathF.Round(at.Y, 1));
    }

    [Fact]
    public void Tracks_queues_and_fades() {
        var graphic = Show(Arm(), "raise");
        Assert.True(graphic.IsReady);
        Assert.Equal(new(30, 0), Hand(graphic));
        graphic.Step(1.25f);                            // loops
        // Time is not wrapped when an animation loops: it counts on to 1.25 while End stays 1.
        Assert.Equal((1.25, true, 1f), (graphic.GetEntry(0)!.Time, graphic.GetEntry(0)!.Loops, graphic.GetEntry(0)!.End));
        graphic.Play(1, "bend", false);
        // Exactly at its end a looping animation still shows its last key, 90 degrees, and not the
        // first one again.
        graphic.GetEntry(0)!.Time = 1;
        Assert.Equal(new(-10, 20), Hand(graphic));      // the upper arm points up, the lower one to the left
        graphic.Clear(1);
        Assert.Equal(new(-10, 20), Hand(graphic));      // nobody has moved it back
        Assert.Null(graphic.Play(0, "no such animation", true));

        graphic.Reset();
        graphic.SetFade("raise", "rest", 0.5f);
        graphic.GetEntry(0)!.Time = 0.75f;
        // The wait counts from the end of the running loop: 1 + 0.25 = 1.25 s. After the next step
        // the time is 1.15 s, so "raise" is still on.
        var rest = graphic.Queue(0, "rest", true, 0.25f)!;
        graphic.Step(0.4f);
        Assert.Equal("raise", graphic.GetEntry(0)!.Animation);
        graphic.Step(0.2f);                             // 1.35 s: since 0.1 s
        Assert.Equal((rest, 0.5f), (graphic.GetEntry(0), rest.Fade));
        Assert.Equal(0.1f, rest.Time, 0.001f);
        // "raise" loops on beneath the fade: 1.5 s is 0.5 s into its second round, which is 45
        // degrees. "rest" is 0.25 s into a fade of 0.5 s, so 22.5 degrees are left.
        graphic.Step(0.15f);                            // half way from 45 degrees
        Assert.Equal(30 * MathF.Sin(22.5f * MathF.PI / 180), Hand(graphic).Y, 0.1f);
        graphic.Step(0.3f);
        Assert.Equal(new(30, 0), Hand(graphic));
    }

    // "bend" moves only the lower bone and "rest" only the upper one. Three steps of 0.2 s go past
    // the fade of 0.5 s, after which the lower bone must be back at its own place.
    [Theory]
    [InlineData(0.5f, 30, 0)]
    [InlineData(0, 20, 10)]                             // without a fade nobody moves it back
    public void After_a_fade_what_only_the_earlier_animation_moved_is_at_rest(float fade, float x, float y) {
        var graphic = Show(Arm(), "bend");
        Assert.Equal(new(20, 10), Hand(graphic));
        graphic.SetFade("bend", "rest", fade);
        graphic.Play(0, "rest", true);
        for (int i = 0; i < 3; i++) {
            graphic.Step(0.2f);
            graphic.Draw();
        }
        Assert.Equal(new(x, y), Hand(graphic));
    }

    [Fact]
    public void A_fade_into_a_fade_does_not_jump() {
        var graphic = Show(Arm(), "raise");
        graphic.SetFade("raise", "rest", 1);
        graphic.SetFade("rest", "raise", 1);
        // Just short of the end, so that the two tiny steps do not take "raise" into its next
        // round, where the arm would be down.
        graphic.GetEntry(0)!.Time = 0.998;
        graphic.Play(0, "rest", false);
        graphic.Step(0.0005f);
        var before = Hand(graphic);                     // almost upright
        Assert.True(before.Y > 29);
        // The new "raise" begins at 0 degrees, as does "rest", so only the first entry still holds
        // the arm up. If the unfinished fade were dropped here, the hand would fall from 30 to
        // about 0.
        graphic.Play(0, "raise", false);
        graphic.Play(0, "rest", false);
        graphic.Step(0.0005f);
        Assert.Equal(before.Y, Hand(graphic).Y, 0.2f);
    }

    [Fact]
    public void Time_goes_on_by_itself_as_far_as_its_settings_let_it() {
        var graphic = Show(Arm(), "raise");
        App.RunFrames(30);
        Assert.Equal(0.5f, graphic.GetEntry(0)!.Time, 0.01f);
        graphic.Frozen = true;
        App.RunFrames(30);
        Assert.Equal(0.5f, graphic.GetEntry(0)!.Time, 0.01f);
        (graphic.Frozen, graphic.UpdateRate) = (false, 10);
        var seen = new HashSet<Vector3>();
        // 24 frames are 0.4 s, which at 10 updates a second gives 4 or 5 pictures. Time runs from
        // 0.5 to about 0.9 s, within one round, so no position comes twice.
        for (int i = 0; i < 24; i++) { App.RunFrames(1); seen.Add(graphic.Mesh.Vertices[^1].Position); }
        Assert.InRange(seen.Count, 4, 5);
        graphic.Still = PuppetStill.End;
        App.RunFrames(1);
        Assert.Equal(30, graphic.Mesh.Vertices[^4..].Average(static v => v.Position.Y), 0.01f);
        Assert.False(Show(null).IsReady);
        Assert.Null(Show(null).Play(0, "raise", true));
    }

    [Fact]
    public void Parts_change_their_sprites_and_the_rectangle_fits() {
        var graphic = Show(Arm(), "blink");
        Assert.Equal(8, graphic.Mesh.Vertices.Count);
        graphic.FitRect();
        Assert.Equal((new Vector2(40, 10), new Vector2(0, 0.5f)), (graphic.Rect.Size, graphic.Rect.Pivot));
        // The swap at 0.5 s names no sprite, so "B" disappears and only the four vertices of "A"
        // are left. The second step reaches 1.2 s, which is 0.2 s into the next round, and "B" has
        // to come back.
        graphic.Step(0.6f);
        graphic.Draw();
        Assert.Equal(4, graphic.Mesh.Vertices.Count);
        graphic.Step(0.6f);
        graphic.Draw();
        Assert.Equal(8, graphic.Mesh.Vertices.Count);
    }

    [Fact]
    public void A_half_transparent_figure_hides_its_own_joints() {
        var puppet = Arm();
        puppet.Bones[1].Position = new(10, 0);          // the blocks overlap
        var graphic = Show(puppet);
        Colour At(int x) {
            App.RunFrames(1);
            return Texture2D.CopyOf(RenderTexture.Screen).GetPixel(x, 50);
        }
        graphic.Colour = new(1, 1, 1, 0.5f);
        // The figure begins at x = 100: 105 is on the red block only, 115 where the blue one lies
        // over it. Drawn one by one at half strength, the blocks let red shine through there.
        Assert.True(At(115).R > 0.2f);
        Assert.Equal(graphic.Canvas!.Scale, 1);
        var display = graphic.SceneObject.Add<PuppetDisplay>();
        // With the display the figure is first put together opaque and then faded as a whole, so
        // the joint shows no red at all.
        Assert.Equal((0f, true), (At(115).R, At(115).B > 0.4f));
        Assert.True(At(105).R > 0.4f);
        display.Colour = new(0, 1, 1);
        Assert.Equal(0, At(105).R);
        display.Enabled = false;
        Assert.True(At(115).R > 0.2f);
    }
}

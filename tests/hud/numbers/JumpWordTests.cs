/*
 * Checks the words that appear over a target: where their letters stand, how long they last, which
 * lie in front and what happens when there are too many. Tests say words through the stage; Draw
 * lets time pass and returns the quads. Each test has a stage of its own, built in the
 * constructor. Letters are 20 x 40 pixels, and a metre at a distance of 10 is 50 pixels, from
 * which the expected places follow.
 */
using System.Numerics;
using Client.Hud;
using Engine;
using Engine.Scenes;
using Engine.Tests;

namespace Hud.Tests;

public sealed class JumpWordTests : EngineTest {
    const int Plain = WordStage.Plain, Icon = WordStage.Icon, Urgent = WordStage.Urgent, Still = WordStage.Still;

    readonly WordStage stage;

    public JumpWordTests() => stage = new();

    JumpWordHelper Helper => stage.Helper;
    Transform Target => stage.Target;

    public override void Dispose() {
        // The stage goes first, while the base that was set up before it still stands.
        stage.Dispose();
        base.Dispose();
    }

    bool Say(int style, string text, long uid = 0, Vector3? at = null, int priority = 0) => stage.Say(style, text, uid, at, priority);

    /// <summary>Left, bottom, right and top of each quad, back to front.</summary>
    List<Vector4> Draw(float seconds = 0.1f) {
        // OnDraw starts the jobs, so the vertices are read after FinishDraw has returned.
        Helper.OnDraw(seconds);
        Helper.FinishDraw();
        var all = new List<Vector4>();
        for (int i = 0; i < Helper.QuadCount; i++) {
            var (a, b) = (Helper.Vertices[4 * i], Helper.Vertices[4 * i + 2]);
            all.Add(new(MathF.Round(a.X, 3), MathF.Round(a.Y, 3), MathF.Round(b.X, 3), MathF.Round(b.Y, 3)));
        }
        return all;
    }

    [Fact]
    public void Letters_stand_side_by_side_over_their_target() {
        Target.Position = new(1, 2, 10);
        Say(Plain, "12");
        // 1 m to the right and 2 m up give a middle of (50, 100); two letters of 20 reach from 30
        // to 70.
        Assert.Equal([new(30, 80, 50, 120), new(50, 80, 70, 120)], Draw());
        Target.Position = new(-1, 2, 10);
        Assert.Equal(new(-70, 80, -50, 120), Draw()[0]);
        Target.SceneObject.Active = false;              // it stays where the target was last, also when that has gone back to its pool
        Target.Position = new(5, 2, 10);
        Assert.Equal(new(-70, 80, -50, 120), Draw()[0]);
        Target.SceneObject.Active = true;               // for somebody else
        Assert.Equal(new(-70, 80, -50, 120), Draw()[0]);
        Target.SceneObject.DestroyNow();
        Assert.Equal(new(-70, 80, -50, 120), Draw()[0]);
        Assert.Empty(Draw(1));
        Assert.Equal(0, Helper.Count);
    }

    [Theory]
    [InlineData("12345678901234567890", 16)]            // as many as a word can have
    [InlineData("1未2", 2)]                             // what the font lacks is left out
    [InlineData("未命中", 0)]
    [InlineData("", 0)]
    public void Awkward_texts_show_what_they_can(string text, int letters) {
        Assert.True(Say(Plain, text));
        Assert.Equal(letters, Draw().Count);
    }

    [Theory]
    [InlineData(-10, false), InlineData(0.1f, false), InlineData(0, true), InlineData(10, true)]
    public void Nothing_is_seen_behind_the_eye_or_inside_a_head(float ahead, bool isSeen) {
        Say(Still, "1", at: new(0, 0, ahead));
        var quad = Assert.Single(Draw());
        // A hidden word keeps its quad but shrinks, so the width is measured and not the number of
        // quads.
        Assert.Equal(isSeen, quad.Z - quad.X > 1);
    }

    [Fact]
    public void Sizes_can_be_held_in_what_can_be_read() {
        Say(Still, "1");
        HUD_DisplayMgr.singleton.SetHUDGlobalScale(0.3f, 30);
        // A letter of 20 x 0.3 is 6 wide. With the range on, the size is held between 0.8 and 1.5
        // times the letter, which gives 16 and 30.
        Assert.Equal(6, Width(), 3);
        HUD_JumpWordMgr.SetJumpWordScaleRangeState(true);
        Assert.Equal(16, Width(), 3);
        HUD_DisplayMgr.singleton.SetHUDGlobalScale(50, 0.02f);
        Assert.Equal(30, Width(), 3);

        float Width() => Draw(0.01f)[0] is var quad ? quad.Z - quad.X : 0;
    }

    [Fact]
    public void What_matters_more_and_what_is_newer_lies_in_front() {
        Say(Urgent, "1", at: new(3, 0, 10));
        Say(Still, "1", at: new(0, 0, 10), priority: 5);
        Say(Still, "1", at: new(1, 0, 10));
        Say(Still, "1", at: new(2, 0, 10));
        Target.Position = new(3, 0, 10);
        // These are the places 1, 2, 0 and 3 at 50 pixels a metre: equal words in the order in
        // which they were said, then priority 5, then the urgent style, although it was said
        // first.
        Assert.Equal([50, 100, 0, 150], Draw().Select(static q => (q.X + q.Z) / 2));
    }

    [Fact]
    public void A_word_with_a_number_takes_the_place_of_the_last_one() {
        for (int i = 0; i < 3; i++) Say(Plain, "1");
        Say(Icon, "1", uid: 7);
        Say(Plain, "1");
        // A word with a picture counts twice: 3 + 2 + 1 = 6.
        Assert.Equal(6, Helper.Count);
        Say(Icon, "123", uid: 7);                       // picture and text
        Assert.Equal((6, 8), (Helper.Count, Draw().Count));
        Say(Plain, "12", uid: 7);                       // now without a picture
        // Count is read before time passes: four plain words and the new one. After 0.1 + 0.95 s
        // the four are over, while the replacing word, whose time began anew, still shows its 2
        // letters; the 4 makes up for the others.
        Assert.Equal((5, 6), (Helper.Count, Draw(0.95f).Count + 4));
        Say(Plain, "1", uid: 7);
        Assert.Equal(1, Helper.Count);
        Draw(1.1f);
        Say(Plain, "1", uid: 7);                        // it was over: this is a new one
        Assert.Single(Draw());
    }

    [Fact]
    public void Of_ten_thousand_those_that_matter_are_shown() {
        for (int i = 0; i < 10_000; i++) Assert.Equal(i < 5000, Say(Still, "1234"));
        // 5,000 words want 20,000 quads. 16,380 quads have 65,520 vertices, and another word of
        // four letters would make 65,536.
        Assert.Equal(16380, Draw(0).Count);             // what one mesh holds
        // The store is full, yet these words are let in at the cost of less important ones, so
        // Count stays at 5,000.
        for (int i = 0; i < 10; i++) Assert.True(Say(Icon, "1"));
        Assert.True(Say(Urgent, "12345"));
        Assert.Equal(5000, Helper.Count);
        Target.Position = new(0, 5, 10);
        // The raised target lifts these words above the rest: ten pictures, ten letters and the
        // five of the urgent word make 25, so none was crowded out.
        Assert.Equal(25, Draw(0).Count(static q => q.Y > 100));
        Draw(2);
        Assert.Equal(0, Helper.Count);
    }

    [Fact]
    public void An_unknown_style_is_told_and_nothing_happens_without_data() {
        Assert.False(Say(999, "1"));
        Assert.Equal("JumpWord Not Found: WordStyleId: 999", TakeError());
        Say(Plain, "1");
        Helper.OnDraw(0.1f);                            // its jobs are on their way
        // Uninit comes between OnDraw and FinishDraw and has to cope with jobs that were started
        // and not yet finished.
        stage.Words.Uninit();
        Assert.False(Say(Plain, "1"));
        stage.Words.StartCalcHUDMeshData();
        stage.Words.FinishCalcHUDMeshData();
    }

    [Fact]
    public void Frames_make_no_garbage() {
        // Made once, outside the measured part, so that the request itself does not count.
        var request = new AddDrawData { type = 1, styleId = Icon, contentStr = "123", originWorldPos = new(0, 0, 10), entity = Target };
        Assert.Equal(0, LeastAllocated(() => {
            for (int i = 0; i < 50; i++) stage.Words.AddDraw(request);
            Helper.OnDraw(0.3f);
            Helper.FinishDraw();
        }));
    }
}

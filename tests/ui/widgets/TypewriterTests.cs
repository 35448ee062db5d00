/*
 * Checks text that writes itself out on a label over several frames: lines chained one after
 * another, text that is set late, and pauses. The constructor puts the label and its
 * TypewriterController on one scene object and runs a frame. The tests then step the frames
 * themselves and compare the label's count of visible characters with the ends noted in told.
 */
using Client.UI;
using Engine;
using Engine.Scenes;
using Engine.Tests;
using Engine.UI;

namespace Client.Tests;

public sealed class TypewriterTests : EngineTest {
    readonly Label label;
    readonly TypewriterController writer;
    readonly List<string> told = [];

    public TypewriterTests() {
        label = new SceneObject("text", Mouse.NewCanvas().Transform).Add<Label>();
        writer = label.SceneObject.Add<TypewriterController>();
        App.RunFrames(1);
    }

    void RunUntilDone() { for (int i = 0; i < 300 && !writer.IsCompleted(); i++) App.RunFrames(1); }

    [Fact]
    public void A_dialogue_goes_on_from_the_end_of_each_line() {
        string[] lines = ["Morning.", "", "The boat is in."];
        int next = 0;
        // Say is both the first call and the callback for a line's end, so three lines give 1 + 3
        // = 4 entries. The empty line must report its end too, or the chain would stop at two.
        void Say() {
            told.Add("end");
            if (next < lines.Length) writer.Play(lines[next++], 100, Say);
        }
        Say();
        Assert.True(writer.IsTyping());
        App.RunFrames(2);
        Assert.InRange(label.VisibleCharacters, 0, 7);
        for (int i = 0; i < 300 && told.Count < 4; i++) App.RunFrames(1);
        Assert.Equal((4, "The boat is in.", true), (told.Count, label.Text, writer.IsCompleted()));
    }

    [Fact]
    public void A_text_that_comes_after_its_panel_writes_itself_then() {
        var late = new SceneObject("late", label.Transform).Add<Label>();
        late.SceneObject.Add<UITextWriter>().useTime = 0.1f;
        App.RunFrames(3);
        late.Text = "Hello";
        App.RunFrames(1);
        Assert.InRange(late.VisibleCharacters, 0, 1);
        App.RunFrames(60);
        Assert.True(late.VisibleCharacters >= 5);
    }

    [Fact]
    public void A_pause_ends_the_wait_and_the_text_goes_on_later() {
        writer.Play("One two three", 50, () => told.Add("end"));
        App.RunFrames(2);
        writer.Pause(true);
        // Pausing again must not report the end a second time.
        writer.Pause(true);
        Assert.Single(told);
        int seen = label.VisibleCharacters;
        App.RunFrames(5);
        Assert.Equal(seen, label.VisibleCharacters);
        // Text set during the pause is written once the pause is over, and no second end is told.
        writer.SetText("On");
        writer.Pause(false);
        RunUntilDone();
        Assert.Single(told);
        writer.SetText("All of this is seen at once");
        Assert.True(label.VisibleCharacters >= label.CharacterCount);
    }
}

/*
 * Checks how rows of a list come in one batch after another, and that none is left hidden when
 * this is cut short. The constructor makes eight children ahead, each with a Recorder that writes
 * play, reset and finish with its number into one shared log. A test starts an entry, runs frames
 * until something shows in the log, and takes the log to compare it. A reset hides a row until a
 * play or finish, so the later tests look at the last call for every child.
 */
using System.Numerics;
using Client.UI;
using Engine;
using Engine.Scenes;
using Engine.Tests;
using Engine.UI;

namespace Client.Tests;

public class LoopListEntryTests : EngineTest {
    const float Delay = 0.03f, Interval = 0.02f;

    /// <summary>
    /// Stands in the place of a real animation: it only logs, so order and time come from the list
    /// alone.
    /// </summary>
    sealed class Recorder(int number, List<string> calls) : UIAnimTrigger {
        /// <summary>
        /// Called from within Finish, which lets a test change the list while it is still ending
        /// its animations.
        /// </summary>
        public Action? Ended;
        public override void Play() => calls.Add($"play {number}");
        public override void Reset() => calls.Add($"reset {number}");
        public override void Finish() {
            calls.Add($"finish {number}");
            Ended?.Invoke();
        }
    }

    readonly List<string> calls = [];
    readonly ScrollRig rig;
    readonly LoopList list;

    public LoopListEntryTests() {
        rig = new();
        list = rig.Add<LoopList>();
        (list.defaultSize, list.scrollBufferSize) = (new(300, 50), default);
        (list.m_LoopGridAnimationDelay, list.m_LoopGridAnimationInterval, list.m_LoopGridAnimationCount, list.m_AnimFinishTime) = (Delay, Interval, 3, 0.02f);
        for (int i = 0; i < 8; i++) {
            var child = new SceneObject("child").Add<UIRect>();
            child.Size = new(300, 50);
            child.SceneObject.Add<UIAnimationCommonTrigger>().TriggerList.Add(new Recorder(i, calls) { triggerType = CommonTriggerType.OnLoopGrid });
            // The place must be added before SetChild can fill it.
            list.AddChild();
            list.SetChild(i, child.SceneObject);
        }
        // The result is the number of the child for a cell, and -1 leaves the cell without one.
        list.renderFunc = static cell => cell == 4 || cell > 7 ? -1 : cell;     // scripts have nothing for the fifth
    }

    /// <summary>
    /// Empties the log as well, so that the next look finds only what came after.
    /// </summary>
    List<string> Take() {
        var taken = calls.ToList();
        calls.Clear();
        return taken;
    }

    /// <summary>
    /// Gives up without an error after 100000 frames, so that a list that never gets there does not
    /// hang the run. What was waited for has to be asserted separately.
    /// </summary>
    void Until(Func<bool> isSo) { for (int i = 0; i < 100000 && !isSo(); i++) App.RunFrames(1); }

    [Fact]
    public void Cells_come_in_by_batches_and_the_player_waits() {
        list.SetItemNum(8);
        App.RunFrames(1);
        double start = Time.Game;
        list.PlayAnim(CommonTriggerType.OnLoopGrid);
        // All rows are reset in the same call, before any frame runs, so none flashes up at its
        // place before its turn.
        Assert.Equal(["reset 0", "reset 1", "reset 2", "reset 3", "reset 5", "reset 6", "reset 7"], Take());
        Assert.False(rig.Scroll.Enabled);
        list.ScrollToView(7, 0);
        // Three rows make a batch. The fifth cell has no child and takes no place in it, so the
        // second batch is 3, 5 and 6.
        var batches = new[] {
            ("play 0 play 1 play 2", Delay),
            ("play 3 play 5 play 6", Delay + Interval),
            ("play 7", Delay + 2 * Interval)
        };
        foreach (var (batch, after) in batches) {
            Until(() => calls.Count > 0);
            Assert.Equal(batch, string.Join(" ", Take()));
            // Only the lower bound is checked, as a batch starts with the first frame after its
            // time.
            Assert.True(Time.Game - start >= after);
        }
        Until(() => rig.Scroll.Enabled);
        // An entry that runs to its end calls no finish.
        Assert.Empty(Take());

        list.PlayAnim(CommonTriggerType.OnLoopGrid);
        Until(() => calls.Contains("play 0"));
        Take();
        list.SetItemNum(2);                             // in the middle of it
        // No frame has run since, so cutting the entry short gives the scroll view back at once.
        Assert.True(rig.Scroll.Enabled);
        // The old rows are finished before the new ones are set up, so these seven calls come
        // first, also for rows that had not been played yet.
        Assert.Equal(["finish 0", "finish 1", "finish 2", "finish 3", "finish 5", "finish 6", "finish 7"], Take().Take(7));
    }

    [Fact]
    public void Who_hears_that_a_row_has_come_in_may_fill_the_list_anew() {
        list.SetItemNum(8);
        App.RunFrames(1);
        list.PlayAnim(CommonTriggerType.OnLoopGrid);
        ((Recorder)rig.Content.Child(2).SceneObject.Get<UIAnimationCommonTrigger>()!.TriggerList[0]).Ended = () => list.SetItemNum(8);
        list.SetItemNum(8);
        App.RunFrames(1);
        Assert.Equal(7, list.GetEndItemIndex());
    }

    [Fact]
    public void A_list_plays_by_itself_when_all_children_are_there() {
        list.Clear();
        // Switched off while the animation is set, so that the list starts with it when it is
        // enabled.
        list.Enabled = false;
        (list.m_IsOpenLoopGridAnimation, list.m_LoopGridAnimationDelay) = (true, 0);
        list.renderFunc = cell => {
            list.AddChild();
            var child = new SceneObject("child").Add<UIRect>();
            child.Size = new(300, 50);
            child.SceneObject.Add<UIAnimationCommonTrigger>().TriggerList.Add(new Recorder(cell, calls) { triggerType = CommonTriggerType.OnLoopGrid });
            list.SetChild(cell, child.SceneObject);
            return cell;
        };
        list.Enabled = true;
        App.RunFrames(1);
        // The content stays invisible as long as there are no rows, and becomes visible once they
        // come in.
        Assert.Equal(0, rig.Content.SceneObject.Get<UIGroup>()!.Alpha);
        Take();
        list.SetItemNum(3);
        Until(() => calls.Contains("play 2"));
        Assert.Equal(1, rig.Content.SceneObject.Get<UIGroup>()!.Alpha);
        Assert.Equal(["play 0", "play 1", "play 2"], calls.Where(static call => call.StartsWith("play")));
        // Closing the list must not leave the scroll view locked.
        list.SceneObject.Active = false;
        Assert.True(rig.Scroll.Enabled);
    }

    [Theory, InlineData(0), InlineData(1), InlineData(2)]
    public void Rows_are_seen_after_the_list_was_closed_while_they_came_in(int frames) {
        list.m_IsOpenLoopGridAnimation = true;
        list.renderFunc = static cell => cell < 8 ? cell : -1;
        list.SceneObject.Active = false;
        // With 4 rows and then 30 the list is closed after no, one or two frames, each a different
        // point of the entry.
        foreach (int count in new[] { 4, 30 }) {        // more than before, but no new children
            list.SceneObject.Active = true;
            list.SetItemNum(count);
            App.RunFrames(frames);
            list.SceneObject.Active = false;
        }
        list.SceneObject.Active = true;
        list.SetItemNum(60);
        double start = Time.Game;
        Until(() => Time.Game - start > 1);
        // A last call of reset would mean a row that is still hidden. A child without any call
        // passes, as it was never hidden.
        for (int i = 0; i < 8; i++) Assert.NotEqual($"reset {i}", calls.FindLast(call => call.EndsWith($" {i}")));
    }

    [Fact]
    public void Rows_come_in_by_themselves_however_many_there_are_this_time() {
        list.m_IsOpenLoopGridAnimation = true;
        // Cells 8 apart share a child, so with 60 rows the list still has only the eight.
        list.renderFunc = static cell => cell % 8;
        foreach (int count in new[] { 4, 60 }) {        // of which only eight have a child
            list.SceneObject.Active = false;
            // Drops the calls of the round before, so that "play 3" can only come from this one.
            Take();
            list.SceneObject.Active = true;
            list.SetItemNum(count);
            // Row 3 belongs to the second batch, so this also shows that the entry goes on after
            // the first.
            for (int frames = 0; frames < 1000 && !calls.Contains("play 3"); frames++) App.RunFrames(1);
            Assert.Contains("play 3", calls);
        }
    }

    [Fact]
    public void No_row_stays_faint_when_the_list_glides_while_they_come_in() {
        // A queue hands out the child that has been free longest, which changes the pairs of cell
        // and child from round to round.
        var free = new Queue<int>(Enumerable.Range(0, 8));              // so that another one is left over each time
        var shown = new Dictionary<int, int>();
        rig.View.Size = new(300, 350);                  // at its end one child is left over
        list.renderFunc = cell => free.TryDequeue(out int child) ? shown[cell] = child : -1;
        list.recoverFunc = cell => { if (shown.Remove(cell, out int child)) free.Enqueue(child); };
        (list.m_AutoScrollDuration, list.m_LoopGridAnimationInterval) = (0.3f, 0.2f);
        list.SetItemNum(60);
        for (int target = 10; target < 30; target++) {
            list.ScrollToView(0, 0);
            App.RunFrames(2, 0.02f);
            list.PlayAnim(CommonTriggerType.OnLoopGrid);
            list.StartAutoScroll(target, null);
            for (int frames = 0; frames < 1000 && !(rig.Scroll.Enabled && !list.IsAutoScrolling()); frames++) App.RunFrames(1, 0.02f);
            // Another second for batches that are still due.
            App.RunFrames(50, 0.02f);
            for (int i = 0; i < 8; i++) Assert.NotEqual($"reset {i}", calls.FindLast(call => call.EndsWith($" {i}")));
        }
        // Makes sure that a child was really left over, without which the test would not reach the
        // case it is for.
        Assert.NotEmpty(free);
    }
}

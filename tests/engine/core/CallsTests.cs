/*
 * Checks the helpers that call delegates on behalf of the engine: a failing listener is logged and
 * passed over, a failing or silent hook gives the fallback, and an answer that asks again waits
 * for a later turn.
 */
namespace Engine.Tests;

public class CallsTests : EngineTest {
    event Action<int>? Happened;

    [Fact]
    public void A_listener_that_fails_keeps_nobody_else_from_hearing() {
        var heard = new List<int>();
        Happened += static _ => throw new InvalidOperationException("mine");
        Happened += heard.Add;
        // This listener says it has ended, so it must be skipped; if it were called, -7 and -8
        // would turn up in the list.
        Happened += new Ended(heard).Hear;
        Happened.Tell(7);
        Happened.Each(one => one(8), "With eight: ");
        Assert.Equal([7, 8], heard);
        Assert.Single(Errors, static e => e.Contains("With eight: mine"));
        // Takes both expected errors out, or the base class would fail the test when it is
        // disposed.
        Assert.Equal(2, Errors.RemoveAll(static e => e.Contains("mine")));
    }

    [Fact]
    public void A_hook_that_fails_or_knows_nothing_leaves_the_answer_to_the_caller() {
        Func<int, string?>? hook = null;
        Assert.Equal("-", hook.Ask(1, "-"));
        hook = static n => n == 0 ? throw new InvalidOperationException("mine") : n == 1 ? null : "two";
        Assert.Equal(("-", "-", "two"), (hook.Ask(0, "-"), hook.Ask(1, "-"), hook.Ask(2, "-")));
        Assert.Contains("mine", TakeError());
    }

    [Fact]
    public void Whoever_asks_again_within_an_answer_is_answered_in_the_next_turn() {
        int answers = 0;
        Ask();
        Assert.Equal(1, answers);
        App.RunFrames(3);
        Assert.InRange(answers, 3, 4);

        // Each answer asks anew, so answering on the spot would recurse without end.
        void Ask() => new Action<bool>(_ => { answers++; Ask(); }).Answer(false);
    }

    sealed class Ended(List<int> heard) : ICanEnd {
        public bool HasEnded => true;
        public void Hear(int value) => heard.Add(-value);
    }
}

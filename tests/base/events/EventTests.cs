/*
 * Checks the order of handlers, changes during a dispatch and the reuse of arguments on the static
 * GlobalEventManager, and once on a dispatcher of its own. The constructor starts the bus and maps
 * type 1 to Message, and Dispose stops it again. On registers a handler that logs its name in seen
 * and then runs an optional action. Dispatch clears that log, fires type 1 and returns the names
 * as one string, which shows who ran and in what order.
 */
using Engine.Tests;
using GlobalEvent;

namespace Base.Tests;

public sealed class EventTests : EngineTest {
    /// <summary>
    /// EventType must match the key of the type mapping. Init takes in only an int; a value of
    /// another type leaves 0.
    /// </summary>
    sealed class Message : GlobalEventArgBase {
        public int Number;
        public override int EventType => 1;
        public override void Init<T>(T value) => Number = value is int number ? number : 0;
    }

    readonly List<string> seen = [];

    public EventTests() {
        GlobalEventManager.Init(8);
        GlobalEventManager.SetTypeMapping(new() { [1] = typeof(Message) });
    }

    public override void Dispose() {
        GlobalEventManager.UnInit();
        base.Dispose();
    }

    /// <summary>
    /// The name is logged before the action runs, so a handler whose action throws still shows up.
    /// The result is null while the bus is stopped.
    /// </summary>
    IEventHandler? On(string name, Action? then = null, bool first = false) =>
        GlobalEventManager.RegisterEvent(1, _ => { seen.Add(name); then?.Invoke(); }, first);

    string Dispatch() {
        seen.Clear();
        GlobalEventManager.DispatchEvent(1);
        return string.Join(" ", seen);
    }

    [Fact]
    public void One_handler_may_hear_several_events() {
        var events = new GlobalEventDispatcher<object>();
        var both = new QorvEventHandler<object>(_ => seen.Add("both"));
        string Hear(int type) {
            seen.Clear();
            events.DispatchEvent(type, null);
            return string.Join(" ", seen);
        }
        for (int round = 0; round < 2; round++) {
            // Type 2 is registered twice with the same handler, which must still be heard once.
            // Leaving type 1 must not touch type 2.
            foreach (int type in (ReadOnlySpan<int>)[1, 2, 2]) events.RegisterEvent(type, both, false);
            events.RegisterEvent(2, new QorvEventHandler<object>(_ => seen.Add("other")), false);
            Assert.Equal(("both", "both other"), (Hear(1), Hear(2)));
            events.UnregisterEvent(1, both);
            Assert.Equal(("", "both other"), (Hear(1), Hear(2)));
            events.UnregisterEvent(2, both);
            Assert.Equal("other", Hear(2));
            // The second round gives the same handler object to a new dispatcher, which fails if
            // the first round left something behind in it.
            events = new();
        }
    }

    [Fact]
    public void Handlers_run_in_order() {
        On("a");
        On("b");
        On("first", first: true);
        Assert.Equal("first a b", Dispatch());
    }

    [Fact]
    public void Handlers_may_come_and_go_while_they_run() {
        // UnregisterEvent sets the variable it is given to null. So a removes itself, b removes c
        // before its turn, and in the second dispatch b passes a null, which must do no harm. A
        // handler added at the end still runs in the same dispatch.
        IEventHandler? a = null, c = null;
        a = On("a", () => GlobalEventManager.UnregisterEvent(1, ref a));
        On("b", () => GlobalEventManager.UnregisterEvent(1, ref c));
        c = On("c");
        bool added = false;
        On("d", () => { if (!added) { added = true; On("late"); } });
        Assert.Equal("a b d late", Dispatch());
        Assert.Null(a);
        Assert.Equal("b d late", Dispatch());
    }

    [Fact]
    public void A_handler_put_first_by_another_does_not_make_that_one_run_again() {
        // Putting one in front moves a from the first place to the second, so a walk by plain
        // index would meet it twice. The new one waits for the next dispatch.
        bool added = false;
        On("a", () => { if (!added) { added = true; On("first", first: true); } });
        On("b");
        Assert.Equal("a b", Dispatch());
        Assert.Equal("first a b", Dispatch());
    }

    [Fact]
    public void An_event_inside_itself_is_an_error_of_that_handler_only() {
        On("a", () => GlobalEventManager.DispatchEvent(1));
        On("b");
        Assert.Equal("a b", Dispatch());
        Assert.StartsWith("EntityEventComponnet.DispatchEvent error: Fatal Error! DispatchEvent EventType:1 Loop!, \nstack: ", TakeError());
        // The error must not leave the event marked as running, or this second dispatch would
        // reach nobody.
        Assert.Equal("a b", Dispatch());
        TakeError();
    }

    [Fact]
    public void Arguments_are_used_again() {
        int received = 0;
        GlobalEventManager.RegisterEvent(1, arg => received = ((Message)arg!).Number);
        var message = GlobalEventManager.GetReuseArg(1)!;
        message.Init(7);
        // Dispatching gives the message back for reuse. It may not be sent again until GetReuseArg
        // hands it out, which happens once; the next call gets another object.
        GlobalEventManager.DispatchEvent(message);
        Assert.Equal(7, received);
        Assert.Throws<Exception>(() => GlobalEventManager.DispatchEvent(message));
        Assert.Same(message, GlobalEventManager.GetReuseArg(1));
        Assert.NotSame(message, GlobalEventManager.GetReuseArg(1));
        Assert.Null(GlobalEventManager.GetReuseArg(2));
        GlobalEventManager.DispatchEvent(null);
    }

    [Fact]
    public void A_stopped_bus_is_silent_and_starts_empty() {
        var handler = On("a");
        GlobalEventManager.UnInit();
        Assert.Equal("", Dispatch());
        Assert.Null(On("b"));
        Assert.Null(GlobalEventManager.GetReuseArg(1));
        GlobalEventManager.UnregisterEvent(1, ref handler);
        Assert.Null(handler);
        GlobalEventManager.Init(8);
        // The handler from before the stop is gone, but the type mapping has survived, as the
        // argument below shows.
        Assert.Equal("", Dispatch());
        Assert.NotNull(GlobalEventManager.GetReuseArg(1));
    }
}

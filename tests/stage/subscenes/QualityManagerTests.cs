/*
 * Checks QualityManager, which loads a group of resources for each listener and tells the
 * listeners of a new level once the groups are there. Files arrive only when a test calls
 * files.Deliver, and Deliver(1) lets one through, so the states between request and arrival can be
 * examined. Each Listener notes what it is told, "+a1" for its registration and "a1" for a change,
 * and Heard returns these notes and empties the list.
 */
using Engine.Tests;
using Vexmoor;
using Vexmoor.CustomScene.Runtime;
using Vexmoor.CustomScene.Runtime.ResourceManagement;

namespace Stage.Tests;

public sealed class QualityManagerTests : EngineTest {
    readonly LevelFiles files = new("", 1);
    readonly QualityManager manager = new();
    readonly List<string> heard = [];

    public QualityManagerTests() => ResMgr.Instance.Init(files);

    /// <summary>
    /// The manager has to give back its groups first, or the files would not be empty.
    /// </summary>
    public override void Dispose() {
        manager.Dispose();
        Assert.True(files.IsEmpty);
        ResMgr.Instance.Init(null);
        base.Dispose();
    }

    /// <summary>Needs one resource of its own at each level.</summary>
    sealed class Listener(QualityManagerTests test, string name) : IQualityListener {
        /// <summary>
        /// Runs once, inside the next call that the listener gets.
        /// </summary>
        public Action? OnNext;

        public SubsceneResourceGroup GetQualityResources(int quality) {
            var group = new SubsceneResourceGroup();
            group.AddResource(name + quality, EVexaResType.Asset);
            return group;
        }

        public void OnQualityListenerRegistered(int quality, SubsceneResourceGroup? group) => Hear("+", quality, group);
        public void ApplyQualityResources(int quality, SubsceneResourceGroup group) => Hear("", quality, group);

        void Hear(string how, int quality, SubsceneResourceGroup? group) {
            test.heard.Add(how + name + quality);
            // At -1 there is no level yet and the group may be null; from 0 on its resource must
            // have been loaded before the call.
            if (quality >= 0) Assert.NotNull(group!.GetResource(name + quality));
            var next = OnNext;
            // Cleared before it is invoked, so a listener that is called again from inside it
            // doesn't run it twice.
            OnNext = null;
            next?.Invoke();
        }
    }

    string Heard() {
        string all = string.Join(" ", heard);
        heard.Clear();
        return all;
    }

    [Fact]
    public void All_change_together_when_the_last_has_what_it_needs() {
        var (a, b) = (new Listener(this, "a"), new Listener(this, "b"));
        manager.RegisterQualityListener(a);
        Assert.Equal("+a-1", Heard());
        manager.ChangeQuality(1);
        // This doesn't call off the load of level 1, as the a1 below shows.
        manager.ChangeQuality(-1);
        manager.RegisterQualityListener(b);             // it isn't waited for
        files.Deliver(1);
        Assert.Equal("a1", Heard());
        files.Deliver();
        Assert.Equal("+b1", Heard());
        manager.ChangeQuality(2);
        files.Deliver(1);
        Assert.Equal(("", 1, 2), (Heard(), manager.Quality, manager.LoadingQuality));
        manager.ChangeQuality(3);                       // nobody sees the second level
        files.Deliver(1);
        // Only b was still missing its file, so its leaving completes the change at once, without
        // another delivery.
        manager.UnregisterQualityListener(b);           // the last one that was waited for
        Assert.Equal(("a3", 3, -1), (Heard(), manager.Quality, manager.LoadingQuality));
        Assert.Equal(1, files.Handles);
    }

    [Fact]
    public void Whoever_came_during_a_change_that_was_called_off_gets_the_old_level() {
        manager.ChangeQuality(0);
        manager.ChangeQuality(2);
        Assert.Equal(2, manager.Quality);               // nobody was there to wait for
        manager.RegisterQualityListener(new Listener(this, "a"));
        files.Deliver();
        // Level 1 is given up before any of it has arrived. Listener a still has level 2 and hears
        // nothing more, while b is registered with level 2 straight away.
        manager.ChangeQuality(1);
        manager.RegisterQualityListener(new Listener(this, "b"));
        manager.ChangeQuality(2);
        files.Deliver();
        Assert.Equal(("+a2 +b2", 2), (Heard(), files.Handles));
    }

    [Fact]
    public void What_has_become_something_else_comes_like_another_level() {
        // There is no level to renew yet, and the manager must remain usable.
        manager.Renew();
        manager.ChangeQuality(1);
        var a = new Listener(this, "a");
        manager.RegisterQualityListener(a);
        files.Deliver();
        manager.Renew();
        manager.ChangeQuality(1);                       // doesn't end it
        Assert.Equal("+a1", Heard());
        files.Deliver();
        Assert.Equal("a1", Heard());
        manager.ChangeQuality(2);
        manager.Renew();                                // what is on its way is old already
        // These are a1, a1 again, a2 and a2 again: the renewal asks for the coming level a second
        // time.
        Assert.Equal(4, files.Asked.Count);
        manager.ChangeQuality(1);                       // so is what is there
        files.Deliver();
        Assert.Equal("a1", Heard());
        // Renewing from inside the call loads and applies level 2 once more, and the first load of
        // it must not stay behind as a second handle.
        a.OnNext = manager.Renew;
        manager.ChangeQuality(2);
        files.Deliver();
        Assert.Equal(("a2 a2", 1), (Heard(), files.Handles));
    }

    [Fact]
    public void In_turns_one_changes_after_the_other_once_all_can() {
        var (a, b, c) = (new Listener(this, "a"), new Listener(this, "b"), new Listener(this, "c"));
        manager.ChangeQuality(1);
        foreach (var one in (Listener[])[a, b]) manager.RegisterQualityListener(one);
        files.Deliver();
        heard.Clear();
        manager.RenewInTurns();
        // However many updates run, nobody is served before the files have come.
        for (int i = 0; i < 100; i++) manager.Update(mayServe: true);
        manager.RegisterQualityListener(c);             // who comes meanwhile has it at once
        files.Deliver(1);
        Assert.Equal("", Heard());
        files.Deliver();
        Assert.Equal("+c1", Heard());
        manager.Update(mayServe: false);
        Assert.Equal("", Heard());
        // With all files there, one such update serves one listener. Then b leaves before its
        // turn, which ends the round.
        manager.Update(mayServe: true);
        Assert.Equal("a1", Heard());
        manager.UnregisterQualityListener(b);
        for (int i = 0; i < 3; i++) manager.Update(mayServe: true);
        Assert.Equal(("", false, 1, -1), (Heard(), manager.IsInTurns, manager.Quality, manager.LoadingQuality));

        manager.RenewInTurns();                         // another level ends it, and everybody has that
        for (int i = 0; i < 100; i++) manager.Update(mayServe: true);
        files.Deliver();
        manager.Update(mayServe: true);
        // Here a has had its turn and c has not. The new level ends the round, so both go to level
        // 2 and c1 is never heard.
        manager.ChangeQuality(2);
        files.Deliver();
        manager.Update(mayServe: true);
        Assert.Equal(("a1 a2 c2", 2, 2), (Heard(), manager.Quality, files.Handles));
    }

    [Fact]
    public void Listeners_may_do_anything_while_they_are_served() {
        var (a, b, c, d) = (new Listener(this, "a"), new Listener(this, "b"), new Listener(this, "c"), new Listener(this, "d"));
        manager.ChangeQuality(0);
        foreach (var one in (Listener[])[a, b, c]) manager.RegisterQualityListener(one);
        files.Deliver();
        heard.Clear();
        // While a is told of level 1, b leaves and must not hear b1, d arrives, and another level
        // is chosen. Still c gets c1 next, and its exception must not stop what follows.
        a.OnNext = () => {
            manager.UnregisterQualityListener(b);
            manager.RegisterQualityListener(d);
            manager.ChangeQuality(2);
        };
        c.OnNext = static () => throw new InvalidOperationException("on purpose");
        manager.ChangeQuality(1);
        files.Deliver();
        Assert.Contains("on purpose", TakeError());
        Assert.StartsWith("a1 c1 ", string.Join(" ", heard));
        // Sorted, because only the start of the order is laid down. The three handles belong to
        // a2, c2 and d2.
        Assert.Equal("+d2 a1 a2 c1 c2", string.Join(" ", heard.Order(StringComparer.Ordinal)));
        Assert.Equal(3, files.Handles);
    }
}

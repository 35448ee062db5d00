/*
 * Checks that timers which carry data can be written to bytes and restored in another entity.
 * BackupTimers takes what is still pending, RestoreTimers sets it up again under the same ids, and
 * the Alarm contexts write their id and text into the talker's Heard list when they fire. Polling
 * the cluster is what lets time pass.
 */
using Kestrix.GameHost;

namespace GameHost.Tests.Entities;

public sealed class TimerContextTests : IDisposable {
    readonly TestCluster cluster = new();
    readonly GameServer town;

    public TimerContextTests() => town = cluster.Start();

    public void Dispose() => cluster.Dispose();

    /// <summary>
    /// A context whose stored type name the test damages, so that it can't be found when the timers
    /// are restored.
    /// </summary>
    sealed class Unknown : BaseTimerContext {
        public override byte[]? Serialize() => [1];
        public override void Deserialize(byte[]? data) { }
    }

    [Fact]
    public void Timers_with_data_move_with_their_entity() {
        var old = town.CreateEntity<Talker>("Talker");
        // The length of a backup without any timer, which the last test uses to see that none is
        // left.
        Assert.Equal(9, old.BackupTimers().Length);
        old.AddTimerContext(TimeSpan.FromMilliseconds(1), new Alarm { Text = "wake up" });
        old.AddTimerContext(TimeSpan.FromMilliseconds(1), new Alarm());
        old.AddTimerContext(TimeSpan.FromHours(1), new Alarm { Text = "much later" });
        old.AddRepeatTimerContext(TimeSpan.FromMilliseconds(5), new Alarm { Text = "again" });
        // Gets id 5 and is removed at once, so it may neither be backed up nor fire.
        old.RemoveTimerContext(old.AddTimerContext(TimeSpan.Zero, new Alarm { Text = "never" }));
        // Taken before any polling, so even the timers of one millisecond are still pending and
        // have not fired in the old entity.
        byte[] timers = old.BackupTimers();
        old.Destroy(false, EntityDestroyReason.MIGRATE);

        var moved = town.CreateEntity<Talker>("Talker");
        moved.AddRepeatTimerContext(TimeSpan.FromMilliseconds(1), new Alarm { Text = "replaced" }); // has the first one's id
        // Ids are kept, so the restored timer 1 takes the place of the one just added, and
        // "replaced" is not heard.
        moved.RestoreTimers(timers);
        // Five ids were given in the old entity. Counting goes on at 6, although the fifth timer
        // was removed and not restored.
        Assert.Equal(6ul, moved.AddTimerContext(TimeSpan.FromHours(1), new Alarm()));
        cluster.PollUntil(() => moved.Heard.Count(word => word == "4 again") > 2);
        // The second alarm has no text, and the third one is still an hour away.
        Assert.Equal(["1 wake up", "2 ", "4 again"], moved.Heard.Distinct().Order());
        Assert.Equal((1, 0), (moved.Heard.Count(word => word == "1 wake up"), old.Heard.Count));
        moved.RemoveTimerContext(1);
        Assert.True(cluster.Runtime.Log.Has("no context with id: 1 found"));
    }

    [Fact]
    public void A_timer_that_is_not_known_here_or_fails_costs_only_itself() {
        var old = town.CreateEntity<Talker>("Talker");
        old.AddTimerContext(TimeSpan.Zero, new Alarm { Text = "first" });
        old.AddTimerContext(TimeSpan.Zero, new Unknown());
        old.AddTimerContext(TimeSpan.Zero, new Alarm { Text = "can't be written" });
        old.AddTimerContext(TimeSpan.Zero, new Alarm { Text = "can't be read" });
        old.AddTimerContext(TimeSpan.Zero, new Alarm { Text = "last" });
        byte[] timers = old.BackupTimers();
        old.Destroy(false);
        // Overwrites the first letter of the stored type name, with the length unchanged, so the
        // data around it can still be read.
        timers[timers.AsSpan().IndexOf("Unknown"u8)] = (byte)'X';
        var moved = town.CreateEntity<Talker>("Talker");
        moved.RestoreTimers(timers);
        cluster.PollUntil(() => moved.Heard.Count == 2);
        // Of ids 1 to 5 the three in the middle are lost, each for its own reason, and those
        // before and after them still fire.
        Assert.Equal(["1 first", "5 last"], moved.Heard.Order());
    }

    [Fact]
    public void A_timer_that_is_added_again_waits_anew() {
        var guest = town.CreateEntity<Talker>("Talker");
        var alarm = new Alarm { Text = "tea" };
        guest.AddTimerContext(TimeSpan.FromMilliseconds(1), alarm);
        // The same context again replaces its first wait of one millisecond by one of fifty.
        guest.AddTimerContext(TimeSpan.FromMilliseconds(50), alarm);
        cluster.PollUntil(() => guest.Heard.Count > 0);
        // NextTime belongs to the second wait. Had the first one still fired, the alarm would have
        // been heard before that time.
        Assert.True(DateTime.UtcNow >= alarm.NextTime);
        Assert.Equal(9, guest.BackupTimers().Length);   // none is left
    }
}

/*
 * Plays the same evening over and over in two manners and reports the calls, allocations and
 * seconds of the town. Play starts a fresh LocalWorld, updates it until the guest has arrived and
 * the notebook accepts her, then makes three changes a moment. In one manner Notebook.Update gets
 * the player; in the other it gets null and each change goes out through CallServer. Only
 * world.Update is measured.
 */
using System.Diagnostics;
using Bay;
using Client.Bay;
using Client.Net;
using Engine;
using Kestrix.Common.Entity;
using Kestrix.GameHost;

namespace Bench.Bay;

/// <summary>What it costs a town to keep what a player does: her game tells it what is on her disk. The plainest one tells each change at once.</summary>
public static class NotesBench {
    /// <summary>
    /// 500 moments of 20 frames make 10,000 frames; at 0.02 s each that is 200 s of game time.
    /// </summary>
    const int Moments = 500, FramesBetween = 20, Evenings = 20;

    [Bench("bay/evening", "500 moments in which a player finds, spends and counts something: the town's time, and the calls that it hears")]
    public static void Run(BenchReport report) {
        string folder = Directory.CreateTempSubdirectory("evening").FullName;
        App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = folder });
        WorldServer.Address = "town.test";
        try {
            report.Line($"told from her disk: {Best(folder, false)}; each change at once: {Best(folder, true)}");
        } finally {
            WorldServer.Address = null;
            App.Stop();
            Directory.Delete(folder, true);
        }
    }

    /// <summary>Others may keep the machine busy.</summary>
    static string Best(string folder, bool isAtOnce) {
        (int Calls, long Bytes, double Seconds)[] all = [.. Enumerable.Range(0, Evenings).Select(_ => Play(folder, isAtOnce))];
        // The calls are those of the last evening, while bytes and seconds are each the least of
        // all evenings.
        return $"{all[^1].Calls} calls, {all.Min(static one => one.Bytes) / 1024} KB of new objects, {BenchReport.Text(all.Min(static one => one.Seconds))}";
    }

    static (int, long, double) Play(string folder, bool isAtOnce) {
        // A new name for each evening, so none starts with what an earlier one saved.
        string own = Path.Combine(folder, Guid.NewGuid().ToString("N"));
        using var world = LocalWorld.Start(Town.Of("fisher 0 0 0 0 0"), own + ".json");
        while (world.Player is not GuestOnClient { Arrivals: > 0 }) world.Update(0.01f);
        var player = (GuestOnClient)world.Player;
        var notes = new Notebook(own);
        while (!notes.Arrive(player, "Mira")) world.Update(0.01f);
        long town = 0, bytes = 0;
        void Frame() {
            notes.Update(0.02f, isAtOnce ? null : player);          // her disk has as much to do
            // Waits for the notebook's writing, so that it doesn't run beside the measured update.
            notes.Writing.Wait();
            // The allocation counter covers this thread alone, so work that the update hands to
            // other threads isn't counted.
            long before = GC.GetAllocatedBytesForCurrentThread(), start = Stopwatch.GetTimestamp();
            world.Update(0.02f);
            town += Stopwatch.GetTimestamp() - start;
            bytes += GC.GetAllocatedBytesForCurrentThread() - before;
        }
        void Count<T>(Notes<T> of, string call, string name, T value) where T : notnull {
            // The notebook records the change in both manners, so they differ only in how the town
            // hears of it.
            notes.Change(of, name, value);
            if (isAtOnce) player.CallServer(call, name, value);
        }
        for (int i = 1; i <= Moments; i++) {
            Count(notes.Things, nameof(Guest.Carry), "Shell", i);
            // Runs through 0 to 6 and falls back to 0 at each seventh moment, so this value drops
            // as well as rises, unlike the other two.
            Count(notes.Things, nameof(Guest.Carry), "Coin", i % 7);
            Count(notes.Deeds, nameof(Guest.Note), "greeted", i);
            for (int frame = 0; frame < FramesBetween; frame++) Frame();
        }
        return (player.Told!.Values.Sum(), bytes, (double)town / Stopwatch.Frequency);
    }
}

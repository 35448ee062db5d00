/*
 * Keeps the playback state of baked players in a PlaybackTable and moves it on in every update.
 * Step first lets Run count the time, then ShowNew calls ApplyIndex on players whose picture
 * differs from the one last shown. Those calls may add or remove players, so such changes are
 * queued until the loop is over. An index means the same player in players and in playerInfos, and
 * the two Copy methods carry state between a player and its row.
 */
using Engine;
using Engine.Jobs;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>Moves all baked players on in one job, and shows their new pictures.</summary>
public sealed class EffectPlayerJobSystem : Component {
    /// <summary>
    /// Both are negative, so a test for 0 or more tells a real place from a mark.
    /// </summary>
    internal const int _INDEX_DEFER_ADD = -1, _INDEX_REMOVED = -2;
    /// <summary>
    /// Batch must stay a multiple of 8, or two batches would step the same players. Threads are
    /// used above 256 batches, which is more than 16384 players.
    /// </summary>
    const int Batch = 64, Share = 256;                  // players a batch; batches that are worth a thread

    /// <summary>How far a player is.</summary>
    public struct playerInfo {
        public float simulationSpeed, switchIntervalAcc, switchInterval;
        public int currentIndex, frameCount, LoopingIndex;
        public bool Looping, isPlaying, isPaused;
    }

    /// <summary>A batch of players.</summary>
    internal struct PlayBackJob : IItemJob {
        public PlaybackTable.Columns playerInfos;
        public float deltaTime;
        public int count;

        /// <summary>
        /// The last group of eight may reach past count: with 70 players it covers 64 to 71. That
        /// needs a capacity divisible by 8 and a speed of 0 in the free places.
        /// </summary>
        public readonly void Run(int batch) { for (int i = batch * Batch; i < Math.Min((batch + 1) * Batch, count); i += 8) playerInfos.Step(i, deltaTime); }
    }

    static EffectPlayerJobSystem? instance;

    readonly DynamicList<BakedParticlePlayer> players = new();
    readonly PlaybackTable playerInfos = new();
    readonly List<BakedParticlePlayer> defer_add_players = [];
    readonly List<int> defer_remove_indexes = [];
    bool jobCompleted = true;

    public static EffectPlayerJobSystem Instance => instance.Alive() ? instance
        : instance = new SceneObject(nameof(EffectPlayerJobSystem)) { Scene = Scene.Persistent }.Add<EffectPlayerJobSystem>();

    public int Count => players.Count;

    // ---- who plays ----

    /// <summary>While pictures are shown, it waits for the next frame.</summary>
    public void AddObject(BakedParticlePlayer player) {
        player.effectPlayerJobSystemIndex = _INDEX_DEFER_ADD;
        if (!jobCompleted) {
            defer_add_players.Add(player);
            return;
        }
        player.effectPlayerJobSystemIndex = players.Add(player);
        // The state is read when the player really enters, so one that waited comes in with the
        // values it has by then.
        playerInfos.Add(StateOf(player));
    }

    public void Remove(BakedParticlePlayer player) {
        int index = player.effectPlayerJobSystemIndex;
        player.effectPlayerJobSystemIndex = _INDEX_REMOVED;
        if (index == _INDEX_DEFER_ADD) defer_add_players.Remove(player);
        else if (jobCompleted) RemoveAt(index);
        else defer_remove_indexes.Add(index);
    }

    public void RemoveAt(int index) {
        if ((uint)index >= (uint)players.Count) {
            Log.Warning($"Error RemoveAt:{index} infos: {playerInfos.Count} players: {players.Count} "
                + $"defer_add_players: {defer_add_players.Count} defer_remove_indexes: {defer_remove_indexes.Count}");
            return;
        }
        players.RemoveAtSwapBack(index);
        playerInfos.RemoveAtSwapBack(index);
        // The last player has moved into the gap and must learn its new place; one with a negative
        // mark has left already and keeps it.
        if (index < players.Count && players[index].effectPlayerJobSystemIndex >= 0) players[index].effectPlayerJobSystemIndex = index;
    }

    public void CopyFromPlayerSystem(BakedParticlePlayer player, int index) {
        // A player that waits or is removed has no row, so its own fields stay as they are.
        if (index < 0) return;
        var info = playerInfos[index];
        (player.simulationSpeed, player.switchIntervalAcc, player.switchInterval) = (info.simulationSpeed, info.switchIntervalAcc, info.switchInterval);
        (player.currentIndex, player.frameCount, player.LoopingIndex) = (info.currentIndex, info.frameCount, info.LoopingIndex);
        (player.Looping, player.isPlaying, player.isPaused) = (info.Looping, info.isPlaying, info.isPaused);
    }

    public void CopyToPlayerSystem(BakedParticlePlayer player, int index) { if (index >= 0) playerInfos[index] = StateOf(player); }

    static playerInfo StateOf(BakedParticlePlayer player) => new() {
        simulationSpeed = player.simulationSpeed, switchIntervalAcc = player.switchIntervalAcc, switchInterval = player.switchInterval,
        currentIndex = player.currentIndex, frameCount = player.frameCount, LoopingIndex = player.LoopingIndex,
        Looping = player.Looping, isPlaying = player.isPlaying, isPaused = player.isPaused
    };

    // ---- a step ----

    protected override void OnUpdate() => Step(Time.Delta);

    internal void Step(float delta) {
        jobCompleted = false;
        Run(delta);
        ShowNew();
        jobCompleted = true;
        defer_remove_indexes.Sort(static (a, b) => b.CompareTo(a));     // so that none moves that is still to go
        foreach (int index in defer_remove_indexes) RemoveAt(index);
        defer_remove_indexes.Clear();
        // jobCompleted is true again, so AddObject enters each one directly and doesn't touch the
        // list being walked.
        foreach (var player in defer_add_players) AddObject(player);
        defer_add_players.Clear();
    }

    unsafe void ShowNew() {
        for (int i = 0; i < players.Count; i++) {
            var all = playerInfos.All;                  // whoever is shown may change himself
            if (all.Index[i] == all.Shown[i]) continue;
            // Noted before the call: if the player sets its state inside ApplyIndex, the table
            // puts -1 here, and writing afterwards would lose that.
            all.Shown[i] = all.Index[i];
            if (players[i].Alive()) players[i].ApplyIndex(all.Index[i], all.Infos[i].isPlaying);
        }
    }

    /// <summary>Without showing anything. A few thousand players are done before another thread would wake.</summary>
    internal void Run(float delta) {
        var job = new PlayBackJob { playerInfos = playerInfos.All, deltaTime = delta, count = players.Count };
        // Rounded up, so 65 players make 2 batches.
        int batches = (players.Count + Batch - 1) / Batch;
        if (batches > Share) Job.Each(job, batches, Share).Wait();
        else for (int i = 0; i < batches; i++) job.Run(i);
    }

    /// <summary>Moves one player on. Several pictures may pass in a long frame; what is left of the time counts for the next.</summary>
    public static bool Playback(ref playerInfo info, float deltaTime) {
        // Written as a negation so that an interval that is NaN stops here too, not only 0 and
        // below.
        if (!info.isPlaying || info.isPaused || !(info.switchInterval > 0)) return false;
        float passed = info.switchIntervalAcc + deltaTime * info.simulationSpeed;
        info.switchIntervalAcc = passed;
        if (passed < info.switchInterval) return true;
        // The limit keeps the cast within int when the interval is tiny. With 0.08 gathered, a
        // step of 0.25 and an interval of 0.1, 0.33 gives 3 pictures and leaves 0.03.
        int count = (int)Math.Min(passed / info.switchInterval, 1e9f);
        if (count <= 0) return false;
        info.switchIntervalAcc = Math.Max(0, passed - info.switchInterval * count);
        // Added as long, so that a large count can't overflow before FrameAt brings it into range.
        // When that gives Nothing, playing ends.
        info.currentIndex = BakedParticlePlayer.FrameAt((long)info.currentIndex + count, info.frameCount, info.Looping, info.LoopingIndex);
        info.isPlaying = info.currentIndex != BakedParticlePlayer.Nothing;
        return true;
    }

    protected override void OnDestroyed() {
        // No job can still be using the table, since Run waits for its own before it returns.
        playerInfos.Dispose();
        if (instance == this) instance = null;
    }
}

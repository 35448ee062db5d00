using Engine;
using Engine.Jobs;
using Engine.Native;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>Moves all baked players on in one job, and shows their new pictures.</summary>
public sealed unsafe class EffectPlayerJobSystem : Component {
    internal const int _INDEX_DEFER_ADD = -1, _INDEX_REMOVED = -2;
    const int Batch = 64;

    /// <summary>How far a player is.</summary>
    public struct playerInfo {
        public float simulationSpeed, switchIntervalAcc, switchInterval;
        public int currentIndex, frameCount, LoopingIndex;
        public bool Looping, isPlaying, isPaused;
    }

    internal struct PlayBackJob : IItemJob {
        public playerInfo* playerInfos;
        public float deltaTime;

        public readonly void Run(int index) => Playback(ref playerInfos[index], deltaTime);
    }

    static EffectPlayerJobSystem? instance;

    readonly DynamicList<BakedParticlePlayer> players = new();
    readonly DynamicNativeArray<playerInfo> playerInfos = new(Lifetime.Permanent);
    readonly List<BakedParticlePlayer> defer_add_players = [];
    readonly List<int> defer_remove_indexes = [];
    bool jobCompleted = true;

    public static EffectPlayerJobSystem Instance => instance.Alive() ? instance : instance = new SceneObject(nameof(EffectPlayerJobSystem)) { Scene = Scene.Persistent }.Add<EffectPlayerJobSystem>();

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
            Log.Warning($"Error RemoveAt:{index} infos: {playerInfos.Count} players: {players.Count} defer_add_players: {defer_add_players.Count} defer_remove_indexes: {defer_remove_indexes.Count}");
            return;
        }
        players.RemoveAtSwapBack(index);
        playerInfos.RemoveAtSwapBack(index);
        if (index < players.Count && players[index].effectPlayerJobSystemIndex >= 0) players[index].effectPlayerJobSystemIndex = index;
    }

    public void CopyFromPlayerSystem(BakedParticlePlayer player, int index) {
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
        for (int i = 0; i < players.Count; i++) {
            var player = players[i];
            ref var info = ref playerInfos.InternalArray[i];
            if (!player.Alive() || player.ShownIndex == info.currentIndex && player.isPlaying == info.isPlaying) continue;
            player.ShownIndex = info.currentIndex;
            player.ApplyIndex(info.currentIndex, info.isPlaying);
        }
        jobCompleted = true;
        defer_remove_indexes.Sort(static (a, b) => b.CompareTo(a));     // so that none moves that is still to go
        foreach (int index in defer_remove_indexes) RemoveAt(index);
        defer_remove_indexes.Clear();
        foreach (var player in defer_add_players) AddObject(player);
        defer_add_players.Clear();
    }

    /// <summary>Without showing anything.</summary>
    internal void Run(float delta) => Job.Each(new PlayBackJob { playerInfos = playerInfos.InternalArray.Pointer, deltaTime = delta }, players.Count, Batch).Wait();

    /// <summary>Moves one player on. Several pictures may pass in a long frame; what is left of the time counts for the next.</summary>
    public static bool Playback(ref playerInfo info, float deltaTime) {
        if (!info.isPlaying || info.isPaused || !(info.switchInterval > 0)) return false;
        float passed = info.switchIntervalAcc + deltaTime * info.simulationSpeed;
        info.switchIntervalAcc = passed;
        if (passed < info.switchInterval) return true;
        int count = (int)Math.Min(passed / info.switchInterval, 1e9f);
        if (count <= 0) return false;
        info.switchIntervalAcc = Math.Max(0, passed - info.switchInterval * count);
        info.currentIndex = BakedParticlePlayer.FrameAt((long)info.currentIndex + count, info.frameCount, info.Looping, info.LoopingIndex);
        info.isPlaying = info.currentIndex != BakedParticlePlayer.Nothing;
        return true;
    }

    protected override void OnDestroyed() {
        playerInfos.Dispose();
        if (instance == this) instance = null;
    }
}

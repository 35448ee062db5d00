/*
 * Lends out players and takes them back, sorted by a key of asked width, asked height and silence.
 * GetPlayer moves a player from the waiting queue of its key to the active list, or makes one;
 * ReleasePlayer stops it and moves it back. A routine disposes of those that have waited too long.
 * One pool lives in the persistent scene, so waiting players outlast a change of scene. The
 * collections have no lock, so all calls belong on the main thread.
 */
using System.Collections;
using System.Text;
using Engine;
using Engine.Scenes;
using orvel.libvlc.Core;

namespace orvel.libvlc;

/// <summary>Keeps players that nobody uses for the next film of their size. To make one takes a tenth of a second.</summary>
public sealed partial class MediaPlayerPool : Component {
    const int MAX_POOL_SIZE_PER_KEY = 10;
    /// <summary>
    /// Age is looked at only once in each interval, so a player may wait longer than the limit: one
    /// that is 299 seconds old at one round goes at the next, at about 359.
    /// </summary>
    const float AUTO_CLEANUP_INTERVAL = 60, MAX_IDLE_TIME = 300;            // seconds

    static MediaPlayerPool? instance;

    /// <summary>A player that waits, and since when.</summary>
    internal readonly record struct PooledPlayer(VlcMediaPlayer Player, double EnterPoolTime) {
        /// <summary>
        /// A player can be disposed of by someone who still holds it while it waits here.
        /// </summary>
        public bool IsValid => !Player.IsDisposed;
        /// <summary>
        /// Must use the same clock as the time of entry, which ReleasePlayer takes from Time.Real.
        /// </summary>
        public double IdleTime => Time.Real - EnterPoolTime;
    }

    /// <summary>
    /// Each queue runs from the longest waiting to the newest; the cleaning relies on that order.
    /// </summary>
    readonly Dictionary<string, Queue<PooledPlayer>> playerPool = [];
    readonly Dictionary<string, List<VlcMediaPlayer>> activePlayers = [];

    /// <summary>Tells of each player that comes and goes.</summary>
    [Stored] public bool enableDetailedLogs;

    /// <summary>Made at its first use.</summary>
    public static MediaPlayerPool Instance =>
        instance.Alive() ? instance : instance = new SceneObject("MediaPlayerPool") { Scene = Scene.Persistent }.Add<MediaPlayerPool>();

    // ---- players come and go ----

    /// <summary>One that waited, or a new one; it plays the film already.</summary>
    public VlcMediaPlayer GetPlayer(int width, int height, string url, bool mute) {
        string key = GetKey(width, height, mute);
        var player = TakeWaiting(key);
        if (player == null) {
            // The constructor starts the film itself, so only a player that waited needs
            // UpdateUrl.
            player = new(width, height, url, mute);
            Tell("创建新的播放器实例: " + key);
        } else if (!string.IsNullOrEmpty(url)) player.UpdateUrl(url);
        var active = ListOf(key);
        active.Add(player);
        Tell($"播放器已添加到活动列表，当前活动数量: {active.Count}");
        return player;
    }

    VlcMediaPlayer? TakeWaiting(string key) {
        if (!playerPool.TryGetValue(key, out var waiting)) return null;
        while (waiting.TryDequeue(out var pooled)) {
            // Disposed ones are dropped on the way, until a usable one comes or the queue is
            // empty.
            if (!pooled.IsValid) continue;
            Tell($"从对象池中获取播放器实例: {key}, 闲置时间: {pooled.IdleTime:F1}秒, 剩余: {waiting.Count}");
            return pooled.Player;
        }
        return null;
    }

    /// <summary>With what it was taken by. It is stopped, and waits for the next film.</summary>
    public void ReleasePlayer(VlcMediaPlayer? player, int width, int height, bool mute) {
        if (player == null) { Warn("尝试释放空的播放器实例"); return; }
        string key = GetKey(width, height, mute);
        // A second release of the same player ends here. Without this it would be missing from the
        // active list below, and be disposed of while it still stands in the queue.
        if (playerPool.TryGetValue(key, out var waiting)) foreach (var pooled in waiting) if (pooled.Player == player) return;
        // Other sizes or another mute than at GetPlayer give another key, so the player isn't
        // found and is disposed of instead of kept.
        if (!ListOf(key).Remove(player)) {
            Warn("播放器实例无效或未在活动列表中，直接销毁");
            player.Dispose();
            return;
        }
        // Its user has disposed of it already; leaving the active list was all that remained.
        if (player.IsDisposed) return;
        if (waiting == null) playerPool.Add(key, waiting = []);
        // With 10 waiting, the eleventh is disposed of. Other keys have their own count.
        if (waiting.Count >= MAX_POOL_SIZE_PER_KEY) {
            player.Dispose();
            Tell($"对象池[{key}]已满({MAX_POOL_SIZE_PER_KEY})，直接释放播放器实例");
            return;
        }
        // Stopping turns the picture grey and, for a stream, puts in a new native player with the
        // old speed and volume. Reset then sets both back to 1.
        player.Stop();
        player.Reset();
        waiting.Enqueue(new(player, Time.Real));
        Tell($"播放器实例释放回对象池: {key}, 当前数量: {waiting.Count}/{MAX_POOL_SIZE_PER_KEY}");
    }

    /// <summary>Disposes of all players, also of those that somebody uses.</summary>
    public void ClearPool() {
        int active = 0, idle = 0;
        // Dispose leaves the slow native work to a worker, so this doesn't wait for it. Whoever
        // releases such a player later gets a warning, and the second Dispose does nothing.
        foreach (var list in activePlayers.Values) foreach (var player in list) { player.Dispose(); active++; }
        foreach (var waiting in playerPool.Values) foreach (var pooled in waiting) { pooled.Player.Dispose(); idle++; }
        activePlayers.Clear();
        playerPool.Clear();
        Tell($"所有对象池资源已清理：活动={active}, 池中={idle}, 失败=0");
    }

    /// <summary>
    /// Adds an empty list for an unknown key, so a release with a wrong key leaves one behind too.
    /// </summary>
    List<VlcMediaPlayer> ListOf(string key) {
        if (!activePlayers.TryGetValue(key, out var list)) activePlayers.Add(key, list = []);
        return list;
    }

    /// <summary>
    /// The size that was asked for, not that of the film: 640, 360 and true give "640x360_True".
    /// </summary>
    static string GetKey(int width, int height, bool mute) => $"{width}x{height}_{mute}";

    // ---- what is there ----

    public string GetPoolStats() => $"活动播放器: {activePlayers.Values.Sum(static l => l.Count)}, 池中播放器: {playerPool.Values.Sum(static q => q.Count)}";

    /// <summary>A line for each size.</summary>
    public string GetDetailedStats() {
        var text = new StringBuilder("=== MediaPlayerPool 统计信息 ===\n");
        // A key may be in only one of the two, as when no player of it was ever released; the
        // other count is then 0.
        foreach (string key in playerPool.Keys.Union(activePlayers.Keys))
            text.Append($"配置 [{key}]: 活动={activePlayers.GetValueOrDefault(key)?.Count ?? 0}, 池中={playerPool.GetValueOrDefault(key)?.Count ?? 0}\n");
        return text.ToString();
    }

    void Tell(string text) { if (enableDetailedLogs) Log.Info("[MediaPlayerPool] " + text); }
    static void Warn(string text) => Log.Warning("[MediaPlayerPool] " + text);

    // ---- life ----

    protected override void OnCreated() {
        // A second pool removes itself. OnDestroyed sees that it isn't the instance, and leaves
        // the first one alone.
        if (instance.Alive() && instance != this) { this.Destroy(); return; }
        instance = this;
        if (SceneObject.Scene != Scene.Persistent) SceneObject.Scene = Scene.Persistent;
        StartRoutine(CleanUpNowAndThen());
    }

    IEnumerator CleanUpNowAndThen() {
        var minute = Wait.RealSeconds(AUTO_CLEANUP_INTERVAL);
        while (true) {
            yield return minute;
            CleanupIdlePlayers();
        }
    }

    /// <summary>Who waits too long goes.</summary>
    internal void CleanupIdlePlayers() {
        int gone = 0;
        // Stops at the first one that is valid and young enough, as those behind it came later.
        // Only the queues change, not the dictionary that is being walked through.
        foreach (var (key, waiting) in playerPool)
            while (waiting.TryPeek(out var oldest) && (!oldest.IsValid || oldest.IdleTime > MAX_IDLE_TIME)) {           // they stand in the order they came
                waiting.Dequeue().Player.Dispose();
                gone++;
            }
        // Forgets players whose users disposed of them without a release.
        foreach (var active in activePlayers.Values) active.RemoveAll(static p => p.IsDisposed);
        Tell(gone > 0 ? $"清理完成: 释放了 {gone} 个长时间闲置的播放器实例, 移除了 0 个无效引用" : "清理完成: 没有需要清理的播放器实例");
    }

    protected override void OnDestroyed() {
        if (instance != this) return;
        ClearPool();
        instance = null;
    }
}

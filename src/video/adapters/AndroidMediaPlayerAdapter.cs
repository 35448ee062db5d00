/*
 * Passes the film manager's orders to one of two players, one in the interface or one on a mesh,
 * as _displayMode says. A target must be set before OpenMedia, which otherwise reports the end at
 * once. Opening is a routine: a shipped film is first copied to the persistent folder on another
 * thread, and the resulting path becomes the address given to the player. The player's play and
 * stop events come back through Listen to the two stored callbacks.
 */
using System.Collections;
using Client.Base;
using Engine;
using Engine.Scenes;
using orvel.libvlc;
using orvel.libvlc.Core;

namespace Vexmoor.Base;

/// <summary>
/// Plays films with a <see cref="MediaPlayerAndroid"/> in the interface, or a <see cref="MediaPlayerMesh"/> in the world. Scenes can carry it in place
/// of the usual adapter.
/// </summary>
public sealed class AndroidMediaPlayerAdapter : Component, IVideoPlayer {
    /// <summary>
    /// In None, orders fall to the branch of the interface player, which is still null, so they do
    /// nothing and questions give false or 0.
    /// </summary>
    enum DisplayMode { None, AndroidUi, Mesh }

    /// <summary>
    /// Both players are kept when the mode changes, but only the one the mode names gets orders.
    /// </summary>
    MediaPlayerAndroid? _androidPlayer;
    MediaPlayerMesh? _meshPlayer;
    DisplayMode _displayMode;
    Action? _onVideoStartedCallback, _onVideoFinishedCallback;
    string _currentMediaSourcePath = "";
    /// <summary>
    /// Not null only while an opening waits for its copy.
    /// </summary>
    Routine? _openMediaCoroutine;

    /// <summary>
    /// The events look these up when they come, so callbacks and target can be set in either order.
    /// </summary>
    public void SetEventCallbacks(Action? onStarted, Action? onFinished) => (_onVideoStartedCallback, _onVideoFinishedCallback) = (onStarted, onFinished);

    public void OnVideoStart() => _onVideoStartedCallback.Tell();
    /// <summary>
    /// Serves the player's stop event, and is also called from here when a film can't be opened.
    /// </summary>
    public void OnVideoEnd() => _onVideoFinishedCallback.Tell();

    // ---- where it is seen ----

    public void SetDisplayTarget(Transform? targetDisplayTransform) {
        if (!targetDisplayTransform.Alive()) { Log.Error("[AndroidMediaPlayerAdapter] SetDisplayTarget 失败：目标 Transform 为空。"); return; }
        if (targetDisplayTransform.SceneObject.Get<MediaPlayerAndroid>() is not { } player) {
            Log.Error($"[AndroidMediaPlayerAdapter] 在 '{targetDisplayTransform.Name}' 上未找到 MediaPlayerAndroid 组件。");
            return;
        }
        // A switch moves only the events; the former player isn't stopped here, which is left to
        // the caller.
        if (_displayMode == DisplayMode.Mesh) Log.Warning("[AndroidMediaPlayerAdapter] 显示模式从 Mesh 切换到 AndroidUi。请确认已同步停止并清理旧 Mesh 播放实例，避免旧播放源持续运行。");
        // Taken off before they are put on, so that setting the same target again doesn't leave
        // the handlers there twice.
        Unbind();
        Listen(player.OnPlayEvent, player.OnStopEvent, true);
        (_androidPlayer, _displayMode) = (player, DisplayMode.AndroidUi);
        Log.Info($"[AndroidMediaPlayerAdapter] '{player.Name}' 已关联。");
    }

    public void SetDisplayTargetToMesh(Transform? targetDisplayTransform) {
        // Null comes back only for a target that is missing or gone, since a missing player is
        // added.
        if (GetOrAddComponent<MediaPlayerMesh>(targetDisplayTransform) is not { } player) {
            Log.Error("[AndroidMediaPlayerAdapter] SetDisplayTargetToMesh 失败：目标 Transform 为空。");
            return;
        }
        if (_displayMode == DisplayMode.AndroidUi) Log.Warning("[AndroidMediaPlayerAdapter] 显示模式从 AndroidUi 切换到 Mesh。请确认已同步停止并清理旧 AndroidUi 播放实例，避免旧播放源持续运行。");
        Unbind();
        Listen(player.OnPlayEvent, player.OnStopEvent, true);
        (_meshPlayer, _displayMode) = (player, DisplayMode.Mesh);
        Log.Info($"[AndroidMediaPlayerAdapter] Mesh 播放目标已设置为 '{player.Name}'。");
    }

    internal static T? GetOrAddComponent<T>(Transform? targetTransform) where T : Component, new() =>
        targetTransform.Alive() ? targetTransform.SceneObject.Get<T>() ?? targetTransform.SceneObject.Add<T>() : null;

    void Unbind() {
        // A player can be destroyed with its scene before this adapter lets go of it.
        if (_androidPlayer.Alive()) Listen(_androidPlayer.OnPlayEvent, _androidPlayer.OnStopEvent, false);
        if (_meshPlayer.Alive()) Listen(_meshPlayer.OnPlayEvent, _meshPlayer.OnStopEvent, false);
    }

    void Listen(UIEvent started, UIEvent stopped, bool on) {
        if (on) { started.Add(OnVideoStart); stopped.Add(OnVideoEnd); } else { started.Remove(OnVideoStart); stopped.Remove(OnVideoEnd); }
    }

    // ---- opening ----

    public void OpenMedia(string path, bool autoPlay, bool loop, PlayerPathType pathType) {
        if (_displayMode == DisplayMode.None) {
            Log.Error("[AndroidAdapter] 播放器显示目标未初始化，无法打开媒体。");
            // Reported as an end, so that a caller waiting for the film goes on.
            OnVideoEnd();
            return;
        }
        // Otherwise two openings would run at once and both write _currentMediaSourcePath.
        _openMediaCoroutine?.Stop();
        _openMediaCoroutine = StartRoutine(PrepareAndOpenMedia(path, autoPlay, loop, pathType));
    }

    IEnumerator PrepareAndOpenMedia(string path, bool autoPlay, bool loop, PlayerPathType pathType) {
        path = path.Replace('\\', '/');
        // Only a relative path is copied; a rooted one already says where the film lies and goes
        // to PlayerPaths.Full.
        if (pathType == PlayerPathType.RelativeToStreamingAssetsFolder && !Path.IsPathRooted(path)) {
            Log.Info("[AndroidAdapter] 正在处理 StreamingAssets 文件: " + path);
            // The film keeps its relative place: "Videos/harbour.mp4" lands under the same name
            // below the persistent folder. It is copied at each opening, even if a copy is there
            // already.
            string to = Path.Join(Folders.Persistent, path), from = Path.Join(AppConst.StreamAssetsPath, path);
            var copy = Task.Run(() => CopyTo(from, to));
            while (!copy.IsCompleted) yield return null;
            // The task wraps its error in an AggregateException, so the message worth logging is
            // that of the inner one.
            if (copy.Exception?.InnerException is { } fault) Log.Error($"[AndroidAdapter] StreamingAsset 读取/写入失败: {fault.Message} (源: {from})");
            else Log.Info("[AndroidAdapter] 拷贝成功: " + to);
            // An empty path marks the failed copy, and the check below handles it together with a
            // path that couldn't be resolved.
            _currentMediaSourcePath = copy.IsCompletedSuccessfully ? to : "";
        } else _currentMediaSourcePath = PlayerPaths.Full(path, pathType);
        // Cleared before OnVideoEnd can run: a callback that opens another film would otherwise
        // stop the very routine it is called from.
        _openMediaCoroutine = null;
        if (_currentMediaSourcePath.Length == 0) {
            Log.Error("[AndroidAdapter] 媒体路径解析失败或为空，无法播放。");
            OnVideoEnd();
            yield break;
        }
        string place = AddressOf(_currentMediaSourcePath);
        Log.Info("[AndroidAdapter] 准备播放，最终 MRL: " + place);
        // Mode and player are read now, not when the opening began, because the target may have
        // changed or gone while the copy ran.
        if (_displayMode == DisplayMode.Mesh && _meshPlayer.Alive()) {
            // Set before SetUrl, which may start the film at once.
            _meshPlayer.m_Loop = loop;
            _meshPlayer.SetUrl(place, autoPlay);
        } else if (_displayMode == DisplayMode.AndroidUi && _androidPlayer.Alive()) _androidPlayer.SetUrl(place, autoPlay);
    }

    /// <summary>
    /// A source with a scheme stays as it is. A file path is made absolute and escaped, so a space
    /// in its name becomes %20.
    /// </summary>
    internal static string AddressOf(string source) =>
        source.Contains("://", StringComparison.Ordinal) ? source : new Uri(Path.GetFullPath(source)).AbsoluteUri;

    // In one step, since another player may be reading the old one.
    static void CopyTo(string from, string to) {
        Directory.CreateDirectory(Path.GetDirectoryName(to)!);
        // A name of its own for each copy, so that two openings of one film don't write into the
        // same file.
        string made = $"{to}.{Guid.NewGuid():N}";
        // The delete at the end clears up after a failed copy; after a successful one there is
        // nothing left to delete, which File.Delete accepts.
        try {
            File.Copy(from, made);
            WholeFile.Replace(made, to);
        } finally { File.Delete(made); }
    }

    // ---- playing ----

    public void Play() { if (_displayMode == DisplayMode.Mesh) _meshPlayer?.Play(); else _androidPlayer?.Play(); }
    /// <summary>
    /// The players' Pause works both ways, so the guards decide the direction: without this one, a
    /// second pause would set the film going again.
    /// </summary>
    public void Pause() { if (IsPlaying()) Toggle(); }
    public void Resume() { if (IsPaused()) Toggle(); }
    void Toggle() { if (_displayMode == DisplayMode.Mesh) _meshPlayer?.Pause(); else _androidPlayer?.Pause(); }

    public void Stop() {
        // First of all, or an opening still waiting for its copy would start the film after the
        // stop.
        StopOpening();
        if (_displayMode == DisplayMode.Mesh) _meshPlayer?.Stop(); else _androidPlayer?.Stop();
    }

    /// <summary>
    /// Ends only the wait: a copy already running on its thread goes on to its end.
    /// </summary>
    void StopOpening() {
        _openMediaCoroutine?.Stop();
        _openMediaCoroutine = null;
    }

    public void CloseMedia() {
        Stop();
        _currentMediaSourcePath = "";
    }

    public void Seek(double seconds) {
        // The players count in milliseconds; the rest is cut off, so 12.3456 seconds become 12345.
        long time = (long)(seconds * 1000);
        if (_displayMode == DisplayMode.Mesh) _meshPlayer?.Seek(time); else _androidPlayer?.Seek(time);
    }

    public void SetPlaybackRate(float fSpeed) { if (_displayMode == DisplayMode.Mesh) _meshPlayer?.SetRate(fSpeed); else _androidPlayer?.SetRate(fSpeed); }

    public bool IsPlaying() => _displayMode == DisplayMode.Mesh ? _meshPlayer is { IsPlaying: true } : _androidPlayer is { IsPlaying: true };
    public bool IsPaused() =>
        (_displayMode == DisplayMode.Mesh ? _meshPlayer?.CurrentMediaState : _androidPlayer?.CurrentMediaState) == libvlc_state_t.libvlc_Paused;
    public double GetDuration() => (_displayMode == DisplayMode.Mesh ? _meshPlayer?.GetDuration() : _androidPlayer?.GetDuration()) ?? 0;

    protected override void OnDisabled() => StopOpening();

    protected override void OnDestroyed() {
        // Before closing, so that the stop event this may raise isn't reported as the end of a
        // film.
        Unbind();
        CloseMedia();
    }
}

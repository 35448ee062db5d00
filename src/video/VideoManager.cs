/*
 * Plays films on up to three channels side by side, each with its own host object, player and
 * callbacks held in one context. Init must come first, since playing and control look the context
 * up and log an error without it. Play replaces whatever the channel was doing, a routine asks for
 * the file one frame later, and the path that comes back is opened by the player. The player's
 * start and end events return through two internal handlers to the callbacks stored at that
 * moment. Overloads without a channel use Main, and those named ByChannel check a number first,
 * then join the same path.
 */
using System.Collections;
using Client.Base;
using Engine;
using Engine.Scenes;

namespace Vexmoor.Base;

/// <summary>
/// Plays films by the names of their files: VideoManager.Instance:Play("harbour.mp4", "", started, finished, false, true). A film that isn't here
/// comes from the delivery network first. Without a channel, Main is meant.
/// </summary>
public sealed partial class VideoManager : SingletonBehaviour<VideoManager> {
    /// <summary>What a channel does.</summary>
    sealed class PlayerChannelContext(VideoChannel channel, Transform host, IVideoPlayer player) {
        /// <summary>
        /// Kept here so that code walking through the contexts can call the methods that take a
        /// channel.
        /// </summary>
        public readonly VideoChannel Channel = channel;
        public readonly Transform HostTransform = host;
        public readonly IVideoPlayer Player = player;
        /// <summary>
        /// Read when an event comes, so swapping them is enough to redirect the player's events to
        /// a new film's caller. Stop sets both to null to silence them.
        /// </summary>
        public Action? OnVideoStartedCallback, OnVideoFinishedCallback;
        /// <summary>
        /// Held only from the request until the routine goes on a frame later. During the download
        /// it is already null, and only the attempt taken from Plays can still call the request
        /// off.
        /// </summary>
        public Routine? LoadingCoroutine;
        /// <summary>
        /// Each request takes an attempt with Begin and looks at IsOpen when its path arrives.
        /// Cancel drops it, so that a late download can't open a film nobody waits for.
        /// </summary>
        public readonly Attempts Plays = new();
        /// <summary>
        /// Taken from the request's callbacks; StopEnded closes the film once this has ended.
        /// </summary>
        public ICanEnd? Owner;
    }

    /// <summary>
    /// A child of the manager with one of these names is used as the host, so renaming them here or
    /// in a scene leads to a new, empty host.
    /// </summary>
    const string
        MainChannelHostName = "VideoChannel_Main", SecondaryChannelHostName = "VideoChannel_Secondary", LoadingChannelHostName = "VideoChannel_Loading";

    /// <summary>
    /// Filled by Init and emptied at the end; 3 is room for one context for each channel.
    /// </summary>
    readonly Dictionary<VideoChannel, PlayerChannelContext> _channelContexts = new(3);

    // ---- life ----

    /// <summary>Once, before the first film.</summary>
    public override void Init() {
        base.Init();
        // Each value of VideoChannel needs its own SetUp here: TryParseChannelWithLog lets every
        // defined value through, and one without a context ends in the error of
        // TryGetContextWithPlayer.
        SetUp(VideoChannel.Main, MainChannelHostName);
        SetUp(VideoChannel.Secondary, SecondaryChannelHostName);
        SetUp(VideoChannel.Loading, LoadingChannelHostName);
        Log.Info("[VideoManager] 三通道初始化完成，IVideoPlayer 适配器已创建。");
    }

    /// <summary>
    /// A channel that already has its context is left as it is, so a second Init neither replaces
    /// players nor loses callbacks.
    /// </summary>
    void SetUp(VideoChannel channel, string hostName) {
        if (_channelContexts.ContainsKey(channel)) return;
        var host = Transform.Find(hostName) ?? new SceneObject(hostName, Transform).Transform;
        var player = host.SceneObject.Get<KinoraVideoPlayerAdapter>() ?? host.SceneObject.Add<KinoraVideoPlayerAdapter>();
        player.Init();
        // The handlers hold the channel, not a film's callbacks, and look those up when an event
        // comes. So they are set once, while callbacks change with each request.
        player.SetEventCallbacks(() => OnVideoStartedInternal(channel), () => OnVideoFinishedInternal(channel));
        _channelContexts.Add(channel, new(channel, host, player));
    }

    protected override void OnDestroyed() {
        base.OnDestroyed();
        foreach (var context in _channelContexts.Values) {
            // Dropped before the player closes, so a path that arrives after this opens nothing.
            Cancel(context);
            context.Player.CloseMedia();
        }
        _channelContexts.Clear();
        Log.Info("[VideoManager] OnDestroy 已关闭所有通道视频并释放资源。");
    }

    void OnVideoStartedInternal(VideoChannel channel) {
        Log.Info($"[VideoManager] 通道 '{channel}' Started playing.");
        _channelContexts[channel].OnVideoStartedCallback.Tell();
    }

    /// <summary>
    /// A film that ended and one that failed both arrive here, because the player tells both
    /// through one callback; the caller can't tell them apart.
    /// </summary>
    void OnVideoFinishedInternal(VideoChannel channel) {
        Log.Info($"[VideoManager] 通道 '{channel}' Finished Playing (或 Error)。");
        _channelContexts[channel].OnVideoFinishedCallback.Tell();
    }

    // ---- playing ----

    /// <summary>Plays a film on Main.</summary>
    public void Play(string fileNameWithExtension, string md5, Action? onVideoStarted, Action? onVideoFinished, bool loop, bool autoPlay) =>
        Play(VideoChannel.Main, fileNameWithExtension, md5, onVideoStarted, onVideoFinished, loop, autoPlay);

    /// <summary>Plays a film. The last callback also comes when it can't be shown; after a stop none comes.</summary>
    public void Play(
        VideoChannel channel, string fileNameWithExtension, string md5, Action? onVideoStarted, Action? onVideoFinished, bool loop, bool autoPlay) {
        if (!TryGetContextWithPlayer(channel, out var context)) {
            // Nothing will play, but the caller may be waiting for the end to go on, so it is
            // answered here.
            onVideoFinished.Answer();
            return;
        }
        // These four serve only the warning and are read now because the steps below overwrite
        // them. Callbacks stay set after a film has ended by itself, so the warning also comes
        // then, with isLoading and isPlaying both false; it doesn't prove that a film was cut off.
        bool hasStartCb = context.OnVideoStartedCallback != null, hasFinishCb = context.OnVideoFinishedCallback != null;
        bool isLoading = context.LoadingCoroutine != null, isPlaying = context.Player.IsPlaying();
        if (hasStartCb || hasFinishCb || isLoading || isPlaying)
            Log.Warning($"[VideoManager] 通道 '{channel}' 正在被新播放请求覆盖。旧状态: hasStartCb={hasStartCb}, hasFinishCb={hasFinishCb}, "
                + $"isLoading={isLoading}, isPlaying={isPlaying}。新视频: {fileNameWithExtension}");
        (context.OnVideoStartedCallback, context.OnVideoFinishedCallback) = (onVideoStarted, onVideoFinished);
        // The start callback decides whose film this is; the finish callback is asked only when
        // there is no start callback.
        context.Owner = Calls.AskerOf(onVideoStarted ?? onVideoFinished);
        // Has to come before Begin below, or the new attempt would be dropped together with the
        // old one.
        Cancel(context);
        context.Player.CloseMedia();                    // else its end would be taken for that of the new one
        context.LoadingCoroutine = StartRoutine(ProcessAndPlayVideo(context, context.Plays.Begin(), fileNameWithExtension, md5, loop, autoPlay));
    }

    /// <summary>Plays a film on the channel of this number.</summary>
    public void PlayByChannel(
        int channel, string fileNameWithExtension, string md5, Action? onVideoStarted, Action? onVideoFinished, bool loop, bool autoPlay) {
        if (TryParseChannelWithLog(channel, nameof(PlayByChannel), out var known))
            Play(known, fileNameWithExtension, md5, onVideoStarted, onVideoFinished, loop, autoPlay);
        else onVideoFinished.Answer();
    }

    // A frame later: of several requests in one frame only the last one asks for its file.
    IEnumerator ProcessAndPlayVideo(PlayerChannelContext context, Attempt play, string fileName, string md5, bool loop, bool autoPlay) {
        yield return null;
        // Play has stored the routine by now, because the yield above comes first; clearing it any
        // earlier could be undone by that assignment. From here on there is no routine to stop,
        // only the attempt to drop.
        context.LoadingCoroutine = null;
        ReqDownCdnFiles(fileName, md5, null, path => {
            // The path may come many frames later. If a newer request, a stop or the manager's end
            // has come in between, it is dropped without telling the callbacks, which may belong
            // to another film by now.
            if (!play.IsOpen || !this.Alive()) return;
            // An empty path stands for a failed download and also for a missing loader. The finish
            // callback is told, so that the caller goes on without the film.
            if (string.IsNullOrEmpty(path)) {
                Log.Error($"[VideoManager] 视频 '{fileName}' 下载失败或文件不存在。无法播放。");
                context.OnVideoFinishedCallback.Tell();
                return;
            }
            Log.Info($"[VideoManager] 视频 '{fileName}' 下载完成，路径: {path}。准备播放。");
            // The folder is known only from the path's text: a path that contains the shipped
            // folder is taken as shipped, any other as one in the persistent folder.
            bool isShipped = path.Contains(AppConst.StreamAssetsPath, StringComparison.Ordinal);
            string folder = isShipped ? AppConst.StreamAssetsPath : Folders.Persistent;
            var kind = isShipped ? PlayerPathType.RelativeToStreamingAssetsFolder : PlayerPathType.RelativeToPersistentDataFolder;
            // The player wants the part below the folder: with "/app/assets" as the shipped
            // folder, "/app/assets/Videos/harbour.mp4" becomes "Videos/harbour.mp4". The match
            // needs forward slashes; a path without the folder goes on unchanged.
            context.Player.OpenMedia(path.Replace(folder + "/", ""), autoPlay, loop, kind);
        });
    }

    /// <summary>
    /// Calls off a request in both of its stages: the routine covers the frame of waiting, the
    /// attempt covers the download. Player and callbacks are left alone, so the caller must see to
    /// them.
    /// </summary>
    static void Cancel(PlayerChannelContext context) {
        context.Plays.Drop();
        context.LoadingCoroutine?.Stop();
        context.LoadingCoroutine = null;
    }

    public void Stop() => Stop(VideoChannel.Main);

    /// <summary>Closes the film; neither of its callbacks comes any more.</summary>
    public void Stop(VideoChannel channel) {
        if (!TryGetContextWithPlayer(channel, out var context)) return;
        // Cleared before the player stops, so that an end it reports while closing reaches nobody.
        context.OnVideoStartedCallback = context.OnVideoFinishedCallback = null;
        Cancel(context);
        context.Player.Stop();
        Log.Info($"[VideoManager] 通道 '{channel}' 视频已停止并重置。");
    }

    /// <summary>Their films end with them.</summary>
    internal void ForgetScripts() {
        foreach (var context in _channelContexts.Values) {
            // Before the stop, since the usual adapter takes a rate only while a film is open.
            context.Player.SetPlaybackRate(1);
            Stop(context.Channel);
        }
    }

    /// <summary>The same after those of a scene, while others run on.</summary>
    internal void StopEnded() { foreach (var context in _channelContexts.Values) if (context.Owner is { HasEnded: true }) Stop(context.Channel); }

    public void StopByChannel(int channel) { if (TryParseChannelWithLog(channel, nameof(StopByChannel), out var known)) Stop(known); }

    public void Pause() => Pause(VideoChannel.Main);

    /// <summary>Holds a film that plays.</summary>
    public void Pause(VideoChannel channel) {
        // Does nothing while the file is still on its way; such a film later starts or waits as
        // its autoPlay says.
        if (!TryGetContextWithPlayer(channel, out var context) || !context.Player.IsPlaying()) return;
        context.Player.Pause();
        Log.Info($"[VideoManager] 通道 '{channel}' 视频已暂停。");
    }

    public void PauseByChannel(int channel) { if (TryParseChannelWithLog(channel, nameof(PauseByChannel), out var known)) Pause(known); }

    public void Resume() => Resume(VideoChannel.Main);

    /// <summary>Goes on after a pause.</summary>
    public void Resume(VideoChannel channel) {
        // Also starts a film opened without autoPlay, because the usual adapter counts it as
        // paused until its first order to play.
        if (!TryGetContextWithPlayer(channel, out var context) || !context.Player.IsPaused()) return;
        context.Player.Resume();
        Log.Info($"[VideoManager] 通道 '{channel}' 视频已恢复播放。");
    }

    public void ResumeByChannel(int channel) { if (TryParseChannelWithLog(channel, nameof(ResumeByChannel), out var known)) Resume(known); }

    public bool IsPlaying() => IsPlaying(VideoChannel.Main);
    /// <summary>
    /// False as well while the file is being fetched, and for a channel without a context, which
    /// also logs an error at each question.
    /// </summary>
    public bool IsPlaying(VideoChannel channel) => TryGetContextWithPlayer(channel, out var context) && context.Player.IsPlaying();
    public bool IsPlayingByChannel(int channel) => TryParseChannelWithLog(channel, nameof(IsPlayingByChannel), out var known) && IsPlaying(known);

    public bool IsPaused() => IsPaused(VideoChannel.Main);
    public bool IsPaused(VideoChannel channel) => TryGetContextWithPlayer(channel, out var context) && context.Player.IsPaused();
    public bool IsPausedByChannel(int channel) => TryParseChannelWithLog(channel, nameof(IsPausedByChannel), out var known) && IsPaused(known);

    /// <summary>Jumps to a time of the film.</summary>
    public void Seek(double seconds) => Seek(VideoChannel.Main, seconds);
    /// <summary>Jumps to a time of the film.</summary>
    public void Seek(VideoChannel channel, double seconds) { if (TryGetContextWithPlayer(channel, out var context)) context.Player.Seek(seconds); }
    public void SeekByChannel(int channel, double seconds) { if (TryParseChannelWithLog(channel, nameof(SeekByChannel), out var known)) Seek(known, seconds); }

    /// <summary>1 is as fast as the film was made.</summary>
    public void SetSpeedRate(float fSpeed) => SetSpeedRate(VideoChannel.Main, fSpeed);
    /// <summary>1 is as fast as the film was made.</summary>
    public void SetSpeedRate(VideoChannel channel, float fSpeed) {
        // A rate lasts for one film: the usual adapter goes back to 1 at each opening and ignores
        // a rate while nothing is open. Set it once the film is open, not right after Play.
        if (TryGetContextWithPlayer(channel, out var context)) context.Player.SetPlaybackRate(fSpeed);
    }
    public void SetSpeedRateByChannel(int channel, float fSpeed) {
        if (TryParseChannelWithLog(channel, nameof(SetSpeedRateByChannel), out var known)) SetSpeedRate(known, fSpeed);
    }

    /// <summary>In seconds; 0 until it is known.</summary>
    public double GetDuration() => GetDuration(VideoChannel.Main);
    /// <summary>In seconds; 0 until it is known.</summary>
    public double GetDuration(VideoChannel channel) => TryGetContextWithPlayer(channel, out var context) ? context.Player.GetDuration() : 0;
    /// <summary>
    /// A number that is no channel gives 0 too, the same answer as a length not yet known; only the
    /// log tells them apart.
    /// </summary>
    public double GetDurationByChannel(int channel) => TryParseChannelWithLog(channel, nameof(GetDurationByChannel), out var known) ? GetDuration(known) : 0;

    // ---- where it is seen ----

    /// <summary>A raw image with a VideoDisplay.</summary>
    public void SetDisplayTarget(Transform? targetDisplayTransform) => SetDisplayTarget(VideoChannel.Main, targetDisplayTransform);

    /// <summary>A raw image with a VideoDisplay.</summary>
    public void SetDisplayTarget(VideoChannel channel, Transform? targetDisplayTransform) {
        if (!TryGetContextWithPlayer(channel, out var context)) return;
        // The target is tied to the channel's player, not to a film, so it can be set before Play
        // and serves later films too.
        if (targetDisplayTransform.Alive()) context.Player.SetDisplayTarget(targetDisplayTransform);
        else Log.Error("[VideoManager] SetDisplayTarget 失败：targetDisplayTransform 为空。");
    }

    public void SetDisplayTargetByChannel(int channel, Transform? targetDisplayTransform) {
        if (TryParseChannelWithLog(channel, nameof(SetDisplayTargetByChannel), out var known)) SetDisplayTarget(known, targetDisplayTransform);
    }

    internal void SetDisplayTargetToMesh(VideoChannel channel, Transform? targetDisplayTransform) {
        if (!targetDisplayTransform.Alive()) Log.Error("[VideoManager] SetDisplayTargetToMesh 失败：targetDisplayTransform 为空。");
        else if (TryGetContextWithPlayer(channel, out var context)) context.Player.SetDisplayTargetToMesh(targetDisplayTransform);
    }

    /// <summary>A mesh shows the film.</summary>
    public void SetDisplayTargetToMeshByChannel(int channel, Transform? targetDisplayTransform) {
        if (TryParseChannelWithLog(channel, nameof(SetDisplayTargetToMeshByChannel), out var known)) SetDisplayTargetToMesh(known, targetDisplayTransform);
    }

    // ---- files ----

    /// <summary>Where a film lies, as soon as it is here; empty when it can't be had.</summary>
    public void ReqDownCdnFiles(string fileName, string md5, Action<int>? onDownFinish, Action<string>? downPath) {
        string key = "Videos/" + fileName;
        Log.Info($"[VideoManager] ReqDownCdnFiles 已被调用，请求下载文件: {key}。");
        // Without a loader the empty path is told before this method returns, so callers must have
        // their state ready before they call.
        if (CoreSetting.m_kResourceLoader is { } loader) loader.OnLoadCdnFile(key, null, downPath, md5); else downPath.Tell("");
    }

    /// <summary>Calls back once when all have come or failed.</summary>
    public void DownloadMultipleFiles(string[] fileNames, string[] md5Arry, Action? onCompleted) {
        // Names and sums belong together by index, so unequal lengths fetch nothing; the caller is
        // still answered and doesn't wait forever.
        if (fileNames.Length != md5Arry.Length) {
            Log.Error("[VideoManager] DownloadMultipleFiles: 文件名数组和MD5数组长度不匹配。");
            onCompleted.Answer();
            return;
        }
        Log.Info($"[VideoManager] DownloadMultipleCdnFiles: 开始下载 {fileNames.Length} 个文件。");
        // Set to the full count before the first request, because an answer can come while the
        // loop is still running.
        int left = fileNames.Length;
        // With no files no answer would ever bring the count to 0, so it is given here, and the
        // loop then runs zero times.
        if (left == 0) onCompleted.Answer();
        for (int i = 0; i < fileNames.Length; i++) ReqDownCdnFiles(fileNames[i], md5Arry[i], null, _ => {
            // Decrement returns the new count: with three files the answers see 2, 1 and 0, in
            // whatever order they come, and only the last goes on. A failed file counts too, since
            // its empty path also arrives here. Interlocked keeps the count right if answers come
            // on different threads.
            if (Interlocked.Decrement(ref left) != 0) return;
            Log.Info($"[VideoManager] DownloadMultipleFiles: 所有 '{fileNames.Length}' 个文件下载尝试完成。触发回调。");
            onCompleted.Tell();
        });
    }

    /// <summary>In lower-case digits; none without the file.</summary>
    internal static string? CalculateFileMD5(string filePath) {
        if (File.Exists(filePath)) return Utility.CalculateMD5(filePath);
        Log.Warning($"[VideoManager] MD5计算：文件不存在: {filePath}");
        return null;
    }

    // ---- channels ----

    /// <summary>Whether the latest film of a channel is the one that was asked for with this callback.</summary>
    internal bool HasFilmOf(int channel, Action onVideoStarted) =>
        _channelContexts.GetValueOrDefault((VideoChannel)channel)?.OnVideoStartedCallback == onVideoStarted;

    /// <summary>
    /// True promises a context that isn't null. Each miss logs an error, so asking in every frame
    /// before Init fills the log.
    /// </summary>
    bool TryGetContextWithPlayer(VideoChannel channel, [System.Diagnostics.CodeAnalysis.NotNullWhen(true)] out PlayerChannelContext? context) {
        if (_channelContexts.TryGetValue(channel, out context)) return true;
        Log.Error($"[VideoManager] 通道 '{channel}' IVideoPlayer 未初始化。请确认 Init 已执行。");
        return false;
    }

    /// <summary>
    /// Takes 0 for Main, 1 for Secondary and 2 for Loading, and refuses others such as 3 or -1. The
    /// channel is set even when the answer is false, so it may be used only after true; the
    /// operation's name tells in the log which call brought the bad number.
    /// </summary>
    static bool TryParseChannelWithLog(int value, string operation, out VideoChannel channel) {
        channel = (VideoChannel)value;
        if (Enum.IsDefined(channel)) return true;
        Log.Error($"[VideoManager] {operation} 失败：非法通道值 '{value}'。");
        return false;
    }
}

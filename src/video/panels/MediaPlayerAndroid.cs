/*
 * Makes the players of a MediaPlayer with decoder options chosen for the device, and starts the
 * film over when memory runs short. The base class calls NewPlayer when it needs a player; on
 * Android that goes through CreateAndroidPlayer and Options, elsewhere to the base. The options
 * are put together once for each new player, from the stored fields and what the device reports.
 */
using System.Collections;
using Engine;
using Engine.Scenes;
using orvel.libvlc.Core;
using orvel.libvlc.Platform;

namespace orvel.libvlc;

/// <summary>Shows a film in a raw image, with options of the decoder that fit a phone. On other devices it is a plain <see cref="MediaPlayer"/>.</summary>
public sealed partial class MediaPlayerAndroid : MediaPlayer {
    /// <summary>Saves work on weak phones, and begins anew when memory is short.</summary>
    [Stored] public bool m_ReduceResolutionOnLowMemory = true;
    [Stored] public bool m_UseHardwareAcceleration = true;
    /// <summary>In milliseconds.</summary>
    [Stored] public int m_NetworkCachingTime = 3000;

    bool m_HasReportedMemoryWarning;

    private protected override VlcMediaPlayer NewPlayer() =>
        PlatformManager.IsAndroid ? CreateAndroidPlayer(m_Url, m_Width, m_Height, m_Mute) : base.NewPlayer();
    /// <summary>
    /// Has to agree with NewPlayer: on Android the player is made outside the pool, so CleanUp
    /// disposes of it even when m_UseObjectPool is set.
    /// </summary>
    private protected override bool IsPooled => !PlatformManager.IsAndroid && base.IsPooled;

    public VlcMediaPlayer CreateAndroidPlayer(string url, int width, int height, bool mute) {
        string[] options = Options();
        Log.Info($"为Android创建VLC播放器，URL: {url}, 分辨率: {width}x{height}, 参数: {string.Join(", ", options)}");
        return new(width, height, url, mute, options);
    }

    internal string[] Options() {
        var device = App.Device;
        // Needs both the switch and a weak device. It only adds decoder options; width and height
        // stay as they are.
        bool isWeak = m_ReduceResolutionOnLowMemory && PlatformManager.IsLowEndDevice;
        bool usesHardware = m_UseHardwareAcceleration && PlatformManager.SupportsHardwareDecoding;
        Log.Info(usesHardware ? "启用Android MediaCodec硬件解码" : "使用软件解码器");
        string model = device.Model.ToLowerInvariant();
        Log.Info($"Android设备信息: 型号={device.Model}, 内存={device.MemoryMegabytes}MB, 处理器={device.ProcessorCount}核, 图形API={device.GraphicsVersion}");
        string[] weak = isWeak ? ["--avcodec-fast", "--avcodec-skiploopfilter=all", "--sout-ffmpeg-strict=-2", "--clock-jitter=0", "--clock-synchro=0"] : [];
        string[] own = [];
        // The model is in small letters by now, and the first match wins: "Redmi 9" gets both
        // options of the second branch.
        if (model.Contains("samsung")) own = ["--live-caching=1500"];
        else if (model.Contains("xiaomi") || model.Contains("redmi")) own = ["--live-caching=1500", "--audio-time-stretch"];
        return [
            "--no-xlib", "--no-video-title-show", "--no-stats", "--no-snapshot-preview", $"--network-caching={m_NetworkCachingTime}",
            "--android-display-chroma=RV24", .. weak, usesHardware ? "--codec=mediacodec,all" : "--codec=all", .. own
        ];
    }

    /// <summary>In milliseconds; for the next player.</summary>
    public void SetNetworkCaching(int milliseconds) {
        // A negative time leaves the old one in place; 0 is accepted.
        if (milliseconds < 0) { Log.Error("网络缓冲时间不能为负值"); return; }
        m_NetworkCachingTime = milliseconds;
        if (IsPlaying) Refresh();
    }

    protected override void OnCreated() {
        base.OnCreated();
        if (!PlatformManager.IsAndroid) Log.Warning("MediaPlayerAndroid组件在非Android平台上运行，部分功能可能不可用");
        App.MemoryLow += OnLowMemory;
    }

    protected override void OnDestroyed() {
        // The event would otherwise go on holding this component and calling it after its end.
        App.MemoryLow -= OnLowMemory;
        base.OnDestroyed();
    }

    void OnLowMemory() {
        // The warning is logged once for each component, but the film starts over at each report
        // that finds it playing.
        if (!m_HasReportedMemoryWarning) Log.Warning("Android设备内存不足警告 - 考虑降低视频质量或关闭其他应用");
        m_HasReportedMemoryWarning = true;
        if (!m_ReduceResolutionOnLowMemory || !IsPlaying) return;
        Stop();
        StartRoutine(PlayAgain());
    }

    IEnumerator PlayAgain() {
        // Play looks again whether the object is on, so nothing begins if it was switched off
        // during this half second.
        yield return Wait.Seconds(0.5f);
        Play();
    }
}

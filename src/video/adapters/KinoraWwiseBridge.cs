using Client.Audio;
using Engine;
using Engine.Scenes;
using Engine.Sounds;
using Engine.Videos;

namespace Vexmoor.Base;

/// <summary>
/// Carries the sound of a film to the sounds of the game, as the event "VideoInput". The mixer asks for each channel in turn; the film gives all
/// channels by turns, so they wait in a ring of one second.
/// </summary>
public sealed class KinoraWwiseBridge : Component {
    const string WWISE_VIDEO_EVENT = "VideoInput";
    const int SOURCE_SAMPLE_RATE_FALLBACK = 48000, PREBUFFER_MS = 30, GRAB_WATERMARK_MS = 100;
    const float Ahead = 0.035f;                         // as long as samples wait here and in the mixer's block, so that they are heard with their picture

    readonly Lock _bufferLock = new();
    volatile VideoPlayer? _mediaPlayer;
    volatile bool _isPlaying;
    uint _currentPlayingID;
    SceneObject? _wwiseEventTarget;
    float[] _grabBuffer = [], _ringBuffer = [];
    int _readPos, _availableSamples, _prebufferInterleaved, _grabWatermarkInterleaved;
    int _kinoraChannelCount = 2, _wwiseChannelCount = 1, _sourceSampleRate = SOURCE_SAMPLE_RATE_FALLBACK;
    bool _primed, _isQuitting;

    // ---- from the main thread ----

    /// <summary>From now on the film is heard through here alone.</summary>
    public void StartBridge(VideoPlayer? mediaPlayer) {
        if (!mediaPlayer.Alive()) { Log.Error("[KinoraWwiseBridge] StartBridge 失败: MediaPlayer 参数为 null"); return; }
        StopBridge();
        (_mediaPlayer, _isPlaying) = (mediaPlayer, true);
        mediaPlayer.Muted = true;
        string path = mediaPlayer.Location;
        int known = mediaPlayer.SampleRate > 0 ? mediaPlayer.SampleRate : Mp4SampleRate.Read(path);
        _sourceSampleRate = known > 0 ? known : SOURCE_SAMPLE_RATE_FALLBACK;
        Log.Info($"[KinoraWwiseBridge] 视频音频采样率: {_sourceSampleRate}Hz (解析={known}, 路径={path})");
        Post();
    }

    // The mixer asks for the format only once, so the film must know its own.
    void Post() {
        if (!_isPlaying || _currentPlayingID != 0 || _mediaPlayer is not { SampleRate: > 0 } mediaPlayer) return;
        _wwiseEventTarget ??= new SceneObject("KinoraWwiseBridge_EventTarget", Transform);
        _currentPlayingID = AD_WwiseManager.Instance.PostAudioInputEvent(
            WWISE_VIDEO_EVENT, _wwiseEventTarget, OnAudioSamplesRequested, OnAudioFormatRequested, StopBridge);
        if (_currentPlayingID == 0) StopBridge();
    }

    /// <summary>The film is heard by itself again.</summary>
    public void StopBridge() {
        if (!_isPlaying) return;
        _isPlaying = false;
        if (_mediaPlayer is { } player && player.Alive()) player.Muted = false;
        _mediaPlayer = null;
        if (_currentPlayingID != 0) AD_WwiseManager.Instance.StopAudioInputEvent(_currentPlayingID);
        _currentPlayingID = 0;
        if (_wwiseEventTarget.Alive()) _wwiseEventTarget.Destroy();
        _wwiseEventTarget = null;
    }

    /// <summary>After a jump: what waits belongs to another time.</summary>
    public void FlushBuffer() { if (_isPlaying) lock (_bufferLock) (_readPos, _availableSamples, _primed) = (0, 0, false); }

    protected override void OnUpdate() => Post();

    protected override void OnDisabled() { if (!_isQuitting) StopBridge(); }

    protected override void OnQuit() {
        _isQuitting = true;
        _isPlaying = false;
        if (_currentPlayingID != 0) AD_WwiseManager.Instance.StopAudioInputEvent(_currentPlayingID);
        _currentPlayingID = 0;
    }

    // ---- from the mixer's thread ----

    void OnAudioFormatRequested(uint playingID, SampleFormat format) {
        if (!_isPlaying || _mediaPlayer is not { } player) return;
        // The player knows better than the file, which may state half of it.
        int rate = player.SampleRate > 0 ? player.SampleRate : _sourceSampleRate, channels = player.SampleChannels > 0 ? player.SampleChannels : 2;
        (format.SampleRate, format.Channels) = (rate, channels);
        lock (_bufferLock) {
            (_sourceSampleRate, _kinoraChannelCount, _wwiseChannelCount) = (rate, channels, format.Channels);
            (_grabBuffer, _ringBuffer) = (new float[channels * (rate / 5)], new float[rate * channels]);
            (_prebufferInterleaved, _grabWatermarkInterleaved) = (channels * (rate * PREBUFFER_MS / 1000), channels * (rate * GRAB_WATERMARK_MS / 1000));
            (_readPos, _availableSamples, _primed) = (0, 0, false);
        }
    }

    bool OnAudioSamplesRequested(uint playingID, int channelIndex, float[] samples) {
        if (!_isPlaying || _mediaPlayer is not { } player || channelIndex >= _wwiseChannelCount) {
            Array.Clear(samples);
            return false;
        }
        if (channelIndex == 0 && _availableSamples < _grabWatermarkInterleaved) Grab(player);
        lock (_bufferLock) {
            int frames = _availableSamples / _kinoraChannelCount;
            if (!_primed && _availableSamples < _prebufferInterleaved || frames < samples.Length) {
                _primed = false;
                Array.Clear(samples);
                return player.IsPlaying || player.IsPaused;
            }
            _primed = true;
            for (int i = 0, at = _readPos + channelIndex; i < samples.Length; i++, at += _kinoraChannelCount) samples[i] = _ringBuffer[at % _ringBuffer.Length];
            if (channelIndex == _wwiseChannelCount - 1) Drop(samples.Length * _kinoraChannelCount);
            return true;
        }
    }

    void Grab(VideoPlayer player) {
        player.CatchUp(begins: !_primed);
        int got = player.TakeSamples(_grabBuffer, _grabBuffer.Length, Ahead);
        lock (_bufferLock) {
            for (int i = 0, at = _readPos + _availableSamples; i < got; i++, at++) _ringBuffer[at % _ringBuffer.Length] = _grabBuffer[i];
            _availableSamples += got;
            if (_availableSamples > _ringBuffer.Length) Drop(_availableSamples - _ringBuffer.Length);
        }
    }

    void Drop(int count) => (_readPos, _availableSamples) = ((_readPos + count) % _ringBuffer.Length, _availableSamples - count);
}

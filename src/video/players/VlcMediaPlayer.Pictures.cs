using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Engine;
using static orvel.libvlc.Core.LibVlc;

namespace orvel.libvlc.Core;

// The way of the pictures: the decoder writes into one array, the newest one waits in another, and the caller has the third.
public sealed unsafe partial class VlcMediaPlayer {
    const int _channels = 3;
    const byte Grey = 50;

    static readonly Dictionary<nint, VlcMediaPlayer> _playerInstances = [];
    static nint lastKey;

    readonly Lock pictures = new();
    readonly int wantedWidth, wantedHeight;
    byte[] writing = [], _currentImage = [], taken = [];
    int _width, _height;
    nint key;
    bool _update, _needToUpdateTimestamp;
    volatile bool _hasReceivedAnyImage;
    double _lastImageReceivedTime;

    /// <summary>In pixels; 0 until the film is known, unless it was asked for.</summary>
    internal int Width => _width > 0 ? _width : Math.Max(0, wantedWidth);
    internal int Height => _height > 0 ? _height : Math.Max(0, wantedHeight);

    /// <summary>True when a picture has come. The array belongs to the caller until the next one is taken.</summary>
    public bool CheckForImageUpdate(out byte[]? currentImage) {
        sound?.Step();
        currentImage = null;
        lock (pictures) {
            if (_needToUpdateTimestamp) (_lastImageReceivedTime, _needToUpdateTimestamp) = (Time.Game, false);
            if (!_update) return false;
            (_currentImage, taken, _update) = (taken, _currentImage, false);
            currentImage = taken;
            return true;
        }
    }

    /// <summary>For how many seconds no picture has come.</summary>
    public float NoImageDataReceivedTime =>
        _lastImageReceivedTime > 0 ? (float)(Time.Game - _lastImageReceivedTime) : State == libvlc_state_t.libvlc_Playing ? MostSeconds : 0;

    // After a pause or a jump the time without pictures counts from now.
    internal void CountAnew() { if (_lastImageReceivedTime > 0) _lastImageReceivedTime = Time.Game; }

    void ForgetPictures() {
        _hasReceivedAnyImage = false;
        CountAnew();
    }

    void SetBlankFrame() {
        lock (pictures) {
            if (_currentImage.Length == 0) return;
            _currentImage.AsSpan().Fill(Grey);
            _update = true;
        }
    }

    void SetupCallbacks() {
        lock (_playerInstances) _playerInstances.Add(key = ++lastKey, this);
        libvlc_video_set_callbacks(_mediaPlayer, &OnLock, null, &OnDisplay, key);
        libvlc_video_set_format_callbacks(_mediaPlayer, &OnShape, null);
        _ = libvlc_event_attach(libvlc_media_player_event_manager(_mediaPlayer), EncounteredError, &OnError, key);
    }

    // Its decoder may still draw there.
    void HandPictures(VlcMediaPlayer to) {
        lock (pictures) {
            lock (_playerInstances) _playerInstances[key] = to;
            writing = [];
            if (_width > 0) Shape(_width, _height);
        }
    }

    void Unregister() { lock (_playerInstances) _playerInstances.Remove(key); }

    // ---- the decoder's threads ----

    static VlcMediaPlayer GetPlayerInstance(nint key) { lock (_playerInstances) return _playerInstances[key]; }

    // The decoder draws its pictures in the size that it is told here.
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static uint OnShape(nint* key, byte* format, uint* width, uint* height, uint* pitches, uint* lines) {
        "RV24"u8.CopyTo(new(format, 4));
        var player = GetPlayerInstance(*key);
        if (player is { wantedWidth: > 0, wantedHeight: > 0 }) (*width, *height) = ((uint)player.wantedWidth, (uint)player.wantedHeight);
        else if (player.SeenSize() is { } seen) (*width, *height) = seen;
        if (*width == 0 || *height == 0) (*width, *height) = (1280, 720);
        (*pitches, *lines) = (*width * _channels, *height);
        player.Shape((int)*width, (int)*height);
        return 1;
    }

    void Shape(int width, int height) {
        lock (pictures) {
            if (width == _width && height == _height && writing.Length > 0) return;
            int size = width * height * _channels;
            (_width, _height, _update) = (width, height, false);
            writing = GC.AllocateArray<byte>(size, pinned: true);
            _currentImage = GC.AllocateArray<byte>(size, pinned: true);
            taken = GC.AllocateArray<byte>(size, pinned: true);
        }
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint OnLock(nint key, nint* planes) {
        *planes = (nint)Unsafe.AsPointer(ref GetPlayerInstance(key).writing[0]);
        return *planes;
    }

    // One that nobody has taken yet stays; the decoder then draws over its last one.
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static void OnDisplay(nint key, nint picture) {
        var player = GetPlayerInstance(key);
        lock (player.pictures) {
            if (player._update) return;
            (player.writing, player._currentImage) = (player._currentImage, player.writing);
            (player._update, player._hasReceivedAnyImage, player._needToUpdateTimestamp) = (true, true, true);
        }
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static void OnError(void* happened, nint key) => GetPlayerInstance(key).hasFailed = true;
}

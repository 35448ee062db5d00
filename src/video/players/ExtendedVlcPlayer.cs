using Engine;
using static orvel.libvlc.Core.LibVlc;

namespace orvel.libvlc.Core;

/// <summary>Asks and sets of a player what it doesn't offer itself. Without a film everything is 0 or false.</summary>
public sealed class ExtendedVlcPlayer(VlcMediaPlayer player) {
    const long Day = 86_400_000;                        // milliseconds

    readonly VlcMediaPlayer _player = player ?? throw new ArgumentNullException(nameof(player));

    nint Handle => _player.PlayerHandle;

    /// <summary>In milliseconds.</summary>
    public long GetTime() => Handle == 0 ? 0 : Math.Max(0, libvlc_media_player_get_time(Handle));
    /// <summary>In milliseconds.</summary>
    public bool SetTime(long time) {
        if (Handle == 0) return false;
        _player.Seek(time);
        return true;
    }

    /// <summary>In milliseconds; 0 until it is known, and for what has no end.</summary>
    public long GetLength() {
        if (Handle == 0) return 0;
        long length = _player.GetDuration();
        return length > 0 || _player.MediaHandle == 0 ? length : Math.Max(0, libvlc_media_get_duration(_player.MediaHandle));
    }

    /// <summary>0 at the start, 1 at the end.</summary>
    public float GetPosition() => Handle == 0 ? 0 : Math.Clamp(libvlc_media_player_get_position(Handle), 0, 1);
    /// <summary>0 at the start, 1 at the end. What has ended or was stopped begins there the next time.</summary>
    public bool SetPosition(float position) {
        if (Handle == 0 || float.IsNaN(position)) return false;
        _player.SeekPart(Math.Clamp(position, 0, 1));
        return true;
    }

    /// <summary>0 to 100.</summary>
    public int GetVolume() => _player.Sound is { } sound ? (int)MathF.Round(sound.Volume * 100) : 0;
    /// <summary>0 to 100.</summary>
    public bool SetVolume(int volume) {
        if (_player.Sound is not { } sound) return false;
        sound.Volume = volume / 100f;
        return true;
    }

    public bool SetMute(bool mute) {
        if (_player.Sound is not { } sound) return false;
        sound.IsMuted = mute;
        return true;
    }

    public bool IsMuted() => _player.Sound is { IsMuted: true };

    /// <summary>It has no length, or one of more than a day.</summary>
    public bool IsLiveStream() => IsLive(GetLength());

    internal static bool IsLive(long length) => length is 0 or >= Day;

    public bool IsSeekable() => Handle != 0 && libvlc_media_player_is_seekable(Handle) != 0;

    /// <summary>Without an effect: every call asks the player anew.</summary>
    public void RefreshPointers() { }

    /// <summary>In pixels; false until it is known.</summary>
    public bool GetVideoResolution(out int width, out int height) {
        (width, height) = _player.VideoTrack is { } track ? ((int)track.i_width, (int)track.i_height) : (0, 0);
        return width > 0 && height > 0;
    }

    /// <summary>Such as "1080p"; empty until it is known.</summary>
    public string GetResolutionDescription() => GetVideoResolution(out int width, out int height) ? Describe(width, height) : "";

    internal static string Describe(int width, int height) => height switch {
        >= 2160 => "4K", >= 1440 => "2K", >= 1080 => "1080p", >= 720 => "720p", >= 480 => "480p", >= 360 => "360p", >= 240 => "240p", _ => $"{width}x{height}"
    };
}

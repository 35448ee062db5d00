using Engine;
using static orvel.libvlc.Core.LibVlc;

namespace orvel.libvlc.Core;

// What the file says of its pictures. It may take the decoder a while to know.
public sealed partial class VlcMediaPlayer {
    const int MostTries = 60;

    libvlc_video_track_t? _videoTrack;

    /// <summary>None until it is known, and for a film without pictures.</summary>
    public libvlc_video_track_t? VideoTrack { get { lock (handles) return _videoTrack ??= _media == 0 ? null : GetVideoTrack(_media); } }

    async Task TrackReader(int number) {
        await Task.Delay(1000);
        for (int tries = 1; tries <= MostTries; tries++) {
            lock (handles) {
                if (number != starts || _mediaPlayer == 0) return;
                if (State == libvlc_state_t.libvlc_Error) { Log.Error("媒体播放出错，无法获取轨道信息"); return; }
                if ((_videoTrack = GetVideoTrack(_media)) != null) return;
            }
            await Task.Delay(Math.Min(500 + 100 * tries, 2000));
        }
        Log.Error("已超过最大尝试获取视频轨道次数，打开失败");
    }

    static unsafe libvlc_video_track_t? GetVideoTrack(nint media) {
        libvlc_media_track_t** tracks;
        uint count = libvlc_media_tracks_get(media, &tracks);
        if (tracks == null) return null;
        try {
            for (uint i = 0; i < count; i++) {
                var track = tracks[i];
                if (track == null || track->i_type != libvlc_track_type_t.libvlc_track_video || track->details == 0) continue;
                if (*(libvlc_video_track_t*)track->details is { i_width: > 0, i_height: > 0 } seen) return seen;
            }
            return null;
        } finally { libvlc_media_tracks_release(tracks, count); }
    }

    // Called while the film opens, which may be inside a call that holds the handles.
    (uint, uint)? SeenSize() => _media is not 0 and var media && GetVideoTrack(media) is { } track ? (track.i_width, track.i_height) : null;
}

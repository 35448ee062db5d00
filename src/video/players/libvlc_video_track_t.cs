namespace orvel.libvlc.Core;

/// <summary>The pictures of a film, as its file tells of them; laid out like the decoder's own record.</summary>
public struct libvlc_video_track_t {
    public uint i_height, i_width, i_sar_num, i_sar_den, i_frame_rate_num, i_frame_rate_den;
}

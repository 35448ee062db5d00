namespace orvel.libvlc.Core;

/// <summary>One track of a film; laid out like the decoder's own record.</summary>
public struct libvlc_media_track_t {
    public uint i_codec, i_original_fourcc;
    public int i_id;
    public libvlc_track_type_t i_type;
    public int i_profile, i_level;
    /// <summary>To a record of its type.</summary>
    public nint details;
}

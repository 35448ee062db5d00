namespace orvel.libvlc.Core;

/// <summary>What a track of a film holds.</summary>
public enum libvlc_track_type_t { libvlc_track_unknown = -1, libvlc_track_audio, libvlc_track_video, libvlc_track_text }

namespace orvel.libvlc.Core;

/// <summary>How far the decoder has looked into a film.</summary>
public enum libvlc_media_parsed_status_t {
    libvlc_media_parsed_status_none, libvlc_media_parsed_status_pending, libvlc_media_parsed_status_done,
    libvlc_media_parsed_status_failed, libvlc_media_parsed_status_timeout
}

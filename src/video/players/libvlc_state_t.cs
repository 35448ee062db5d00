namespace orvel.libvlc.Core;

/// <summary>What a player is doing. Names and values are those of the decoder.</summary>
public enum libvlc_state_t {
    libvlc_NothingSpecial, libvlc_Opening, libvlc_Buffering, libvlc_Playing, libvlc_Paused, libvlc_Stopped, libvlc_Ended, libvlc_Error
}

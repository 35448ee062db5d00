using MemoryPack;

namespace Client.Stage;

/// <summary>Effects and sounds of one state.</summary>
[MemoryPackable]
public sealed partial class RD_AnimationStateAdditionalData {
    public List<RD_Animation_Event_AttachGFX?>? m_kGfxEventList = [];
    public List<RD_Animation_Event_AttachAudio?>? m_kAudioEventList = [];
}

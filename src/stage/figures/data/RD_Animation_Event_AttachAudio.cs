using Client.Base;
using MemoryPack;

namespace Client.Stage;

/// <summary>A sound that is heard at a time within a state.</summary>
[MemoryPackable]
public sealed partial class RD_Animation_Event_AttachAudio : RD_Animation_Event_Base {
    /// <summary>Events of sound banks. Only the first is played.</summary>
    public List<string?>? m_kAudioResNameList = [];
    public bool m_bBind;
    /// <summary>It sounds as long as it wants, from the beginning of the state on.</summary>
    public bool m_bBindModel;
    /// <summary>It sounds again each time that the state begins again.</summary>
    public bool m_bLoopTrigger;
    /// <summary>Only tools read the rest.</summary>
    public int m_iMaxPlayingCount = 3;
    public float m_fVolume = 1;
    public int m_iLoopCount = 1;

    static partial void StaticConstructor() => PackedTextAttribute.Register();

    /// <summary>What is played; none when it names nothing.</summary>
    internal string? Sound => m_kAudioResNameList is [{ Length: > 0 } first, ..] ? first : null;
}

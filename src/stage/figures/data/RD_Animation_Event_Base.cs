using MemoryPack;

namespace Client.Stage;

/// <summary>Something that happens at a time within a state.</summary>
[MemoryPackable]
public partial class RD_Animation_Event_Base {
    /// <summary>Only tools read these two.</summary>
    public bool m_bIsTrigger;
    public int m_iEventID;
    /// <summary>Seconds of the state that have been played when its time begins.</summary>
    public float m_fTriggerStartTime;
    /// <summary>How many seconds it lasts.</summary>
    public float m_fTriggerLength = 1;

    /// <summary>At the beginning of each play.</summary>
    public virtual void Init() { }
}

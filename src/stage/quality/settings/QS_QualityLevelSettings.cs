/*
 * Gathers the tables for fights, pictures, network and memory in one asset. Network and memory are
 * nested twice, by platform and then by level, while fights are listed by level alone. The lists
 * start empty, so a search must allow for a missing platform as well as a missing level.
 */
using Engine;
using Engine.Assets;

namespace ZkQS;

/// <summary>
/// Runs from 0 to 4 like VeryLow to VeryHigh in QualityGradeType, so grade 3 casts to High. None
/// (-1) and ENum (5) have no partner.
/// </summary>
public enum EnumQualityLevel { Poor, Low, Medium, High, Extreme }

/// <summary>Tables of what each quality level means on each platform, written by makers.</summary>
public sealed partial class QS_QualityLevelSettings : Asset {
    [Stored] public QS_FightSettingTable m_kFightSettingTable = new();
    [Stored] public QS_RenderSettingTable m_kRenderSettingTable = new();
    [Stored] public QS_NetWorkSettingTable m_kNetWorkSettingTable = new();
    [Stored] public QS_MemorySettingTable m_kMemorySettingTable = new();
    [Stored] public bool isPC;
}

[Stored]
public sealed partial class QS_NetWorkSettingTable { public List<NetWorkPlatformSetting> m_kQualityLevels = []; }

[Stored]
public sealed partial class NetWorkPlatformSetting {
    public int m_ePlatformName;
    public List<NetWorkSetting> m_kNetWorkSettings = [];
}

[Stored]
public sealed partial class NetWorkSetting {
    public EnumQualityLevel m_eQualityLevel;
    public int m_iOneCallArrayCount, m_iMaxOncCallArrayCount;
    public float m_fMessageDropTimeOut, m_fMessageReplaceTimeOut, m_fNextFrameTimeOut;
}

[Stored]
public sealed partial class QS_MemorySettingTable { public List<MemoryPlatformSetting> m_kQualityLevels = []; }

[Stored]
public sealed partial class MemoryPlatformSetting {
    public int m_ePlatformName;
    public List<MemorySetting> m_kMemorySettings = [];
}

[Stored]
public sealed partial class MemorySetting {
    public EnumQualityLevel m_eQualityLevel;
    public int m_iTimeSlice, m_iBufferSize, m_iTimeSliceForLoading, m_iBufferSizeForLoading;
}

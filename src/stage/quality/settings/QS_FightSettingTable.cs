/*
 * Holds the limits on fight effects as a tree of plain data: one entry per level in a list, split
 * by kind of effect, then by whose it is or how near, down to QualityParam beside a few bare
 * counts. Field initialisers build the whole branch, so a new QS_FightSetting has no null inside,
 * while the list itself starts empty. The list keeps levels neither sorted nor unique, so an index
 * into it is no level; m_eQualityLevel is.
 */
using Engine;

namespace ZkQS;

public enum EnumGfxQualityType { Cull, Low, Medium, High }

public enum EnumGfxControlParamType { Quality, QualityAndMaxNumber, QualityAndMinInterval }

/// <summary>How many effects a fight may have at each quality level, and how rich they are.</summary>
[Stored]
public sealed partial class QS_FightSettingTable { public List<QS_FightSetting> QualityLevels = []; }

[Stored]
public sealed partial class QS_FightSetting {
    public EnumQualityLevel m_eQualityLevel;
    public GfxTypeSkillSetting m_kSkillSetting = new();
    public GfxTypeBuffAndBeAtkSetting m_kBeAttack = new(), m_kBuff = new();
    public GfxTypePetSetting m_kPetAttack = new();
    public GfxTypeTriggerSetting m_kTrigger = new();
}

[Stored]
public sealed partial class GfxTypeSkillSetting {
    public QualityParam m_kSelf = new();
    public GfxTypeRelationSetting m_kCenter = new(), m_kEdge = new();
    public int m_iMaxGfxCountEverySecond, m_iMaxGhostCountForLocalPlayer, m_iMaxGhostCountForBoss, m_iMaxGhostCountForOther;
}

[Stored]
public sealed partial class GfxTypeRelationSetting {
    public QualityParam m_kTeam = new(), m_kFriend = new(), m_kEnemy = new(), m_kBoss = new(), m_kOther = new();
}

[Stored]
public sealed partial class GfxTypeBuffAndBeAtkSetting { public GfxTypeDistanceSetting m_kSelf = new(), m_kBoss = new(), m_kOther = new(); }

[Stored]
public sealed partial class GfxTypeDistanceSetting { public QualityParam m_kCenter = new(), m_kEdge = new(); }

[Stored]
public sealed partial class GfxTypePetSetting { public GfxTypeDistanceSetting m_kSelf = new(), m_kOther = new(); }

[Stored]
public sealed partial class GfxTypeTriggerSetting { public QualityParam m_kSelf = new(), m_kCenter = new(), m_kEdge = new(); }

[Stored]
public sealed partial class QualityParam {
    /// <summary>
    /// A new QualityParam starts at the zero values, which are Quality here and Cull below. Both
    /// limits are stored whichever kind is chosen.
    /// </summary>
    public EnumGfxControlParamType m_eParamType;
    public EnumGfxQualityType m_eQuality;
    public int m_iMaxNumber;
    public float m_fMinInterval;
}

/*
 * Nests picture settings by platform and then by level, as plain data that applies nothing by
 * itself. A new RenderSetting has all switches off and all numbers at 0.
 */
using Engine;

namespace ZkQS;

public enum EnumRoleOutline { SelectAndDefault, SelectAndMySelf, OnlySelect, MySelf }

public enum EnumAtmosphereType { None, Fog }

/// <summary>What pictures show at each quality level; the fields are those that <see cref="QS_RenderLevel"/> sets.</summary>
[Stored]
public sealed partial class QS_RenderSettingTable { public List<PlatformSetting> m_kQualityLevels = []; }

[Stored]
public sealed partial class PlatformSetting {
    public int m_ePlatformName;
    public List<RenderSetting> m_kRenderSettings = [];
}

[Stored]
public sealed partial class RenderSetting {
    public EnumQualityLevel m_eQualityLevel;
    /// <summary>
    /// An int in spite of its prefix, as is the height of QS_RenderLevel.SetResolution, which
    /// clamps it between 1 and the display's short side.
    /// </summary>
    public int m_fHeight;
    public float m_fhd;
    public int m_iFps;
    public bool m_bShowPostEffect, m_bShowShadow, m_bShowOutLine, m_bShowDepthAndColor, m_bUseStreamMipMap;
    public int m_iMipmapsMemoryBudget, m_iMipmapsMaxLevelReduction, m_iMipmapsRenderersPerFrame, m_iMipmapsMaxFileIORequests, m_iRealTimeShowTexture;
    public bool m_bShowMonsterShadow, m_bShowRoleShadow;
    /// <summary>
    /// QS_RenderLevel.SetShaderLOD raises lower levels to 300.
    /// </summary>
    public int m_iRTSize, m_iShaderLod;
    public EnumRoleOutline m_iRoleOutlineType;
    public bool m_bObstructedOutline;
    public EnumAtmosphereType m_iAtmosphereType;
}

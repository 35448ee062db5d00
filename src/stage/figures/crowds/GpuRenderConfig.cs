using Engine;
using Engine.Assets;
using Engine.Graphics;

namespace Client.Stage;

/// <summary>How each part of flat people is drawn.</summary>
[Stored]
public sealed partial class GpuRenderConfig : Asset {
    public Mesh? m_kCharacterMesh;
    public Material? m_kCharacterBodyMat, m_kCharacterHeadMat, m_kCharacterWeaponMat, m_kCharacterWingMat, m_kCharacterTrailMat, m_kCharacterDressMat;
    /// <summary>Where heads, tools and wings sit on bodies, and what heads wear on heads.</summary>
    public Texture2D? m_kAnchorBodyTex, m_kAnchorHeadTex;

    // Only tools read the rest.
    public List<Texture2D?> m_kDropTextures = [];
    public int m_iExtraObjMaxCount;
    public List<string> m_kBodyAnchorDatas = [], m_kHeadAnchorDatas = [];
}

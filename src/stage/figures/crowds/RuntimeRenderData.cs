using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Graphics;

namespace Client.Stage;

/// <summary>The finished sheet of one part of flat people, and where its pictures sit. Nothing in the game reads it; tools do.</summary>
[Stored]
public sealed partial class RuntimeRenderData : Asset {
    public string m_sKeyName = "";
    public Texture2D? m_kTextureAtlas, m_kTextureAniInfo;
    public int m_iRow, m_iColum, m_iPartType;
    public List<RuntimeFrameData> m_kAnis = [];
}

/// <summary>One picture of the sheet.</summary>
[Stored]
public sealed partial class RuntimeFrameData {
    public int m_iKey;
    public Vector2 m_vAnchorPos, m_vOffsetPos;
}

using Engine.Assets;
using Engine.Scenes;

namespace HotSwap;

/// <summary>The atlases that one template of the interface uses.</summary>
[Engine.Stored]
public sealed partial class UI_LinkAtlasData {
    public string m_sUIPrefabName = "";
    public List<string> m_kLinkAtlas = [];
}

/// <summary>Which template uses which atlases.</summary>
public sealed partial class UI_LinkAtlasList : Asset {
    [Engine.Stored] public List<UI_LinkAtlasData> m_kLinkAtlasDatas = [];
    [Engine.Stored] public List<string> m_kRuntimeAtlas = [];
    [Engine.Stored] public List<string> m_kOneSpriteNames = [];
}

using Engine;
using Engine.Assets;
using Engine.Graphics;

namespace HUDUber;

/// <summary>Which panels there are, and what they are drawn with.</summary>
public sealed partial class MeshUIConfig : Asset {
    /// <summary>A square that fills what is empty of the atlases.</summary>
    [Stored] public string transparentBgPath = "meshui_transparent_texture.png";
    [Stored] public List<MeshUIPrefabConfig> prefabs = [];
    /// <summary>For pictures; animations get the layers after them.</summary>
    [Stored] public int maxAtlasCount = 2;
    [Stored] public int textureArrayLayers = 4;
    [Stored] public Material? material;
    /// <summary>Panels have their own size for an eye with this field of view, so many metres from the player.</summary>
    [Stored] public float baseFov = 25, baseScale = 55;
}

/// <summary>A panel that scripts make by its number.</summary>
[Stored]
public sealed partial class MeshUIPrefabConfig { public int index; public string path = "", displayName = ""; }

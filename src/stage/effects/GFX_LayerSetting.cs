using Engine;
using Engine.Assets;

namespace Client.Stage;

/// <summary>The place of an effect among transparent things.</summary>
[Stored]
public partial struct GfxAssetKeyAndSortingOrder {
    public string Key;
    public int SortOrder;
}

/// <summary>In which order effects are drawn, by name; for tools.</summary>
public sealed partial class GFX_LayerSetting : Asset {
    [Stored] public List<GfxAssetKeyAndSortingOrder> items = [];
    [Stored] public int m_kNowMaxSortingOrder = 100;
}

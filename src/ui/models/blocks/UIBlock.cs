using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>Says which parts of a panel hide what lies behind them.</summary>
public partial class UIBlock : Component {
    [Stored] public List<RawImage> OcclusionImages = [];
}

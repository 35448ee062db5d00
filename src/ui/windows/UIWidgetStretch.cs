using System.Numerics;
using Engine;
using Engine.UI;

namespace Client.UI;

/// <summary>Resizes a part of a panel.</summary>
public partial class UIWidgetStretch : UIWindowStretch {
    /// <summary>What its anchors are fractions of.</summary>
    [Stored] public UIRect? kRoot;

    private protected override Vector2 Room => kRoot.Alive() ? kRoot.Size : default;
}

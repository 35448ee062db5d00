using Engine;
using Engine.Scenes;

namespace Client.UI;

/// <summary>Puts an element into one of its stored states.</summary>
public partial class UIGraphicSwitch : Component {
    /// <summary>A group that collects its members passes it over.</summary>
    [Stored] public bool excludeFromGroupAutoRefresh;

    /// <summary>The text of a key in the present language.</summary>
    public static Func<long, string?>? Translate { get; set; }

    /// <summary>Puts the element into a state.</summary>
    public void GraphicSwitch(int index) { }

    /// <summary>How many states it has.</summary>
    public int GetMaxState() => 0;
}

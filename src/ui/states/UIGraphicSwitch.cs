using Engine.Scenes;

namespace Client.UI;

/// <summary>Puts an element into one of its stored states.</summary>
public partial class UIGraphicSwitch : Component;

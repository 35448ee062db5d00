using Engine.Scenes;

namespace Client.UI;

/// <summary>Tells scripts what one and two fingers do on an element.</summary>
public partial class UI_TouchEvent : Component;

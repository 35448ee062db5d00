using Engine.Scenes;

namespace Client.UI;

/// <summary>Lets items cross the screen one after another.</summary>
public partial class UIAutoScroll : Component;

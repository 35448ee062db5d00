using Engine.Scenes;

namespace Client.UI;

/// <summary>Turns pages.</summary>
public partial class UIScrollSnap : Component;

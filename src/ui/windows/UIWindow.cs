using Engine.Scenes;

namespace Client.UI;

/// <summary>A window that a player moves, resizes and raises.</summary>
public partial class UIWindow : Component;

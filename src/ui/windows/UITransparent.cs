using Engine.Scenes;

namespace Client.UI;

/// <summary>Makes a panel see-through.</summary>
public partial class UITransparent : Component;

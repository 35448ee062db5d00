using Engine.Scenes;

namespace Client.UI;

/// <summary>Tells in which direction a finger swiped.</summary>
public partial class UISwipeZone : Component;

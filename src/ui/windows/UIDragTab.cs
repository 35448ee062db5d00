using Engine.Scenes;

namespace Client.UI;

/// <summary>A tab that can be pulled out of its row.</summary>
public partial class UIDragTab : Component;

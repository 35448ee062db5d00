using Engine.Scenes;

namespace Client.UI;

/// <summary>A drop-down list that scripts fill.</summary>
public partial class DropDownNew : Component;

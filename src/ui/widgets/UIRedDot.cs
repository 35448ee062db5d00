using Engine.Scenes;

namespace Client.UI;

/// <summary>The dot that says there is something new.</summary>
public partial class UIRedDot : Component;

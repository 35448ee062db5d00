using Engine.Scenes;

namespace Client.UI;

/// <summary>A list whose cells come from scripts.</summary>
public partial class LoopScrollRectLua : Component;

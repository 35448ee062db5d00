using Engine.Scenes;

namespace Client.UI;

/// <summary>A list that has cells only for what is seen.</summary>
public partial class LoopList : Component;

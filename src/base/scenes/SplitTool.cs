using Engine.Scenes;

namespace Client.Base;

/// <summary>Marks objects for the content tools; does nothing in the game.</summary>
public class SplitTool : Component;

using Engine.Scenes;

namespace Client.UI;

/// <summary>Marks the canvas that the top content of a panel follows.</summary>
public sealed class UI_Comm_TopCanvasOrder : Component;

using Engine.Scenes;

namespace Client.UI;

/// <summary>Marks a canvas that <see cref="UI_Comm_OrderControl"/> passes over.</summary>
public sealed class UI_Comm_OrderIgnore : Component;

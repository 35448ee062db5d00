using Engine.Scenes;

namespace Client.Hud;

/// <summary>Marks the object whose scene has pictures of its maps.</summary>
public sealed partial class MM_MiniMapCreator : Component;

using Engine.Scenes;

namespace Client.UI;

/// <summary>Lets a player pull an item out of its place.</summary>
public partial class Draggable : Component;

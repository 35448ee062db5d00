using Engine.Scenes;

namespace Client.UI;

/// <summary>Scratches a picture off with the pointer.</summary>
public partial class EraseHandler : Component;

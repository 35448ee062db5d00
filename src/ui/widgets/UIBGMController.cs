using Engine.Scenes;

namespace Client.UI;

/// <summary>The music that belongs to a panel.</summary>
public partial class UIBGMController : Component;

using Engine.Scenes;

namespace Client.UI;

/// <summary>A place where pulled copies can be dropped.</summary>
public partial class UIDragTrigger : Component;

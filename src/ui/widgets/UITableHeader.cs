using Engine;
using Engine.Scenes;

namespace Client.UI;

/// <summary>The head of a table: its parts, for scripts.</summary>
public sealed partial class UITableHeader : Component { [Stored] public SceneObject?[] StaticField = []; }

using Engine;
using Engine.Scenes;

namespace Client.UI;

/// <summary>Tells authors how the pictures of its images begin. The game doesn't read it.</summary>
public sealed partial class AssignImagesByName : Component { [Stored] public string spritePrefix = "vozizadoririv_map_02_01"; }

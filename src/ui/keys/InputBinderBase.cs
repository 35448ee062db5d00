using Engine.Scenes;

namespace Client.UI;

/// <summary>Lets a key press the control that it sits on.</summary>
public partial class InputBinderBase : Component;

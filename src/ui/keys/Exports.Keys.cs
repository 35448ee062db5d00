using Client.Scripts;

namespace Client.UI;

// Keys, and the controls that they press.
[Export(typeof(InputSystemManager), typeof(InputSystemManager.InputActionConfig))]
[Export(typeof(InputEventType), typeof(InputBinderBase), typeof(InputBinder))]
static partial class Exports;

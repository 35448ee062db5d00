using Client.Scripts;

namespace Client.UI;

// What mouse, fingers and stick mean in the world.
[Export(typeof(MyInput), typeof(MyTouchType), typeof(Tq5GameMode), typeof(TouchRayData), typeof(TouchInputProvider), typeof(MyJoyStick), typeof(JoystickArea))]
[Export(typeof(SkillState), typeof(LC_CursorManager), typeof(LC_CursorManager.CursorMode), typeof(enum_CursorType))]
[Export(typeof(SkillInputManager))]
[Export(typeof(UI_CursorAttach), typeof(UI_CursorNode), typeof(UI_CursorTag), typeof(MouseSuspensionTip))]
static partial class Exports;

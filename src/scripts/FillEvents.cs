using GlobalEvent;

namespace Client.Scripts;

/// <summary>Fills what an event carries from a script, as the program does: <c>argument:Init(3, true)</c>.</summary>
static class FillEvents {
    public static void Init(GlobalEventArgBase argument, params object?[] values) {
        switch (values.Length) {
            case 0: argument.Init(); break;
            case 1: argument.Init(values[0]); break;
            case 2: argument.Init(values[0], values[1]); break;
            case 3: argument.Init(values[0], values[1], values[2]); break;
            default: throw new ArgumentException($"An event carries at most 3 values, not {values.Length}");
        }
    }
}

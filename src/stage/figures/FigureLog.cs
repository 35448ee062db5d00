using Engine;
using Vexmoor;

namespace Client.Stage;

/// <summary>What is wrong with figures, told with the script that asked for them, where a game runs.</summary>
static class FigureLog {
    public static void Error(string text) => Tell(LogKind.Error, text);

    public static void Warning(string text) => Tell(LogKind.Warning, text);

    static void Tell(LogKind kind, string text) {
        if (GS_Debug.LogExternal is { } log) log(kind, text);
        else GS_Debug.LogFormat(kind, true, text);
    }
}

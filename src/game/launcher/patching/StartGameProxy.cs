using Engine;

namespace Client.Game;

/// <summary>
/// What the launcher asks of the program around it: to start the game, to run scripts, to report.
/// Whoever wants to answer registers; the rest is passed over.
/// </summary>
public static class StartGameProxy {
    static Action? _realLaunchGameCallback;
    static Action<string>? _luaStateDoStringFunc, _luaStateCallFunction, _luaStateWebHotfix;
    static Action<ReportActionDefine, Dictionary<string, object>?>? _hotUpdateDataReportFunc;

    public static void SetLaunchGameCallback(Action? callback) => _realLaunchGameCallback = callback;

    /// <summary>Takes the text of a script.</summary>
    public static void SetLuaStateDoStringFunc(Action<string>? func) => _luaStateDoStringFunc = func;

    /// <summary>Takes the name of a function that all scripts see.</summary>
    public static void SetLuaStateCallFunction(Action<string>? func) => _luaStateCallFunction = func;

    /// <summary>Takes the text of a script that mends others.</summary>
    public static void SetLuaStateWebHotfix(Action<string>? func) => _luaStateWebHotfix = func;

    public static void SetHotUpdateReportFunc(Action<ReportActionDefine, Dictionary<string, object>?>? func) => _hotUpdateDataReportFunc = func;

    /// <summary>The update is over. A script that fails at this doesn't keep the game from starting.</summary>
    public static void StartGame() {
        try { LuaCallFunction("_OnPatchEnd_"); } catch (Exception e) { Log.Exception(e); }
        _realLaunchGameCallback.Tell();
    }

    public static void LuaCallFunction(string name) => _luaStateCallFunction.Tell(name);
    public static void LuaDoString(string code) => _luaStateDoStringFunc.Tell(code);
    public static void LuaWebHotfix(string code) => _luaStateWebHotfix.Tell(code);
    public static void ReportHotUpdateData(ReportActionDefine actionId, Dictionary<string, object>? table) => _hotUpdateDataReportFunc.Tell(actionId, table);
}

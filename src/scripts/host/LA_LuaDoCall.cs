/*
 * Looks up functions, modules and values in a Lua state by name and releases the handles it takes
 * on the way. DoLuaFunc finds a table, through the globals or DoRequire, and leaves the call to
 * CallWithTable. A function that can't be found is logged and gives null, but an error raised
 * inside a called one is not caught here and reaches the caller.
 */
using Client.Scripts;
using Vexmoor;

namespace Client.Scripts;

/// <summary>Calls into scripts by name. Nothing given, or a single null, means no arguments.</summary>
public static class LA_LuaDoCall {
    public static object?[]? DoRequire(LuaEnv env, string kModuleName) {
        using var require = env.Global.Get<LuaFunction>("require");
        if (require != null) return require.Call(kModuleName);
        GS_Debug.LogError("LuaManager: require function not found in global");
        return null;
    }

    /// <summary>Calls a function of a global table, or of the table that a module gives.</summary>
    public static object?[]? DoLuaFunc(LuaEnv env, string kTable, string kFuncName, bool isG, bool isCall, object?[]? args) {
        LuaTable? table;
        if (isG) {
            table = env.Global.Get<LuaTable>(kTable);
            if (table == null) GS_Debug.LogError("LuaManager: can not find global table: " + kTable);
        } else {
            // Only the first result counts. A module that returns nothing makes the standard
            // require answer true, which is no table and ends in the error below.
            table = DoRequire(env, kTable) is [LuaTable first, ..] ? first : null;
            if (table == null) GS_Debug.LogError("LuaManager: require did not return a LuaTable: " + kTable);
        }
        using (table) return table == null ? null : CallWithTable(env, table, isCall, kFuncName, args);
    }

    /// <summary>As <c>t.f(…)</c>, or as <c>t:f(…)</c> with <paramref name="isCall"/> off.</summary>
    public static object?[]? CallWithTable(LuaEnv? env, LuaTable? kTable, bool isCall, string? kFuncName, object?[]? args) {
        // This has to come before the call with self, since spreading a null array would throw.
        args = NormalizeCallerArgs(args);
        if (env == null) {
            GS_Debug.LogError("LuaEnv is null");
            return null;
        }
        if (kTable == null) return null;
        if (string.IsNullOrEmpty(kFuncName)) {
            GS_Debug.LogError("LuaManager: kFuncName is null or empty");
            return null;
        }
        using var function = kTable.Get<LuaFunction>(kFuncName);
        // With isCall off the table goes in front as self: arguments [3] arrive as (kTable, 3).
        if (function != null) return function.Call(isCall ? args : [kTable, .. args]);
        GS_Debug.LogError("LuaManager: can not find function: " + kFuncName);
        return null;
    }

    public static object?[]? DoGlobalLuaFunc(LuaEnv env, string kFuncName, object?[]? args) {
        using var function = env.Global.Get<LuaFunction>(kFuncName);
        if (function != null) return function.Call(NormalizeCallerArgs(args));
        GS_Debug.LogError("LuaManager: can not find global function: " + kFuncName);
        return null;
    }

    /// <summary>The default value when the path ends early or the value is of another type.</summary>
    public static T? GetGlobalPath<T>(LuaEnv? env, string path) {
        if (env == null) return default;
        string[] parts = path.Split('.');
        var table = env.Global;
        for (int i = 0; i < parts.Length - 1; i++) {
            var next = table.Get<LuaTable>(parts[i]);
            // The first table is env.Global, which belongs to the state and must stay open; only
            // tables fetched here are released. For "a.b.c", a is released once b is fetched, and
            // b after c is read. A path without a dot releases nothing.
            if (i > 0) table.Dispose();
            if (next == null) return default;
            table = next;
        }
        var value = table.Get<T>(parts[^1]);
        if (parts.Length > 1) table.Dispose();
        return value;
    }

    /// <summary>
    /// A bare null given to a params parameter arrives as a null array, hence the first case. A
    /// function therefore can't be handed exactly one nil, while [null, null] stays two arguments.
    /// </summary>
    public static object?[] NormalizeCallerArgs(object?[]? args) => args is null or [null] ? [] : args;

    /// <summary>Texts are only run in the editor.</summary>
    public static object?[]? DoStringEditor(LuaEnv? env, string chunk, string chunkName = "chunk", LuaTable? table = null) {
        GS_Debug.LogError("DoString在非Editor下已禁用：" + chunk);
        return null;
    }
}

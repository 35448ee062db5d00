/*
 * Counts script allocations by place and gives a Lua state native callbacks for printing, loading
 * and running files. RegisterPinFunc puts the debug functions in place; the counting ones go
 * through Listen, which sets a listener on LuaAllocations and has it take over the allocator. Each
 * allocation then comes back through that listener to Count. StartMonitor sets up listeners from
 * C# instead, with reports held back. Counts, thresholds and flags are static, so they are shared
 * by whatever state is watched. C# can't call UnmanagedCallersOnly methods, so common work sits in
 * plain ones such as Listen and Load.
 */
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Text;
using Client.Scripts;
using Engine;
using static Client.Scripts.Lua;

namespace Client.Scripts;

/// <summary>
/// For developers: counts where scripts make tables and texts, and prints the busiest places once one of them passes a
/// threshold. Scripts reach it through the table "debug". Nothing of it runs until <see cref="RegisterPinFunc"/>.
/// </summary>
public static unsafe class DebugLuaTool {
    /// <summary>
    /// A report lists one place more than this: 10 gives up to 11 lines.
    /// </summary>
    public static int ConstPrintNum = 10;
    public static bool m_bLuaNewTab, m_bLuaNewStr, m_bLuaRehashTab;
    /// <summary>Reports are printed, and counts cleared, only while this is set.</summary>
    public static bool m_bClearRecord = true;
    static int maxalloctab, maxrehashtab, maxallocstring;
    /// <summary>
    /// The first two are keyed by "name:source:line", the last by the freed text itself.
    /// </summary>
    static readonly Dictionary<string, int> _logtabs = [], _logstrings = [], _logFreeStrings = [];

    /// <summary>
    /// The standard table "debug" must already exist. Raw access keeps metamethods of the global
    /// table from running here.
    /// </summary>
    public static void RegisterPinFunc(nint state) {
        lua_rawgeti(state, Registry, Globals);
        Push.Text(state, "debug");
        lua_rawget(state, -2);
        CodecModules.Add(state, "debugLogAllocTab", &LogNewTables);
        CodecModules.Add(state, "debugLogAllocString", &LogNewTexts);
        CodecModules.Add(state, "debugLogFreeString", &LogFreedTexts);
        CodecModules.Add(state, "debugLogRehashTab", &LogRehashes);
        CodecModules.Add(state, "panic", &Panic);
        CodecModules.Add(state, "print", &Print);
        CodecModules.Add(state, "debugLogLuaCallCFunc", &CallProbe);
        // Takes off the global table and "debug".
        Pop(state, 2);
    }

    /// <summary>Ends all counting. The thresholds stay.</summary>
    public static void UnregisterPinFunc(nint state) {
        // Counts gathered so far stay in the dictionaries and go on from there when counting
        // starts again.
        LuaAllocations.NewTable = LuaAllocations.NewText = null;
        LuaAllocations.FreedText = null;
        LuaAllocations.Stop();
    }

    /// <summary>Counts without reports until a script asks for one.</summary>
    public static void StartMonitor(bool bNewTable, bool bNewStr, bool bReTable, int printNum) {
        // Counts now gather past any threshold. Listen sets the flag again: after
        // debugLogAllocTab(500), the next table from a place counted more than 500 times prints
        // the report.
        m_bClearRecord = false;
        (m_bLuaNewTab, m_bLuaNewStr, m_bLuaRehashTab, ConstPrintNum) = (bNewTable, bNewStr, bReTable, printNum);
        const int threshold = 200000;
        // A false flag leaves a listener that is already set as it was.
        if (bNewTable) CountTables(threshold);
        if (bNewStr) CountTexts(threshold);
        if (bReTable) maxrehashtab = threshold;
        // Without a script environment the listeners are set, but nothing is counted until a later
        // Update takes over an allocator.
        if (LA_LuaManager.Instance.GetLuaGlobalEnv() is { } env) LuaAllocations.Update(env);
        Log.Info("LUA GC Start Monitor");
    }

    public static void StopMonitor() { }

    // ---- counting

    static void CountTables(int threshold) {
        maxalloctab = Math.Max(threshold, 0);
        // Below 1 the listener goes away, and Update stops watching once none is left. The lambda
        // reads the threshold field at each call.
        LuaAllocations.NewTable = threshold < 1 ? null : static (name, source, line) =>
            Count(_logtabs, $"{name}:{source}:{line}", maxalloctab, "lua new table-------------：");
    }

    static void CountTexts(int threshold) {
        maxallocstring = Math.Max(threshold, 0);
        LuaAllocations.NewText = threshold < 1 ? null : static (name, source, line) =>
            Count(_logstrings, $"{name}:{source}:{line}", maxallocstring, "lua new string-------------：");
    }

    static void CountFreedTexts(int threshold) {
        maxallocstring = Math.Max(threshold, 0);
        LuaAllocations.FreedText = threshold < 1 ? null : static text => Count(_logFreeStrings, text, maxallocstring, "lua free string-------------：");
    }

    static void Count(Dictionary<string, int> counts, string key, int threshold, string header) {
        int count = counts[key] = counts.GetValueOrDefault(key) + 1;
        // Only the key just counted is compared. With a threshold of 2, the third table from one
        // line prints the report, and the clearing starts every place again at zero.
        if (count <= threshold || !m_bClearRecord) return;
        var lines = counts.OrderByDescending(static c => c.Value).Take(ConstPrintNum + 1).Select(static c => $"{c.Key}|次数:{c.Value}");
        Log.Info(header + string.Join(";\n ", lines));
        counts.Clear();
    }

    /// <summary>
    /// Argument 1 is the threshold. Update must follow the change of listener, since it decides by
    /// the listeners whether to watch the state. Exceptions are handed to Raise, because none may
    /// leave through native code.
    /// </summary>
    static int Listen(nint state, Action<int> count) {
        try {
            m_bClearRecord = true;
            count((int)Read.Integer(state, 1));
            LuaAllocations.Update(LuaEnv.Of(state));
            return 0;
        } catch (Exception e) { return LuaEnv.Raise(state, e); }
    }

    // ---- functions in the table "debug"

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int LogNewTables(nint state) => Listen(state, CountTables);

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int LogNewTexts(nint state) => Listen(state, CountTexts);

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int LogFreedTexts(nint state) => Listen(state, CountFreedTexts);

    /// <summary>The library doesn't tell when a table grows, so only the threshold is kept.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int LogRehashes(nint state) => Listen(state, static threshold => maxrehashtab = Math.Max(threshold, 0));

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Panic(nint state) {
        // An error value that isn't text leaves the brackets in the message empty.
        string? text = lua_type(state, -1) == Lua.String ? Read.Text(state, -1) : null;
        return LuaEnv.Raise(state, new LuaException($"unprotected error in call to Lua API ({text})"));
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Print(nint state) {
        try {
            // Values are turned into text by the scripts' own global "tostring", so a replaced one
            // counts here too.
            using var convert = LuaEnv.Of(state).Global.Get<LuaFunction>("tostring")!;
            var text = new StringBuilder("LUA: ");
            for (int i = 1, count = lua_gettop(state); i <= count; i++)
                text.Append(i > 1 ? "\t" : "").Append(convert.Ask<object?, string>(Read.Any(state, i)));
            string line = text.ToString();
            // The test is case-sensitive and covers the whole line: "error 5" is logged as an
            // error, "debug error 5" as information.
            if (!line.Contains("debug") && (line.Contains("fatal") || line.Contains("error"))) Log.Error(line);
            else Log.Info(line);
            return 0;
        } catch (Exception e) { return LuaEnv.Raise(state, e); }
    }

    /// <summary>To measure what a call costs: gives back that many of its last arguments.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int CallProbe(nint state) => (int)Math.Clamp(lua_tointegerx(state, 1, null), 0, lua_gettop(state));

    // ---- functions that tools hand to a state

    [DllImport("lua54")] static extern int luaL_loadfilex(nint state, byte* name, byte* mode);

    /// <summary>For protected calls: the message with the calls that led to it.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    public static int traceback(nint state) {
        // Only the message stays, at index 1, so the fixed indexes below hold: globals at 2,
        // "debug" at 3, its traceback function at 4.
        lua_settop(state, 1);
        lua_rawgeti(state, Registry, Globals);
        Push.Text(state, "debug");
        lua_rawget(state, 2);
        Push.Text(state, "traceback");
        lua_rawget(state, 3);
        lua_pushvalue(state, 1);
        // Level 0 is debug.traceback and level 1 this handler, so the trace begins at 2, with what
        // raised the error.
        lua_pushinteger(state, 2);
        // Protected, so a failure in here also leaves one value to return.
        lua_pcallk(state, 2, 1, 0, 0, 0);
        return 1;
    }

    /// <summary>
    /// A null pointer is logged as an empty line.
    /// </summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    public static void logfatal(byte* text) => Log.Error(Marshal.PtrToStringUTF8((nint)text) ?? "");

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    public static void logsys(byte* text) => Log.Info(Marshal.PtrToStringUTF8((nint)text) ?? "");

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    public static void logdebug(byte* text) => Log.Info(Marshal.PtrToStringUTF8((nint)text) ?? "");

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    public static int loader(nint state) => Load(state);

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    public static int loadfile(nint state) => Load(state);

    /// <summary>All results of the file, or the message.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    public static int dofile(nint state) {
        int top = lua_gettop(state);
        // Results or a single message take the place of the compiled file. With one argument and
        // three results the stack grows from 1 to 4, and 3 are returned. A failure comes back as
        // an ordinary value, not as a Lua error.
        if (LoadFile(state) == 0) lua_pcallk(state, 0, KeepAll, 0, 0, 0);
        return lua_gettop(state) - top;
    }

    /// <summary>The same with a traceback in the message.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    public static int safedofile(nint state) {
        int top = lua_gettop(state);
        // The handler must lie below the compiled file, because the protected call finds it by its
        // index, top + 1.
        lua_pushcclosure(state, &traceback, 0);
        if (LoadFile(state) != 0) Log.Error(Read.Text(state, -1) ?? "");
        else lua_pcallk(state, 0, KeepAll, top + 1, 0, 0);
        return lua_gettop(state) - top;
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    public static int GetRegistry(nint state) {
        lua_pushvalue(state, Registry);
        return 1;
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    public static int stepinfo(nint state) {
        try {
            Log.Info("StepInfo : " + Read.Text(state, 1));
            return 0;
        } catch (Exception e) { return LuaEnv.Raise(state, e); }
    }

    /// <summary>
    /// The one result is the compiled file, not yet run, or the message, which is also logged.
    /// </summary>
    static int Load(nint state) {
        if (LoadFile(state) != 0) Log.Error(Read.Text(state, -1) ?? "");
        return 1;
    }

    /// <summary>Compiles the file that argument 1 names; text only.</summary>
    static int LoadFile(nint state) {
        // A number isn't accepted as a name, though Lua could convert it.
        byte* name = lua_type(state, 1) == Lua.String ? TextAt(state, 1, null) : null;
        if (name == null) {                             // without a name the library would read from the console
            Push.Text(state, "the name of a file is needed");
            // Stands for a failed status, not a number of results; callers only compare it with 0.
            return 2;
        }
        // Pushes one value either way, the function or the message, as the branch above does.
        // Callers rely on that. Mode "t" refuses precompiled code.
        fixed (byte* mode = "t\0"u8) return luaL_loadfilex(state, name, mode);
    }
}

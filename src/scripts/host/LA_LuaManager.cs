using System.Text;
using Client.Base;
using Engine;
using Vexmoor;
using Vexmoor.Base;
using static Client.Scripts.Lua;

namespace Client.Scripts;

/// <summary>Owns the one Lua state in which the rules of play run, and is how everything else calls into it.</summary>
public sealed unsafe class LA_LuaManager : SingletonBehaviour<LA_LuaManager> {
    LuaEnv? m_kLuaEnv;
    LA_BriskUpdater? m_kBriskUpdater;
    Action? forgetCalls;
    bool m_inited;
    byte[]? waitHotfixData;
    nint strPtr;
    nint strLen;

    /// <summary>Gives each new state the functions of the features above; what it answers runs when that state ends.</summary>
    public static Func<nint, Action>? AddCalls;

    // ---- life of the state

    /// <summary>Opens a state, unless there is one. A restart hands on the object translator of the last one.</summary>
    public void Init(bool bfirestInit, ObjectTranslator? objectTranslator = null) {
        if (m_kLuaEnv != null) return;
        m_kLuaEnv = new LuaEnv(objectTranslator);
        m_inited = true;
        Log.Place = () => m_kLuaEnv?.Place;
        Calls.Running.Value = () => m_kLuaEnv is { IsRunning: true } env ? env.Caller : null;
        forgetCalls = AddCalls.Ask(m_kLuaEnv.State, null);
        m_kLuaEnv.AddLoader(LA_LuaLoader.Lua_loader);
        m_kLuaEnv.ReleaseView = static view => LA_LuaLoader.UnloadLuaData(ref view);
        m_kLuaEnv.AddBuiltIn("pb", CodecModules.Protobuf);
        m_kLuaEnv.AddBuiltIn("rapidjson", CodecModules.Json);
        m_kLuaEnv.AddBuiltIn("cmsgpack", CodecModules.MessagePack);
        LuaArrAccessAPI.RegisterPinFunc(m_kLuaEnv.State);
        if (ToolAccess.IsOn) DebugLuaTool.RegisterPinFunc(m_kLuaEnv.State);
        m_kLuaEnv.NoteFrame();                          // the first one may never end
    }

    /// <summary>The caller of the per-frame globals, bound to the present state.</summary>
    public LA_BriskUpdater? InitLuaUpdater() {
        if (m_kLuaEnv == null) return m_kBriskUpdater;
        m_kBriskUpdater ??= new LA_BriskUpdater();
        m_kBriskUpdater.Restart(m_kLuaEnv);
        return m_kBriskUpdater;
    }

    public void UnInit(bool bDisposeEnv) {
        m_kBriskUpdater?.OnDispose();
        forgetCalls.Tell();
        if (m_kLuaEnv == null) return;
        try {
            if (bDisposeEnv) m_kLuaEnv.Dispose();
        } catch (Exception e) {
            GS_Debug.LogError("[LA_LuaManager:UnInit] Exception:" + e);
        } finally {
            m_kBriskUpdater = null;
            forgetCalls = null;
        }
        m_kLuaEnv = null;
    }

    protected override void OnUpdate() => m_kLuaEnv?.Tick();

    public LuaEnv? GetLuaGlobalEnv() => m_kLuaEnv;

    public void FullGC() => m_kLuaEnv?.FullGc();

    // ---- calls by name

    public object?[]? DoRequire(string kModuleName) =>
        _checkInited("DoRequire " + kModuleName) ? LA_LuaDoCall.DoRequire(m_kLuaEnv!, kModuleName) : null;

    public object?[]? DoLuaFunc(string kTable, string kFuncName, bool isG, bool isCall, params object?[]? args) =>
        _checkInited($"DoLuaFunc {kTable} {kFuncName}") ? LA_LuaDoCall.DoLuaFunc(m_kLuaEnv!, kTable, kFuncName, isG, isCall, args) : null;

    public object?[]? DoGlobalLuaFunc(string kFuncName, params object?[]? args) =>
        _checkInited("DoLuaFunc " + kFuncName) ? LA_LuaDoCall.DoGlobalLuaFunc(m_kLuaEnv!, kFuncName, args) : null;

    /// <summary>The value at a path of names such as "Language.CodeTrans".</summary>
    public T? GetGlobalPath<T>(string path) => _checkInited("GetGlobalPath " + path) ? LA_LuaDoCall.GetGlobalPath<T>(m_kLuaEnv, path) : default;

    /// <summary>A plain call of a function in a table.</summary>
    public object?[]? CallLuaFunction(LuaTable? kTable, string? kFunctionName, params object?[] args) {
        if (kTable == null || string.IsNullOrEmpty(kFunctionName)) return null;
        if (m_kLuaEnv == null) {
            GS_Debug.LogError("LuaEnv is null");
            return null;
        }
        using var function = kTable.Get<LuaFunction>(kFunctionName);
        if (function != null) return function.Call(args);
        GS_Debug.LogError("Can not found lua function:" + kFunctionName);
        return null;
    }

    bool _checkInited(string caller) {
        if (m_inited && m_kLuaEnv != null) return true;
        GS_Debug.LogError(caller + ": LuaEnv not inited or null");
        return false;
    }

    // ---- chunks

    /// <summary>Runs a file of the content in a table of its own, or among the globals.</summary>
    public object?[] DoFile(string fileName, string chunkName, LuaTable? env = null) {
        var view = ScriptSource.LoadDataViewFromFile(fileName);
        if (view.IsNull()) GS_Debug.LogError("Can't Load Lua File: " + fileName);
        try { return Env.DoString(view.pointer, view.length, chunkName, env); }
        finally { if (!view.IsNull()) ScriptSource.ReleaseUnmanagedView.Tell(view); }
    }

    public object?[]? DoStringEditor(string chunk, string chunkName = "chunk", LuaTable? env = null) =>
        LA_LuaDoCall.DoStringEditor(m_kLuaEnv, chunk, chunkName, env);

    /// <summary>Runs a patch now, or keeps it for the next start.</summary>
    public void DoLuaHotFix(byte[] bytes) {
        if (m_kLuaEnv == null) {
            waitHotfixData = bytes;
            return;
        }
        try { m_kLuaEnv.DoString(bytes); }
        finally { if (m_kLuaEnv != null) m_kBriskUpdater?.Restart(m_kLuaEnv); }     // it may have replaced what runs every frame
    }

    /// <summary>Runs the patch that came before the state. It stays, so every restart runs it again; one with an error is dropped.</summary>
    public void TryLoadHotFix() {
        if (waitHotfixData == null) return;
        try {
            Env.DoString(waitHotfixData);
            Log.Info("Hotfix loaded");
        } catch (LuaException e) {
            waitHotfixData = null;
            Log.Error($"The game starts without a patch of its scripts: {e.Message}\n{e.StackTrace}");
        }
    }

    // ---- values

    /// <summary>A list with these elements.</summary>
    public LuaTable NewArrayTable(params object?[] elements) {
        var table = Env.NewTable();
        for (int i = 0; i < elements.Length; i++) table.Set(i + 1, elements[i]);
        return table;
    }

    /// <summary>Keys and values by turns; one left over is ignored.</summary>
    public LuaTable NewKVTable(params object?[] pairs) {
        var table = Env.NewTable();
        for (int i = 0; i + 1 < pairs.Length; i += 2) table.Set((string)pairs[i]!, pairs[i + 1]);
        return table;
    }

    public string GetLuaStackLog() => m_kLuaEnv?.StackTrace ?? "";

    /// <summary>A global text or number as text, written as Lua writes it.</summary>
    public string? GetLuaGlobalData(string kKey) {
        nint state = Env.State;
        int top = lua_gettop(state);
        Env.Global.Push(state);
        Push.Text(state, kKey);
        string? text = lua_rawget(state, -2) is Lua.String or Lua.Number ? Read.Text(state, -1) : null;
        lua_settop(state, top);
        return text;
    }

    LuaEnv Env => m_kLuaEnv ?? throw new InvalidOperationException("LuaEnv is null");

    // ---- the text on top of the stack, read without a copy in between

    /// <summary>Remembers the text on top of the stack. It is gone as soon as a script runs.</summary>
    public void GetLuaStringPrtNoGC() {
        if (m_kLuaEnv == null) return;
        nint state = m_kLuaEnv.State;
        nuint length = 0;
        strPtr = lua_type(state, -1) is Lua.String or Lua.Number ? (nint)lua_tolstring(state, -1, &length) : 0;
        strLen = (nint)length;
    }

    public string? GetLuaStringNoGC() => strPtr == 0 ? null : GetStringFromAddressNoGC(strPtr, (int)strLen);

    public static string GetStringFromAddressNoGC(nint address, int length) => Encoding.UTF8.GetString((byte*)address, length);
}

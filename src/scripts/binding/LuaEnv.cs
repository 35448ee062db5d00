using System.Collections.Concurrent;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Text;
using Engine;
using Vexmoor.Base;
using static Client.Scripts.Lua;

namespace Client.Scripts;

/// <summary>Finds the source of a module; the empty view when it has none. The name may be rewritten.</summary>
public delegate UnmanagedDataView LuaViewLoader(ref string name);

/// <summary>Finds the source of a module as bytes; none when it has none.</summary>
public delegate byte[]? LuaBytesLoader(ref string name);

/// <summary>
/// One Lua state: what scripts run in. Main thread only. After <see cref="Dispose"/> everything that still holds
/// functions or tables of it does nothing and says so in the log.
/// </summary>
public sealed unsafe partial class LuaEnv : IDisposable, ICanEnd {
    const byte LuaMark = 0x1B, CompiledMark = 0x1E;     // the first byte of compiled code, for Lua and for us

    readonly ConcurrentQueue<LuaReference> released = new();
    readonly Lock releasing = new();
    readonly List<LuaViewLoader> viewLoaders = [];
    readonly List<LuaBytesLoader> bytesLoaders = [];
    GCHandle self;

    /// <summary>Opens a state. A restart hands on the translator of the one before.</summary>
    public LuaEnv(ObjectTranslator? kept = null) {
        Translator = kept ?? new ObjectTranslator();
        State = luaL_newstate();
        if (State == 0) throw new OutOfMemoryException("No memory for a script state");
        CheckLayout(State);
        self = GCHandle.Alloc(this);
        ((nint*)State)[-1] = GCHandle.ToIntPtr(self);   // copied into every coroutine
        luaL_openlibs(State);
        lua_gc(State, SizeOfSteps, 0, LittleWork, SmallSteps);
        lua_setwarnf(State, &Warn, 0);
        OpenHost();
        lua_rawgeti(State, Registry, Globals);
        Global = LuaTable.Take(this);
        WholeNumbers.Register(State);
        ScriptTypes.Added += TakeLate;
    }

    /// <summary>Lets what scripts print into the log.</summary>
    public static bool ShowLog { get; set; } = true;

    /// <summary>The native state; 0 when it is closed.</summary>
    public nint State { get; private set; }

    public ObjectTranslator Translator { get; }

    /// <summary>The global variables.</summary>
    public LuaTable Global { get; }

    public bool IsClosed => State == 0;
    /// <summary>A script has called whoever asks.</summary>
    internal bool IsRunning => depth > 0;
    bool ICanEnd.HasEnded => IsClosed;

    /// <summary>Before the state ends, while it still works.</summary>
    public event Action? Closing;

    internal PinnedArrays Pinned { get; } = new();

    /// <summary>Returns the memory of views that loaders gave.</summary>
    public Action<UnmanagedDataView>? ReleaseView { get; set; }

    /// <summary>The environment of a native state, also of a coroutine.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static LuaEnv Of(nint state) => Unsafe.As<LuaEnv>(GCHandle.FromIntPtr(((nint*)state)[-1]).Target!);

    // ---- where scripts come from

    /// <summary>Asked in the order they were added, before those that answer with bytes.</summary>
    public void AddLoader(LuaViewLoader loader) => viewLoaders.Add(loader);

    public void AddLoader(LuaBytesLoader loader) => bytesLoaders.Add(loader);

    /// <summary>Makes a native module known to "require".</summary>
    public void AddBuiltIn(string name, delegate* unmanaged[Cdecl]<nint, int> opener) {
        using var package = Global.Get<LuaTable>("package")!;
        using var preload = package.Get<LuaTable>("preload")!;
        preload.Push(State);
        Scripts.Push.Text(State, name);
        lua_pushcclosure(State, opener, 0);
        lua_rawset(State, -3);
        Pop(State);
    }

    // ---- running code

    /// <summary>Runs a text and gives its results.</summary>
    public object?[] DoString(string code, string chunkName = "chunk", LuaTable? environment = null) =>
        DoString(Encoding.UTF8.GetBytes(code), chunkName, environment);

    public object?[] DoString(ReadOnlySpan<byte> code, string chunkName = "chunk", LuaTable? environment = null) {
        fixed (byte* bytes = code) return DoString((nint)bytes, code.Length, chunkName, environment);
    }

    public object?[] DoString(nint code, int length, string chunkName = "chunk", LuaTable? environment = null) {
        if (!IsOpen("state") || !Enter(out int top)) return [];
        nint state = State;
        try {
            lua_checkstack(state, 8);
            lua_rawgeti(state, Registry, Slot.Explain);
            Check(Load(state, (byte*)code, length, chunkName));
            if (environment != null) {
                environment.Push(state);
                lua_setupvalue(state, -2, 1);
            }
            Check(lua_pcallk(state, 0, KeepAll, top + 1, 0, 0));
            return TakeResults(state, top + 1);
        } finally { Leave(state, top); }
    }

    public LuaTable NewTable() {
        if (State == 0) throw new ObjectDisposedException(nameof(LuaEnv));
        lua_createtable(State, 0, 0);
        return LuaTable.Take(this);
    }

    /// <summary>The calls that run at this moment, as text.</summary>
    public string StackTrace {
        get {
            if (State == 0) return "";
            using var traceback = Global.Get<LuaTable>("debug")?.Get<LuaFunction>("traceback");
            return traceback?.Ask<string>() ?? "";
        }
    }

    /// <summary>The line that runs at this moment, such as "at bay/things.lua:12"; none when no script does.</summary>
    public string? Place {
        get {
            if (depth == 0 || State == 0 || isLooking) return null;
            isLooking = true;
            try { return LuaException.Places(StackTrace).FirstOrDefault() is { } place ? "   at " + place : null; } finally { isLooking = false; }
        }
    }
    bool isLooking;

    // ---- the end

    /// <summary>Ends the state. A script that calls this itself runs to its end first; whatever it calls in the host still works.</summary>
    public void Dispose() {
        if (State == 0) return;
        Closing.Tell();
        EndWatch();
        LeaveEvents();
        foreach (var known in callbacks.Values) if (known.TryGetTarget(out var left)) left.Place = PlaceOf(left);
        Pinned.ReleaseAll();
        ScriptTypes.Added -= TakeLate;
        ending = State;
        State = 0;
        PutBack();
        if (depth == 0) Close();
    }

    void Close() {
        nint state = ending;
        ending = 0;
        LateHandles = [];
        lua_close(state);                               // its collector still finds this object through the handle
        foreach (int number in LateHandles) Translator.Release(number);
        self.Free();
    }

    /// <summary>While the state closes: handles that its finalisers may still use, to be released after them.</summary>
    internal List<int>? LateHandles { get; private set; }

    // ---- calls from the host into scripts

    nint ending;
    int depth;

    /// <summary>Begins a call; false when the state is closed.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    internal bool Enter(out int top) {
        if (!MainThread.IsCurrent) throw new InvalidOperationException("Scripts belong to the main thread");
        top = 0;
        if (State == 0) return false;
        depth++;
        top = lua_gettop(State);
        return true;
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    internal void Leave(nint state, int top) {
        Lower(state, top);
        if (--depth == 0 && ending != 0) Close();
    }

    internal void Queue(LuaReference reference) => released.Enqueue(reference);

    internal void Release(int number, bool isShared) {
        if (State == 0) return;
        if (isShared) Forget(number);
        luaL_unref(State, Registry, number);
    }

    /// <summary>False, with a log line, when the state is closed.</summary>
    internal bool IsOpen(string what) {
        if (State != 0) return true;
        TellOfEnd(what);
        return false;
    }

    internal static void TellOfEnd(string what) => Log.Warning($"This {what} belongs to scripts that have ended; using it does nothing");

    /// <summary>
    /// Text. Compiled code can't be checked, and a damaged piece of it ends the process: only modules may be compiled, whose
    /// digest was compared. They have a first byte of their own, which Lua doesn't know.
    /// </summary>
    internal static int Load(nint state, byte* code, int length, string chunkName, bool isModule = false) {
        Span<byte> name = stackalloc byte[256];
        Encoding.UTF8.TryGetBytes(chunkName.Length > 60 ? chunkName.AsSpan(0, 60) : chunkName, name[1..^1], out _);
        name[0] = (byte)'@';
        if (new ReadOnlySpan<byte>(code, length).StartsWith("\uFEFF"u8)) {      // some editors write that
            code += 3;
            length -= 3;
        }
        bool isCompiled = isModule && length > 0 && *code == CompiledMark;
        fixed (byte* n = name, mode = isCompiled ? "b\0"u8 : "t\0"u8) {
            if (!isCompiled) {
                int status = luaL_loadbufferx(state, code, (nuint)length, n, mode);
                if (status == SyntaxError) AddHint(state);
                return status;
            }
            *code = LuaMark;
            try { return luaL_loadbufferx(state, code, (nuint)length, n, mode); } finally { *code = CompiledMark; }
        }
    }

    /// <summary>Everything on the stack above a place.</summary>
    internal static object?[] TakeResults(nint state, int from) {
        int count = lua_gettop(state) - from;
        if (count == 0) return [];
        lua_checkstack(state, 8);                       // results may fill the stack to its end
        var results = new object?[count];
        for (int i = 0; i < count; i++) results[i] = Read.Any(state, from + i + 1);
        return results;
    }
}

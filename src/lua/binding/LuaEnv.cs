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
public sealed unsafe class LuaEnv : IDisposable {
    readonly ConcurrentQueue<LuaReference> released = new();
    readonly Lock releasing = new();
    readonly List<LuaViewLoader> viewLoaders = [];
    readonly List<LuaBytesLoader> bytesLoaders = [];
    readonly Dictionary<int, WeakReference<LuaFunction>> callbacks = [];
    readonly int[] metatables = new int[Exports.Types.Length];
    GCHandle self;

    /// <summary>Opens a state. A restart hands on the translator of the one before.</summary>
    public LuaEnv(bool first = true, ObjectTranslator? kept = null) {
        Translator = kept ?? new ObjectTranslator();
        if (first || !ScriptType.IsPrepared) ScriptType.Prepare();
        State = luaL_newstate();
        if (State == 0) throw new OutOfMemoryException("No memory for a script state");
        self = GCHandle.Alloc(this);
        ((nint*)State)[-1] = GCHandle.ToIntPtr(self);   // copied into every coroutine
        luaL_openlibs(State);
        OpenHost();
        lua_rawgeti(State, Registry, Globals);
        Global = LuaTable.Take(this);
        WholeNumbers.Register(State);
    }

    /// <summary>Lets what scripts print into the log.</summary>
    public static bool ShowLog { get; set; } = true;

    /// <summary>The native state; 0 when it is closed.</summary>
    public nint State { get; private set; }

    public ObjectTranslator Translator { get; }

    /// <summary>The global variables.</summary>
    public LuaTable Global { get; }

    public bool IsClosed => State == 0;

    /// <summary>Before the state ends, while it still works.</summary>
    public event Action? Closing;

    internal PinnedArrays Pinned { get; } = new();

    /// <summary>Returns the memory of views that loaders gave.</summary>
    public Action<UnmanagedDataView>? ReleaseView { get; set; }

    /// <summary>Memory in use by the scripts, in bytes.</summary>
    public long Memory => State == 0 ? 0 : lua_gc(State, 3, 0, 0, 0) * 1024L + lua_gc(State, 4, 0, 0, 0);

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
        if (!IsOpen(chunkName) || !Enter(out int top)) return [];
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

    // ---- upkeep

    /// <summary>Gives back what finalisers of other threads have queued.</summary>
    public void Tick() {
        if (released.IsEmpty) return;
        lock (releasing)
            while (released.TryDequeue(out var reference)) Release(reference.Number, reference.IsShared);
    }

    /// <summary>Scripts that hold more than this get an error; 2 GB unless set.</summary>
    public void SetMemoryLimit(long bytes) {
        lua_rawgeti(State, Registry, Slot.Limit);
        lua_pushinteger(State, bytes / 1024);
        Check(lua_pcallk(State, 1, 0, 0, 0, 0));
    }

    public void FullGc() {
        if (State != 0) lua_gc(State, 2, 0, 0, 0);
    }

    /// <summary>Ends the state. A script that calls this itself runs to its end first; whatever it calls in the host still works.</summary>
    public void Dispose() {
        if (State == 0) return;
        Closing?.Invoke();
        Pinned.ReleaseAll();
        ending = State;
        State = 0;
        if (depth == 0) Close();
    }

    void Close() {
        nint state = ending;
        ending = 0;
        lua_close(state);                               // its collector still finds this object through the handle
        self.Free();
    }

    // ---- calls from the host into scripts

    nint ending;
    int depth;

    /// <summary>Begins a call; false when the state is closed.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    internal bool Enter(out int top) {
        top = 0;
        if (State == 0) return false;
        depth++;
        top = lua_gettop(State);
        return true;
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    internal void Leave(nint state, int top) {
        lua_settop(state, top);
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
        Log.Warning($"\"{what}\" belongs to scripts that have ended; the call does nothing");
        return false;
    }

    // ---- errors

    /// <summary>Throws what a protected call left on the stack.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    internal void Check(int status) {
        if (status != 0) throw TakeError(ending != 0 ? ending : State, status);
    }

    /// <summary>The last exception that went into a script, to find it again when it comes out.</summary>
    Exception? raised;

    internal LuaException TakeError(nint state, int status = 0) {
        const int whileExplaining = 5;                  // the stack was so full that its own report didn't fit
        string message, stack = "";
        if (IsTable(state, -1)) {
            lua_rawgeti(state, -1, 1);
            message = Read.Text(state, -1) ?? "";
            lua_rawgeti(state, -2, 2);
            stack = Read.Text(state, -1)?.Trim() ?? "";
            Pop(state, 2);
        } else message = lua_type(state, -1) == Lua.String ? Read.Text(state, -1)! : $"error of type {TypeName(lua_type(state, -1))}";
        if (status == whileExplaining) message = "stack overflow: " + message;
        Pop(state);
        var inner = raised != null && message.EndsWith(raised.Message, StringComparison.Ordinal) ? raised : null;
        raised = null;
        return new LuaException(message, stack, inner);
    }

    /// <summary>
    /// Ends a function of the host with an error. Nothing jumps from here: the value left to be closed raises it once
    /// the managed frame is gone. To be returned at once. Hidden arguments stand before those that the script wrote.
    /// </summary>
    public static int Raise(nint state, Exception e, int hidden = 0) {
        Of(state).raised = e;
        lua_checkstack(state, 4);
        lua_createtable(state, 3, 0);
        Scripts.Push.Text(state, e.Message);
        lua_rawseti(state, -2, 1);
        if (e is LuaArgumentException { Index: var index } && index > hidden) {
            lua_pushinteger(state, index - hidden);
            lua_rawseti(state, -2, 2);
        } else if (e is LuaException) {
            lua_pushboolean(state, 1);
            lua_rawseti(state, -2, 3);
        }
        lua_rawgeti(state, Registry, Slot.Raise);
        lua_setmetatable(state, -2);
        lua_toclose(state, -1);
        return 0;
    }

    // ---- callbacks: the same function of a script is always the same object, so that it can be removed from an event

    internal LuaFunction Callback(nint state, int index) {
        lua_pushvalue(state, index);
        lua_rawgeti(state, Registry, Slot.Callbacks);
        lua_pushvalue(state, -2);
        lua_rawget(state, -2);
        int number = (int)lua_tointegerx(state, -1, null);
        Pop(state);
        if (number != 0 && callbacks.TryGetValue(number, out var known) && known.TryGetTarget(out var function)) {
            Pop(state, 2);
            return function;
        }
        lua_pushvalue(state, -2);
        number = luaL_ref(state, Registry);
        lua_pushvalue(state, -2);
        lua_pushinteger(state, number);
        lua_rawset(state, -3);
        Pop(state, 2);
        function = new LuaFunction(this, number, isShared: true);
        callbacks[number] = new(function);
        return function;
    }

    void Forget(int number) {
        callbacks.Remove(number);
        lua_rawgeti(State, Registry, Slot.Callbacks);
        lua_rawgeti(State, Registry, number);
        lua_pushvalue(State, -1);
        lua_rawget(State, -3);
        bool isOurs = lua_tointegerx(State, -1, null) == number;        // else the function has come again meanwhile
        Pop(State);
        if (isOurs) {
            lua_pushnil(State);
            lua_rawset(State, -3);
        } else Pop(State);
        Pop(State);
    }

    // ---- classes

    /// <summary>Puts the metatable for objects of a class on the stack; the class is opened with its first use.</summary>
    internal void PushMetatable(nint state, ScriptType type) {
        int reference = metatables[type.Index];
        if (reference == 0) reference = Open(state, type);
        lua_rawgeti(state, Registry, reference);
    }

    int Open(nint state, ScriptType type) {
        if (type.Base != null && metatables[type.Base.Index] == 0) Open(state, type.Base);
        int top = lua_gettop(state);
        lua_checkstack(state, 24);
        lua_rawgeti(state, Registry, Slot.Explain);
        lua_rawgeti(state, Registry, Slot.Finish);
        lua_rawgeti(state, Registry, Slot.Classes);
        lua_rawgeti(state, -1, type.Index + 1);         // the class as scripts hold it
        Remove(state, -2);
        Scripts.Push.Text(state, type.Name);
        if (type.Base == null) lua_pushnil(state);
        else {
            lua_rawgeti(state, Registry, Slot.Classes);
            lua_rawgeti(state, -1, type.Base.Index + 1);
            Remove(state, -2);
        }
        for (int i = 0; i < 4; i++) lua_createtable(state, 0, 16);
        lua_pushnil(state);                             // the constructor, if there is one
        type.Fill(new ClassFiller(state, top + 3));
        if (type.IsValue) lua_pushnil(state);
        else lua_pushcclosure(state, &ObjectTranslator.Collect, 0);
        if (lua_pcallk(state, 9, 1, top + 1, 0, 0) != 0) throw TakeError(state);
        int reference = luaL_ref(state, Registry);
        lua_settop(state, top);
        return metatables[type.Index] = reference;
    }

    // ---- opening the state

    void OpenHost() {
        lua_pushcclosure(State, &OpenClass, 0);
        lua_pushcclosure(State, &Print, 0);
        lua_pushcclosure(State, &Quit, 0);
        lua_pushcclosure(State, &Search, 0);
        Keep("prelude.lua", 4, [Slot.Raise, Slot.Explain, Slot.Objects, Slot.Classes, Slot.Callbacks, Slot.Get, Slot.Set, Slot.Finish, Slot.Declare, Slot.Limit]);
        Keep("values.lua", 0, [Slot.Vector2, Slot.Vector3, Slot.Vector4, Slot.Quaternion, Slot.X, Slot.Y, Slot.Z, Slot.W]);
        foreach (var type in Exports.Types) {
            lua_rawgeti(State, Registry, Slot.Declare);
            lua_pushinteger(State, type.Index + 1);
            Scripts.Push.Text(State, type.IsHidden ? null : type.Name);
            Check(lua_pcallk(State, 2, 0, 0, 0, 0));
        }
    }

    /// <summary>Runs a script that is part of the program and keeps its results in the registry.</summary>
    void Keep(string resource, int arguments, ReadOnlySpan<int> slots) {
        using var stream = typeof(LuaEnv).Assembly.GetManifestResourceStream(resource)!;
        byte[] code = new byte[stream.Length];
        stream.ReadExactly(code);
        fixed (byte* bytes = code) Check(Load(State, bytes, code.Length, resource));
        lua_rotate(State, -arguments - 1, 1);
        Check(lua_pcallk(State, arguments, slots.Length, 0, 0, 0));
        lua_createtable(State, slots.Length, 0);        // the first result gets the first place
        lua_rotate(State, -slots.Length - 1, 1);
        for (int i = slots.Length; i > 0; i--) lua_rawseti(State, -i - 1, i);
        for (int i = 0; i < slots.Length; i++) {
            lua_rawgeti(State, -1, i + 1);
            int slot = luaL_ref(State, Registry);
            if (slot != slots[i]) throw new NotSupportedException($"This Lua library numbers its references differently: {slot} for {slots[i]}");
        }
        Pop(State);
    }

    /// <summary>Only text: compiled code can't be checked, and a damaged piece of it ends the process.</summary>
    internal static int Load(nint state, byte* code, int length, string chunkName) {
        Span<byte> name = stackalloc byte[256];
        Encoding.UTF8.TryGetBytes(chunkName.Length > 60 ? chunkName.AsSpan(0, 60) : chunkName, name[1..^1], out _);
        name[0] = (byte)'@';
        fixed (byte* n = name, mode = "t\0"u8) return luaL_loadbufferx(state, code, (nuint)length, n, mode);
    }

    /// <summary>Everything on the stack above a place.</summary>
    internal static object?[] TakeResults(nint state, int from) {
        int count = lua_gettop(state) - from;
        if (count == 0) return [];
        var results = new object?[count];
        for (int i = 0; i < count; i++) results[i] = Read.Any(state, from + i + 1);
        return results;
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int OpenClass(nint state) {
        try {
            Of(state).PushMetatable(state, Exports.Types[lua_tointegerx(state, 1, null) - 1]);
            return 0;
        } catch (Exception e) { return Raise(state, e); }
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Print(nint state) {
        try {
            if (ShowLog) Log.Info(Read.Text(state, 1) ?? "");
            return 0;
        } catch (Exception e) { return Raise(state, e); }
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Quit(nint state) {
        try {
            App.Quit((int)lua_tointegerx(state, 1, null));
            return 0;
        } catch (Exception e) { return Raise(state, e); }
    }

    /// <summary>For "require": the module as a function, or a text that says where it was looked for.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Search(nint state) {
        try {
            var env = Of(state);
            string name = Read.Text(state, 1) ?? "";
            foreach (var loader in env.viewLoaders) {
                var view = loader(ref name);
                if (view.length < 1) continue;
                try { env.Compile(state, (byte*)view.pointer, view.length, name); }
                finally { env.ReleaseView?.Invoke(view); }
                return 1;
            }
            foreach (var loader in env.bytesLoaders) {
                if (loader(ref name) is not { Length: > 0 } bytes) continue;
                fixed (byte* code = bytes) env.Compile(state, code, bytes.Length, name);
                return 1;
            }
            Scripts.Push.Text(state, $"\n\tno such file '{name}' in CustomLoaders!");
            return 1;
        } catch (Exception e) { return Raise(state, e); }
    }

    void Compile(nint state, byte* code, int length, string name) {
        if (Load(state, code, length, name) == 0) return;
        throw new LuaException($"error loading module {name} from CustomLoader, {TakeError(state).Message}");
    }
}

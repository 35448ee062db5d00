/*
 * Exposes one RandomSource and one SceneObject to a Lua 5.4 state with hardly anything between
 * script and object. Make wraps an object in a userdata whose metatable leads to a table of native
 * function pointers, and stores it as a global. When a script calls such a function, Self turns
 * its first argument back into the object, and the function then works directly on the Lua stack.
 * Values a script passes begin at index 2, and a call that fails its check returns nothing instead
 * of raising an error. The object must stay undisposed for as long as scripts can reach those
 * globals.
 */
using System.Numerics;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Client.Scripts;
using Engine.Maths;
using Engine.Scenes;
using static Client.Scripts.Lua;

namespace Bench;

/// <summary>
/// What somebody writes who needs these few functions to be fast and no others: the object's handle lies in the value itself, its kind and the
/// numbers are checked, and nothing else is.
/// </summary>
sealed unsafe class BoundByHand : IDisposable {
    /// <summary>
    /// Self compares these marks for equality, so what matters is that they differ from each other.
    /// </summary>
    const nint RandomKind = 0x51AB01, BoxKind = 0x51AB02;

    /// <summary>
    /// SuppressGCTransition leaves out the switch of the thread's mode around the call. It suits
    /// functions that are short, do not block and never call back into managed code, so lua_pcallk
    /// must not be declared this way.
    /// </summary>
    [DllImport("lua54"), SuppressGCTransition] static extern void* lua_touserdata(nint s, int index);
    [DllImport("lua54"), SuppressGCTransition] static extern double lua_tonumberx(nint s, int index, int* isNumber);
    [DllImport("lua54"), SuppressGCTransition] static extern long lua_tointegerx(nint s, int index, int* isInteger);
    [DllImport("lua54"), SuppressGCTransition] static extern void lua_pushnumber(nint s, double value);
    [DllImport("lua54"), SuppressGCTransition] static extern void lua_pushinteger(nint s, long value);
    [DllImport("lua54"), SuppressGCTransition] static extern void lua_settop(nint s, int index);

    readonly nint state;
    readonly List<GCHandle> handles = [];

    /// <summary>
    /// The layout of the userdata's memory, written by Make and read by Self.
    /// </summary>
    struct Handle { public nint Kind, Object; }

    public BoundByHand(nint state, RandomSource random, SceneObject box) {
        this.state = state;
        Make("hand_random", RandomKind, random, ("range", F(&Range)));
        Make("hand_box", BoxKind, box, ("setLayer", F(&SetLayer)), ("getLayer", F(&GetLayer)),
            ("getPlace", F(&GetPlace)), ("setPlace", F(&SetPlace)), ("getName", F(&GetName)));
        Push.Vector3(state, new(1, 2, 3));
        SetGlobal("place");
    }

    /// <summary>Calls a function of a script.</summary>
    public double Add(LuaFunction function, double a, double b) {
        function.Push(state);
        lua_pushnumber(state, a);
        lua_pushnumber(state, b);
        // Takes the function and its two arguments off the stack and leaves one result; any status
        // but zero means the call failed.
        if (lua_pcallk(state, 2, 1, 0, 0, 0) != 0) throw new InvalidOperationException("an error");
        double sum = lua_tonumberx(state, -1, null);
        // Setting the top to -2 drops one value, so the stack is as high as before the call.
        lua_settop(state, -2);
        return sum;
    }

    /// <summary>
    /// The userdata in Lua keep these handles as plain numbers and do not notice that they are
    /// freed, so no script may use them afterwards.
    /// </summary>
    public void Dispose() { foreach (var handle in handles) handle.Free(); }

    void Make(string name, nint kind, object value, params (string Name, nint Code)[] functions) {
        // A normal handle keeps the object alive but lets the collector move it; Lua holds the
        // handle's number, which stays the same, and never the object's address.
        var handle = GCHandle.Alloc(value);
        handles.Add(handle);
        *(Handle*)lua_newuserdatauv(state, (nuint)sizeof(Handle), 0) = new() { Kind = kind, Object = GCHandle.ToIntPtr(handle) };
        lua_createtable(state, 0, 1);
        Push.Text(state, "__index");
        lua_createtable(state, 0, functions.Length);
        foreach (var (label, code) in functions) {
            Push.Text(state, label);
            lua_pushcclosure(state, (delegate* unmanaged[Cdecl]<nint, int>)code, 0);
            lua_rawset(state, -3);
        }
        // The stack now holds the userdata, its metatable, the key "__index" and the table of
        // functions. This stores the functions in the metatable, the next call attaches that to
        // the userdata, and SetGlobal takes the userdata away.
        lua_rawset(state, -3);
        lua_setmetatable(state, -2);
        SetGlobal(name);
    }

    static nint F(delegate* unmanaged[Cdecl]<nint, int> function) => (nint)function;

    /// <summary>
    /// Stores the value on top of the stack under a name and removes it. The raw set needs table,
    /// key and value in that order, so the rotation turns value, globals, name into globals, name,
    /// value.
    /// </summary>
    void SetGlobal(string name) {
        lua_rawgeti(state, Registry, Globals);
        Push.Text(state, name);
        lua_rotate(state, -3, -1);
        lua_rawset(state, -3);
        lua_settop(state, -2);
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    static T? Self<T>(nint s, nint kind) where T : class {
        var handle = (Handle*)lua_touserdata(s, 1);
        // Unsafe.As checks no type. The kind stands in for that check, because the constructor
        // pairs each kind with one class.
        return handle != null && handle->Kind == kind ? Unsafe.As<T>(GCHandle.FromIntPtr(handle->Object).Target) : null;
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Range(nint s) {
        int isFirst, isSecond;
        float a = (float)lua_tonumberx(s, 2, &isFirst), b = (float)lua_tonumberx(s, 3, &isSecond);
        // Both flags are 0 or 1, so their bitwise and is 1 when both arguments are numbers or text
        // that converts to one.
        if (Self<RandomSource>(s, RandomKind) is not { } random || (isFirst & isSecond) == 0) return 0;
        lua_pushnumber(s, random.Range(a, b));
        return 1;
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int SetLayer(nint s) {
        int isWhole;
        long layer = lua_tointegerx(s, 2, &isWhole);
        // Lua accepts 3 and 3.0 as whole; with 3.5 the flag is 0 and the layer stays as it was.
        if (isWhole != 0 && Self<SceneObject>(s, BoxKind) is { } box) box.Layer = (int)layer;
        return 0;
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int GetLayer(nint s) {
        if (Self<SceneObject>(s, BoxKind) is not { } box) return 0;
        lua_pushinteger(s, box.Layer);
        return 1;
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int GetPlace(nint s) {
        if (Self<SceneObject>(s, BoxKind) is not { } box) return 0;
        var place = box.Transform.Position;
        lua_createtable(s, 0, 3);
        Set(s, "x"u8, place.X);
        Set(s, "y"u8, place.Y);
        Set(s, "z"u8, place.Z);
        // The metatable kept in the registry makes the new table a vector for scripts, where
        // otherwise it would be three bare fields.
        lua_rawgeti(s, Registry, Slot.Vector3);
        lua_setmetatable(s, -2);
        return 1;
    }

    /// <summary>
    /// Expects the table on top of the stack and leaves it there, as the raw set removes the key
    /// and the value.
    /// </summary>
    static void Set(nint s, ReadOnlySpan<byte> name, double value) {
        fixed (byte* n = name) lua_pushlstring(s, n, (nuint)name.Length);
        lua_pushnumber(s, value);
        lua_rawset(s, -3);
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int SetPlace(nint s) {
        if (Self<SceneObject>(s, BoxKind) is { } box) box.Transform.Position = new(Part(s, "x"u8), Part(s, "y"u8), Part(s, "z"u8));
        return 0;
    }

    /// <summary>
    /// Reads one field of the table that must be at index 2, without metamethods, and restores the
    /// stack. A missing field counts as 0.
    /// </summary>
    static float Part(nint s, ReadOnlySpan<byte> name) {
        fixed (byte* n = name) lua_pushlstring(s, n, (nuint)name.Length);
        lua_rawget(s, 2);
        float value = (float)lua_tonumberx(s, -1, null);
        lua_settop(s, -2);
        return value;
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int GetName(nint s) {
        if (Self<SceneObject>(s, BoxKind) is not { } box) return 0;
        Push.Text(s, box.Name);
        return 1;
    }
}

using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Client.Scripts;

/// <summary>
/// The functions of the native Lua 5.4 library, by the names of its manual. Nothing here may raise a Lua error
/// while managed code waits below it: what can raise runs inside <see cref="lua_pcallk"/> or not at all.
/// Calls marked with <see cref="SuppressGCTransitionAttribute"/> neither allocate nor run scripts. What each call of a script needs
/// is done in place, in the other part.
/// </summary>
static unsafe partial class Lua {
    const string library = "lua54";

    public const int Registry = -1_001_000, Globals = 2, KeepAll = -1;
    public const int None = -1, Nil = 0, Boolean = 1, LightUserData = 2, Number = 3, String = 4, Table = 5, Function = 6, UserData = 7, Thread = 8;

    // ---- the state

    [DllImport(library)] public static extern nint luaL_newstate();
    [DllImport(library)] public static extern void lua_close(nint s);
    [DllImport(library)] public static extern void luaL_openlibs(nint s);
    [DllImport(library)] public static extern double lua_version(nint s);
    [DllImport(library)] public static extern delegate* unmanaged[Cdecl]<nint, nint, nuint, nuint, nint> lua_getallocf(nint s, nint* data);
    [DllImport(library)] public static extern void lua_setallocf(nint s, delegate* unmanaged[Cdecl]<nint, nint, nuint, nuint, nint> allocate, nint data);
    [DllImport(library)] public static extern void lua_setwarnf(nint s, delegate* unmanaged[Cdecl]<nint, byte*, int, void> warn, nint data);
    [DllImport(library)] public static extern int lua_gc(nint s, int what, int a, int b, int c);
    [DllImport(library)] public static extern int lua_checkstack(nint s, int count);
    [DllImport(library)] public static extern nint lua_newthread(nint s);
    [DllImport(library)] public static extern nint lua_gethook(nint s);
    [DllImport(library)] public static extern int lua_getinfo(nint s, byte* what, Site* site);
    [DllImport(library)] public static extern int lua_getstack(nint s, int level, Site* site);
    [DllImport(library)] public static extern void lua_sethook(nint s, delegate* unmanaged[Cdecl]<nint, nint, void> hook, int mask, int count);

    // ---- the stack

    [DllImport(library), SuppressGCTransition] public static extern void lua_settop(nint s, int index);
    [DllImport(library), SuppressGCTransition] public static extern void lua_rotate(nint s, int index, int count);
    [DllImport(library), SuppressGCTransition] public static extern int lua_absindex(nint s, int index);
    [DllImport(library), SuppressGCTransition] public static extern int lua_isinteger(nint s, int index);
    [DllImport(library), SuppressGCTransition] public static extern int lua_rawequal(nint s, int a, int b);

    // ---- values out of the stack

    [DllImport(library), SuppressGCTransition] public static extern void* lua_touserdata(nint s, int index);
    [DllImport(library), SuppressGCTransition] public static extern nint lua_tothread(nint s, int index);
    [DllImport(library), SuppressGCTransition] public static extern nint lua_topointer(nint s, int index);
    [DllImport(library), SuppressGCTransition] public static extern ulong lua_rawlen(nint s, int index);

    /// <summary>Only for values that are texts already: a number would be converted, which allocates.</summary>
    [DllImport(library, EntryPoint = "lua_tolstring"), SuppressGCTransition] public static extern byte* TextAt(nint s, int index, nuint* length);
    [DllImport(library)] public static extern byte* lua_tolstring(nint s, int index, nuint* length);

    // ---- values onto the stack

    [DllImport(library), SuppressGCTransition] public static extern void lua_pushlightuserdata(nint s, nint value);
    [DllImport(library)] public static extern byte* lua_pushlstring(nint s, byte* text, nuint length);
    [DllImport(library)] public static extern void lua_pushcclosure(nint s, delegate* unmanaged[Cdecl]<nint, int> function, int upvalues);
    [DllImport(library)] public static extern void* lua_newuserdatauv(nint s, nuint size, int values);

    // ---- tables, past their metamethods

    [DllImport(library)] public static extern void lua_createtable(nint s, int array, int named);
    [DllImport(library)] public static extern void lua_rawset(nint s, int table);
    [DllImport(library)] public static extern void lua_rawseti(nint s, int table, long index);
    [DllImport(library), SuppressGCTransition] public static extern int lua_next(nint s, int table);
    [DllImport(library), SuppressGCTransition] public static extern int lua_getmetatable(nint s, int index);
    [DllImport(library), SuppressGCTransition] public static extern int lua_setmetatable(nint s, int index);
    [DllImport(library)] public static extern int luaL_ref(nint s, int table);
    [DllImport(library)] public static extern void luaL_unref(nint s, int table, int reference);

    // ---- code

    [DllImport(library)] public static extern int luaL_loadbufferx(nint s, byte* code, nuint length, byte* name, byte* mode);
    [DllImport(library)] public static extern int lua_dump(nint s, delegate* unmanaged[Cdecl]<nint, byte*, nuint, nint, int> writer, nint data, int strip);
    [DllImport(library)] public static extern int lua_pcallk(nint s, int arguments, int results, int handler, nint context, nint continuation);
    [DllImport(library)] public static extern void lua_toclose(nint s, int index);
    [DllImport(library), SuppressGCTransition] public static extern nint lua_tocfunction(nint s, int index);
    [DllImport(library), SuppressGCTransition] public static extern byte* lua_getupvalue(nint s, int function, int number);
    [DllImport(library)] public static extern byte* lua_setupvalue(nint s, int function, int number);

    /// <summary>
    /// As a hook, the library's own function for errors raises one at each step, however full the stack is. Its text is the number of the event.
    /// </summary>
    public static readonly delegate* unmanaged[Cdecl]<nint, nint, void> RaiseAtStep =
        (delegate* unmanaged[Cdecl]<nint, nint, void>)NativeLibrary.GetExport(NativeLibrary.Load(library, typeof(Lua).Assembly, null), "luaL_error");
    public const char RaisedAtStep = '\x03';

    public static bool IsTable(nint s, int index) => lua_type(s, index) == Table;

    /// <summary>Takes a value out from under the top ones.</summary>
    public static void Remove(nint s, int index) {
        lua_rotate(s, index, -1);
        Pop(s);
    }

    /// <summary>The name of a Lua type as error messages write it.</summary>
    public static string TypeName(int type) => type switch {
        Nil => "nil", Boolean => "boolean", Number => "number", String => "string", Table => "table",
        Function => "function", UserData or LightUserData => "userdata", Thread => "thread", _ => "no value"
    };
}

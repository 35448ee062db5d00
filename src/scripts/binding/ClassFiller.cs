using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using static Client.Scripts.Lua;

namespace Client.Scripts;

/// <summary>
/// Puts the members of a class into the tables that wait for them on the stack: the class, then getters and setters of its
/// objects, and its own. What a member throws becomes an error of the script that called it.
/// </summary>
readonly unsafe struct ClassFiller(nint state, int @class) {
    public void Getter(string name, delegate*<nint, int> function) => Set(@class + 1, name, function, &CallOn);
    public void Setter(string name, delegate*<nint, int> function) => Set(@class + 2, name, function, &CallOn);
    public void StaticGetter(string name, delegate*<nint, int> function) => Set(@class + 3, name, function, &CallOn);
    public void StaticSetter(string name, delegate*<nint, int> function) => Set(@class + 4, name, function, &CallOn);

    /// <summary>Its first value stands before the ":". What it takes is told to whoever has called it otherwise.</summary>
    public void Method(string name, delegate*<nint, int> function, string? takes = null) => Set(@class, name, function, &CallOn, takes);

    public void Function(string name, delegate*<nint, int> function, string? takes = null) => Set(@class, name, function, &Call, takes);

    public void Constructor(delegate*<nint, int> function, string? takes = null) {
        Pop(state);
        Wrap(function, &CallOn, takes);
    }

    public void Constant(string name, object value) {
        Push.Text(state, name);
        Push.Any(state, value);
        lua_rawset(state, @class);
    }

    void Set(int table, string name, delegate*<nint, int> function, delegate* unmanaged[Cdecl]<nint, int> call, string? takes = null) {
        Push.Text(state, name);
        Wrap(function, call, takes);
        lua_rawset(state, table);
    }

    void Wrap(delegate*<nint, int> function, delegate* unmanaged[Cdecl]<nint, int> call, string? takes) {
        lua_pushlightuserdata(state, (nint)function);
        if (takes != null) Push.Text(state, takes);
        lua_pushcclosure(state, call, takes == null ? 1 : 2);
    }

    // ---- how Lua calls them

    const int whatItTakes = Registry - 2;

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Call(nint state) {
        try { return ((delegate*<nint, int>)FirstAddress(state))(state); }
        catch (Exception e) { return LuaEnv.Raise(state, e, 0, Read.Text(state, whatItTakes)); }
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int CallOn(nint state) {
        try { return ((delegate*<nint, int>)FirstAddress(state))(state); }
        catch (Exception e) { return LuaEnv.Raise(state, e, 1, Read.Text(state, whatItTakes)); }
    }
}

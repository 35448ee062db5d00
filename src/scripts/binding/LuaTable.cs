using static Client.Scripts.Lua;

namespace Client.Scripts;

/// <summary>
/// A table of a script. Metatables count, as they do in Lua, but for that of the global variables: what the program looks for
/// there is optional.
/// </summary>
public sealed class LuaTable : LuaReference {
    LuaTable(LuaEnv env, int number) : base(env, number) { }

    /// <summary>Takes the table from the top of the stack.</summary>
    internal static LuaTable Take(LuaEnv env) => new(env, luaL_ref(env.State, Registry));

    internal static LuaTable From(nint state, int index) {
        lua_pushvalue(state, index);
        return new(LuaEnv.Of(state), luaL_ref(state, Registry));
    }

    /// <summary>The value of a key as a number, text, true or false, object, <see cref="LuaTable"/> or <see cref="LuaFunction"/>.</summary>
    public object? this[object key] { get => Get<object, object>(key); set => Set(key, value); }

    /// <summary>How many elements it has as a list.</summary>
    public int Length {
        get {
            if (!Env.IsOpen("table") || !Env.Enter(out int top)) return 0;
            nint state = Env.State;
            try {
                Push(state);
                return (int)lua_rawlen(state, -1);
            } finally { Env.Leave(state, top); }
        }
    }

    /// <summary>What it stands for, such as a colour. Throws when it is something else.</summary>
    public T? As<T>() {
        if (!Env.IsOpen("table") || !Env.Enter(out int top)) return default;
        nint state = Env.State;
        lua_checkstack(state, 8);
        try {
            Push(state);
            return Read.Value<T>(state, top + 1);
        } finally { Env.Leave(state, top); }
    }

    /// <summary>The value of a key; the default one when it is missing or of another kind.</summary>
    public T? Get<T>(string key) => Get<string, T>(key);

    public T? Get<T>(int index) => Get<int, T>(index);

    public T? Get<TKey, T>(TKey key) {
        if (!Env.IsOpen("table") || !Env.Enter(out int top)) return default;
        nint state = Env.State;
        lua_checkstack(state, 8);
        try {
            Push(state);
            Scripts.Push.Value(state, key);
            if (lua_rawget(state, top + 1) == Nil && this != Env.Global && lua_getmetatable(state, top + 1) != 0) {
                lua_settop(state, top);
                lua_rawgeti(state, Registry, Slot.Explain);
                lua_rawgeti(state, Registry, Slot.Get);
                Push(state);
                Scripts.Push.Value(state, key);
                Env.Check(lua_pcallk(state, 2, 1, top + 1, 0, 0));
            }
            return Read.Fits<T>(state, top + 2) ? Read.Value<T>(state, top + 2) : default;
        } finally { Env.Leave(state, top); }
    }

    public void Set<T>(string key, T value) => Set<string, T>(key, value);

    public void Set<T>(int index, T value) => Set<int, T>(index, value);

    public void Set<TKey, T>(TKey key, T value) {
        if (!Env.IsOpen("table") || !Env.Enter(out int top)) return;
        nint state = Env.State;
        lua_checkstack(state, 8);
        try {
            if (this == Env.Global && key is string) {
                Push(state);
                Scripts.Push.Value(state, key);
                Scripts.Push.Value(state, value);
                lua_rawset(state, top + 1);
                return;
            }
            lua_rawgeti(state, Registry, Slot.Explain);
            lua_rawgeti(state, Registry, Slot.Set);
            Push(state);
            Scripts.Push.Value(state, key);
            Scripts.Push.Value(state, value);
            Env.Check(lua_pcallk(state, 3, 0, top + 1, 0, 0));
        } finally { Env.Leave(state, top); }
    }
}

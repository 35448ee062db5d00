using System.Numerics;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using static Client.Scripts.Lua;

namespace Client.Scripts;

/// <summary>
/// How scripts read and set properties. The address of a name leads straight to the host's function behind it, since Lua keeps a short
/// text only once as long as somebody has it.
/// </summary>
static unsafe class Members {
    /// <summary>The functions of one class. Its entries follow it; at least half of them are free.</summary>
    struct Map {
        public int Shift;
        /// <summary>For what is no name, as 1 in "list[1]"; or none.</summary>
        public delegate*<nint, int> Element;
    }

    struct Entry {
        public nint Name;
        public delegate*<nint, int> Function;
    }

    // What "__index" and "__newindex" hold behind their map.
    const int functions = Registry - 2, others = Registry - 3, name = Registry - 4, fault = Registry - 5;

    /// <summary>
    /// For the script of the binding: makes an "__index" or, with true at the end, a "__newindex". Takes the getters or setters by their names,
    /// the class with all else that is read, its name, what to call for a name that it doesn't have, and the function for elements.
    /// </summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    public static int Connect(nint state) {
        try { return Make(state); } catch (Exception e) { return LuaEnv.Raise(state, e); }
    }

    // Apart: what Lua calls itself is compiled only when the program runs.
    static int Make(nint state) {
        lua_settop(state, 6);
        int count = 0;
        for (lua_pushnil(state); lua_next(state, 1) != 0; Pop(state)) count++;
        int bits = BitOperations.Log2((uint)count + 1) + 2, size = sizeof(Map) + (sizeof(Entry) << bits);
        var map = (Map*)lua_newuserdatauv(state, (nuint)size, 0);
        new Span<byte>(map, size).Clear();
        map->Shift = 64 - bits;
        if (lua_type(state, 5) == Function) map->Element = Code(state, 5);
        for (lua_pushnil(state); lua_next(state, 1) != 0; Pop(state)) {
            nint key = AddressAt(state, -2);
            *Find(map, key) = new() { Name = key, Function = Code(state, -1) };
        }
        for (int i = 1; i <= 4; i++) lua_pushvalue(state, i);
        lua_pushcclosure(state, lua_toboolean(state, 6) != 0 ? &Set : &Get, 5);
        return 1;
    }

    /// <summary>The host's function behind one that <see cref="ClassFiller"/> has made.</summary>
    static delegate*<nint, int> Code(nint state, int index) {
        lua_getupvalue(state, index, 1);
        var code = (delegate*<nint, int>)lua_touserdata(state, -1);
        Pop(state);
        return code;
    }

    /// <summary>The entry of a name, or the free one where it would be.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    static Entry* Find(Map* map, nint name) {
        var all = (Entry*)(map + 1);
        int at = (int)((ulong)name * 0x9E37_79B9_7F4A_7C15 >> map->Shift);
        while (all[at].Name != name && all[at].Name != 0) at = at + 1 & (int)(ulong.MaxValue >> map->Shift);
        return all + at;
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Get(nint state) {
        try {
            var map = (Map*)FirstHeld(state);
            var getter = Find(map, AddressAt(state, 2))->Function;
            if (getter != null) return getter(state);
            lua_pushvalue(state, 2);
            if (lua_rawget(state, others) != Nil) return 1;
            lua_settop(state, 2);
            getter = LongName(state);
            if (getter == null) getter = map->Element;
            if (getter != null) return getter(state);
            if (Tell(state) != 0) return LuaEnv.RaiseOn(state);
            lua_pushnil(state);
            return 1;
        } catch (Exception e) { return LuaEnv.Raise(state, e, int.MaxValue); }
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Set(nint state) {
        try {
            var map = (Map*)FirstHeld(state);
            var setter = Find(map, AddressAt(state, 2))->Function;
            if (setter == null) setter = LongName(state);
            if (setter != null) {
                MoveTo(state, 2);                       // where setters look for the value
                return setter(state);
            }
            if (map->Element != null) return map->Element(state);
            return Tell(state) != 0 ? LuaEnv.RaiseOn(state) : 0;
        } catch (Exception e) { return LuaEnv.Raise(state, e, int.MaxValue); }
    }

    /// <summary>Of long texts there may be several with one content.</summary>
    static delegate*<nint, int> LongName(nint state) {
        lua_pushvalue(state, 2);
        var code = lua_rawget(state, functions) == Function ? Code(state, -1) : null;
        Pop(state);
        return code;
    }

    /// <summary>The class doesn't have that name.</summary>
    static int Tell(nint state) {
        lua_pushvalue(state, fault);
        lua_pushvalue(state, name);
        lua_pushvalue(state, 2);
        lua_pushvalue(state, functions);
        lua_pushvalue(state, others);
        return lua_pcallk(state, 4, 0, 0, 0, 0);
    }
}

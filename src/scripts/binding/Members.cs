using System.Numerics;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using static Client.Scripts.Lua;

namespace Client.Scripts;

/// <summary>
/// How scripts read and set properties. The address of a name leads straight to the host's function behind it, since Lua keeps a short
/// text only once as long as somebody has it.
///
/// A method is found here as well, but Lua finds it by itself in less time: when "__index" is the class, a table, which asks here for all that it
/// doesn't have. That makes values slower to read. So each class has what its objects are asked for more.
/// </summary>
static unsafe class Members {
    /// <summary>The functions of one class. Its entries follow it; at least half of them are free.</summary>
    struct Map {
        public int Shift;
        /// <summary>For what is no name, as 1 in "list[1]"; or none.</summary>
        public delegate*<nint, int> Element;
        /// <summary>Of objects: the map of their class. Of a class: that of its objects while methods come first, else none.</summary>
        public Map* Class, Objects;
        public int Reads, Calls;                        // since that was last decided
    }

    const int Calls = 1000, Reads = 20_000;             // after so many it is looked whether the other way is the better one

    struct Entry {
        public nint Name;
        public delegate*<nint, int> Function;
    }

    // What "__index" and "__newindex" hold behind their map.
    const int functions = Registry - 2, others = Registry - 3, name = Registry - 4, fault = Registry - 5;
    const int objects = Registry - 6, functionsOfObjects = Registry - 7;        // of a class only: "__index" of its objects, and what that holds

    /// <summary>
    /// For the script of the binding: makes an "__index" or, with true at the end, a "__newindex". Takes the getters or setters
    /// by their names, the class with all else that is read, its name, what to call for a name that it doesn't have, the function
    /// for elements, and for objects the "__index" of their class.
    /// </summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    public static int Connect(nint state) {
        try { return Make(state); } catch (Exception e) { return LuaEnv.Raise(state, e); }
    }

    // Apart: what Lua calls itself is compiled only when the program runs.
    static int Make(nint state) {
        lua_settop(state, 7);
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
        lua_pushnil(state);
        lua_pushnil(state);
        lua_pushcclosure(state, lua_toboolean(state, 6) != 0 ? &Set : &Get, 7);
        if (lua_type(state, 7) == Function) Join(state, map);
        return 1;
    }

    /// <summary>Objects and their class know each other.</summary>
    static void Join(nint state, Map* map) {
        lua_getupvalue(state, 7, 1);
        map->Class = (Map*)lua_touserdata(state, -1);
        Pop(state);
        lua_pushvalue(state, -1);
        lua_setupvalue(state, 7, 6);
        lua_pushvalue(state, 1);
        lua_setupvalue(state, 7, 7);
        lua_pushvalue(state, 7);
        lua_setupvalue(state, -2, 6);                   // neither goes before the other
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
    static Entry* Find(Map* map, nint address) {
        var all = (Entry*)(map + 1);
        int at = (int)((ulong)address * 0x9E37_79B9_7F4A_7C15 >> map->Shift);
        while (all[at].Name != address && all[at].Name != 0) at = at + 1 & (int)(ulong.MaxValue >> map->Shift);
        return all + at;
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Get(nint state) {
        try {
            var map = (Map*)FirstHeld(state);
            int all = functions;
            if (map->Objects != null && TakeAsked(state)) {
                map = map->Objects;
                all = functionsOfObjects;
                if (map->Reads > Reads) PutFirst(state, map, objects);
            }
            var getter = Find(map, AddressAt(state, 2))->Function;
            if (getter != null) {
                map->Reads++;
                return getter(state);
            }
            lua_pushvalue(state, 2);
            if (lua_rawget(state, others) != Nil) {
                if (++map->Calls > Calls && map->Class != null) PutFirst(state, map, others);
                return 1;
            }
            lua_settop(state, 2);
            getter = LongName(state, all);
            if (getter == null) getter = map->Element;
            if (getter != null) return getter(state);
            if (Tell(state, all) != 0) return LuaEnv.RaiseOn(state);
            lua_pushnil(state);
            return 1;
        } catch (Exception e) { return LuaEnv.Raise(state, e, int.MaxValue); }
    }

    /// <summary>Makes the class the "__index" of its objects, or the function that reads their values, unless that would cost more than it saves.</summary>
    static void PutFirst(nint state, Map* map, int index) {
        bool isClass = index == others, isWorthIt = !isClass || map->Calls * 2 > map->Reads;
        map->Reads = map->Calls = 0;
        if (!isWorthIt || HeldAt(state, 1) == null || lua_getmetatable(state, 1) == 0) return;
        Scripts.Push.Text(state, "__index");
        lua_pushvalue(state, index);
        lua_rawset(state, -3);
        Pop(state);
        map->Class->Objects = isClass ? map : null;
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Set(nint state) {
        try {
            var map = (Map*)FirstHeld(state);
            var setter = Find(map, AddressAt(state, 2))->Function;
            if (setter == null) setter = LongName(state, functions);
            if (setter != null) {
                MoveTo(state, 2);                       // where setters look for the value
                return setter(state);
            }
            if (map->Element != null) return map->Element(state);
            return Tell(state, functions) != 0 ? LuaEnv.RaiseOn(state) : 0;
        } catch (Exception e) { return LuaEnv.Raise(state, e, int.MaxValue); }
    }

    /// <summary>Of long texts there may be several with one content.</summary>
    static delegate*<nint, int> LongName(nint state, int index) {
        lua_pushvalue(state, 2);
        var code = lua_rawget(state, index) == Function ? Code(state, -1) : null;
        Pop(state);
        return code;
    }

    /// <summary>The class doesn't have that name. Tells of whom it was asked, too, and what was to be set, if anything.</summary>
    static int Tell(nint state, int index) {
        int value = lua_gettop(state);
        lua_pushvalue(state, fault);
        lua_pushvalue(state, name);
        lua_pushvalue(state, 2);
        lua_pushvalue(state, index);
        lua_pushvalue(state, others);
        lua_pushvalue(state, 1);
        lua_pushvalue(state, value);
        return lua_pcallk(state, 6, 0, 0, 0, 0);
    }
}

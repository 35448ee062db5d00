/*
 * Lets scripts work on the host's lists, dictionaries and sets in place: the registered functions
 * take the owner from the first stack position and convert keys and values by the types that
 * ElementType finds. A loop over a dictionary or set runs on a Lua table filled beforehand, while
 * a list is gone through live. From and GiveBack serve the other direction, where a script's table
 * stands for a host collection: one copies it in, the other writes a list's contents back.
 */
using System.Collections;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using static Client.Scripts.Lua;

namespace Client.Scripts;

/// <summary>
/// Lists and dictionaries of the host in scripts. They are the host's own, not copies: a list counts from 1, knows
/// its length with "#", and goes through "ipairs" and "pairs"; a dictionary goes through "pairs", and a set with its
/// members as keys. Where the host takes a list, a script's table does too, as a copy.
/// </summary>
static unsafe class Collections {
    public static void FillList(ClassFiller c) {
        c.Method("__index", &GetElement);
        c.Method("__newindex", &SetElement);
        c.Method("__len", &Count);
        c.Method("__pairs", &Elements);
        c.Method("add", &Add);
        c.Method("remove", &Remove);
        c.Method("removeAt", &RemoveAt);
        c.Method("clear", &Clear);
    }

    public static void FillDictionary(ClassFiller c) {
        c.Method("__index", &GetValue);
        c.Method("__newindex", &SetValue);
        c.Method("__len", &Count);
        c.Method("__pairs", &Pairs);
        c.Method("clear", &Clear);
    }

    public static void FillSet(ClassFiller c) => c.Method("__pairs", &Members);

    /// <summary>A table as a new list, array or dictionary; none when the type is something else.</summary>
    public static object? From(nint state, int index, Type type) {
        // A relative index would point elsewhere as soon as an item is pushed.
        index = lua_absindex(state, index);
        lua_checkstack(state, 6);
        int length = (int)lua_rawlen(state, index);
        if (type.IsArray) {
            var array = Array.CreateInstance(type.GetElementType()!, length);
            for (int i = 0; i < length; i++) array.SetValue(Item(state, index, i, type.GetElementType()!), i);
            return array;
        }
        if (!type.IsGenericType) {
            // Only these bare interfaces become a List<object>, which then takes the generic path
            // below.
            if (type != typeof(IList) && type != typeof(IEnumerable) && type != typeof(ICollection)) return null;
            type = typeof(List<object>);
        }
        var parts = type.GetGenericArguments();
        // IEnumerable<int> is made as a List<int>. HashSet<int> can't hold one, and with a single
        // type argument it is no dictionary either, so it ends as null.
        if (parts.Length == 1 && type.IsAssignableFrom(typeof(List<>).MakeGenericType(parts))) {
            var list = (IList)Activator.CreateInstance(typeof(List<>).MakeGenericType(parts))!;
            for (int i = 0; i < length; i++) list.Add(Item(state, index, i, parts[0]));
            return list;
        }
        if (parts.Length != 2 || !type.IsAssignableFrom(typeof(Dictionary<,>).MakeGenericType(parts))) return null;
        var map = (IDictionary)Activator.CreateInstance(typeof(Dictionary<,>).MakeGenericType(parts))!;
        lua_pushnil(state);
        // lua_next takes the last key and pushes the next key and value. The loop therefore pops
        // the value alone and leaves the key for the next round.
        while (lua_next(state, index) != 0) {
            int top = lua_gettop(state);
            try { map[Read.As(state, top - 1, parts[0])!] = Read.As(state, top, parts[1]); }
            catch (LuaArgumentException e) when (e.Index >= top - 1) { throw e.Inside(index, $"element {Read.Any(state, top - 1)}"); }
            Pop(state);
        }
        return map;
    }

    /// <summary>Puts what a method has left in a list into the table that the script gave for it.</summary>
    public static void GiveBack(nint state, int index, IList? list) {
        if (list == null || !IsTable(state, index)) return;
        int before = (int)lua_rawlen(state, index);
        // Runs to the longer of both lengths, so that no old elements stay behind: with 3 in the
        // list and 5 in the table, places 4 and 5 are given null. The index must not be relative,
        // since it is used after a push.
        for (int i = 0; i < Math.Max(list.Count, before); i++) {
            Push.Any(state, i < list.Count ? list[i] : null);
            lua_rawseti(state, index, i + 1);
        }
    }

    static object? Item(nint state, int table, int place, Type type) {
        // Places count from 0 here and from 1 in the table. The finally pops the element even when
        // reading it throws, which keeps the stack level for the caller.
        lua_rawgeti(state, table, place + 1);
        int top = lua_gettop(state);
        try { return Read.As(state, top, type); }
        catch (LuaArgumentException e) when (e.Index >= top) { throw e.Inside(table, $"element {place + 1}"); }
        finally { Pop(state); }
    }

    static Type ElementType(object list, int part = 0) {
        var type = list.GetType();
        if (type.IsArray) return type.GetElementType()!;
        // Climbs the base classes, so a class derived from List<string> gives string. For a
        // Dictionary<int, string>, part 1 is string. A class without type arguments, such as
        // ArrayList, ends as object.
        for (var t = type; t != null; t = t.BaseType)
            if (t.IsGenericType && t.GetGenericArguments() is var parts && parts.Length > part) return parts[part];
        return typeof(object);
    }

    // ---- lists

    static int GetElement(nint state) {
        var list = Read.Owner<IList>(state);
        // A key that is no number becomes -1 and gives nil, as does a place past the end.
        long place = lua_type(state, 2) == Number ? Read.Integer(state, 2) - 1 : -1;
        if (place < 0 || place >= list.Count) lua_pushnil(state);
        else Push.Any(state, list[(int)place]);
        return 1;
    }

    static int SetElement(nint state) {
        var list = Read.Owner<IList>(state);
        long place = Read.Integer(state, 2) - 1;
        object? value = Read.As(state, 3, ElementType(list));
        // With 3 elements, index 4 is place 3 and appends, unless the size is fixed. Index 0 is
        // place -1, which is huge as a ulong and so reaches the exception.
        if (place == list.Count && !list.IsFixedSize) list.Add(value);
        else if ((ulong)place < (ulong)list.Count) list[(int)place] = value;
        else throw new ArgumentException($"the list has {list.Count} elements, not {place + 1}");
        return 0;
    }

    static int Count(nint state) {
        lua_pushinteger(state, Read.Owner<ICollection>(state).Count);
        return 1;
    }

    /// <summary>As "ipairs" goes through it.</summary>
    static int Elements(nint state) {
        lua_rawgeti(state, Registry, Globals);
        Push.Text(state, "ipairs");
        lua_rawget(state, -2);
        lua_pushvalue(state, 1);
        // The protected call returns an error as a code, where a plain one would jump across
        // managed frames. The three results, iterator, list and start, are what "__pairs" has to
        // return.
        if (lua_pcallk(state, 1, 3, 0, 0, 0) != 0) throw LuaEnv.Of(state).TakeError(state);
        return 3;
    }

    /// <summary>For whatever adds elements or takes some out.</summary>
    static IList Changing(nint state) {
        var list = Read.Owner<IList>(state);
        // Arrays are lists of fixed size and stop here; SetElement doesn't come this way, so their
        // elements can still be replaced.
        if (!list.IsFixedSize) return list;
        throw new ArgumentException($"the list always has {list.Count} elements: its owner takes a whole new one, or has a function that changes it");
    }

    static int Add(nint state) {
        var list = Changing(state);
        list.Add(Read.As(state, 2, ElementType(list)));
        return 0;
    }

    static int Remove(nint state) {
        var list = Changing(state);
        // Takes out the first equal element at most, and tells the script whether there was one.
        int place = list.IndexOf(Read.As(state, 2, ElementType(list)));
        if (place >= 0) list.RemoveAt(place);
        lua_pushboolean(state, place >= 0 ? 1 : 0);
        return 1;
    }

    static int RemoveAt(nint state) {
        // Without checked, 4294967297 would wrap to place 0 and take out the first element.
        Changing(state).RemoveAt(checked((int)(Read.Integer(state, 2) - 1)));
        return 0;
    }

    static int Clear(nint state) {
        // Lists and dictionaries share this function, and a dictionary need not be an IList, so it
        // is asked for first.
        if (ObjectTranslator.At(state, 1) is IDictionary map) map.Clear();
        else Changing(state).Clear();
        return 0;
    }

    // ---- dictionaries

    static int GetValue(nint state) {
        var map = Read.Owner<IDictionary>(state);
        // A key of an unfitting type counts as missing instead of raising an error. For a missing
        // key the untyped indexer of a Dictionary gives null and doesn't throw.
        Push.Any(state, Read.Fits(state, 2, ElementType(map)) ? map[Read.As(state, 2, ElementType(map))!] : null);
        return 1;
    }

    /// <summary>Nil takes the key out.</summary>
    static int SetValue(nint state) {
        var map = Read.Owner<IDictionary>(state);
        object key = Read.As(state, 2, ElementType(map)) ?? throw Read.Wrong(state, 2, "a key");
        if (lua_type(state, 3) == Nil) map.Remove(key);
        else map[key] = Read.As(state, 3, ElementType(map, 1));
        return 0;
    }

    /// <summary>Goes through a copy, so that the loop may change the dictionary.</summary>
    static int Pairs(nint state) {
        var map = Read.Owner<IDictionary>(state);
        lua_rawgeti(state, Registry, Globals);
        Push.Text(state, "next");
        lua_rawget(state, -2);
        lua_createtable(state, 0, map.Count);
        foreach (DictionaryEntry entry in map) {
            // A Lua table can't hold nil as a value, so the loop may meet fewer entries than "#"
            // counts.
            if (entry.Value == null) continue;
            Push.Any(state, entry.Key);
            Push.Any(state, entry.Value);
            CodecModules.SetEntry(state, -3);
        }
        lua_pushnil(state);
        // Returns the top three values: next, the copy and nil as the key to start from. The
        // globals table below them is dropped.
        return 3;
    }

    // ---- sets

    /// <summary>Goes through a copy, so that the loop may change the set.</summary>
    static int Members(nint state) {
        lua_rawgeti(state, Registry, Globals);
        Push.Text(state, "next");
        lua_rawget(state, -2);
        lua_createtable(state, 0, 0);
        foreach (object member in Read.Owner<IEnumerable>(state)) {
            Push.Any(state, member);
            // Members become keys, so each needs some value behind it, and true serves for that.
            lua_pushboolean(state, 1);
            CodecModules.SetEntry(state, -3);
        }
        lua_pushnil(state);
        return 3;
    }
}

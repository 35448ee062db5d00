using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Engine;
using static Client.Scripts.Lua;

namespace Client.Scripts;

// What a new state gets of the host: classes, which are opened with their first use, and a few functions.
public sealed unsafe partial class LuaEnv {
    int[] metatables = [];

    void OpenHost() {
        lua_pushcclosure(State, &OpenClass, 0);
        lua_pushcclosure(State, &Print, 0);
        lua_pushcclosure(State, &Quit, 0);
        lua_pushcclosure(State, &Search, 0);
        lua_pushcclosure(State, &Relieve, 0);
        lua_pushcclosure(State, &Hint, 0);
        lua_pushcclosure(State, &Members.Connect, 0);
        Scripts.Push.Text(State, RunsOn);
        Scripts.Push.Text(State, CallsItself);
        Keep("prelude.lua", 9, [Slot.Raise, Slot.Explain, Slot.Objects, Slot.Classes, Slot.Callbacks,
            Slot.Get, Slot.Set, Slot.Finish, Slot.Declare, Slot.Limit, Slot.Extend]);
        Keep("values.lua", 0, [Slot.Vector2, Slot.Vector3, Slot.Vector4, Slot.Quaternion, Slot.X, Slot.Y, Slot.Z, Slot.W,
            Slot.AnyVector2, Slot.AnyVector3, Slot.AnyVector4, Slot.AnyQuaternion]);
        Declare();
    }

    /// <summary>Makes the classes known that have come since the last time.</summary>
    void Declare() {
        int known = metatables.Length;
        Array.Resize(ref metatables, ScriptTypes.All.Count);
        for (int i = known; i < metatables.Length; i++) {
            var type = ScriptTypes.All[i];
            lua_rawgeti(State, Registry, Slot.Declare);
            lua_pushinteger(State, i + 1);
            Scripts.Push.Text(State, type.IsHidden ? null : type.Name);
            Check(lua_pcallk(State, 2, 0, 0, 0, 0));
        }
    }

    /// <summary>An area has added its list while scripts run already.</summary>
    void TakeLate(ScriptType[] types) {
        Declare();
        foreach (var type in types)
            if (type.IsMore && ScriptTypes.Exact(type.Type) is { } known && metatables[known.Index] != 0) Extend(State, known, type);
        Translator.Renew(State, this);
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

    /// <summary>Puts the metatable for objects of a class on the stack; the class is opened with its first use.</summary>
    internal void PushMetatable(nint state, ScriptType type) {
        int reference = metatables[type.Index];
        if (reference == 0) reference = Open(state, type);
        lua_rawgeti(state, Registry, reference);
    }

    int Open(nint state, ScriptType type) {
        var above = ScriptTypes.BaseOf(type);
        if (above != null && metatables[above.Index] == 0) Open(state, above);
        int top = lua_gettop(state);
        lua_checkstack(state, 24);
        lua_rawgeti(state, Registry, Slot.Explain);
        lua_rawgeti(state, Registry, Slot.Finish);
        PushClass(state, type);
        Fill(state, type);
        Scripts.Push.Text(state, type.Name);
        PushClass(state, above);
        if (type.IsValue) lua_pushnil(state);
        else lua_pushcclosure(state, &ObjectTranslator.Collect, 0);
        if (lua_pcallk(state, 9, 1, top + 1, 0, 0) != 0) throw TakeError(state);
        int reference = metatables[type.Index] = luaL_ref(state, Registry);
        lua_settop(state, top);
        foreach (var more in ScriptTypes.MoreOf(type)) Extend(state, type, more);
        return reference;
    }

    /// <summary>Gives an open class the members that another list has for it.</summary>
    void Extend(nint state, ScriptType type, ScriptType more) {
        int top = lua_gettop(state);
        lua_checkstack(state, 24);
        lua_rawgeti(state, Registry, Slot.Explain);
        lua_rawgeti(state, Registry, Slot.Extend);
        lua_createtable(state, 0, 16);
        Fill(state, more);
        PushClass(state, type);
        if (lua_pcallk(state, 7, 0, top + 1, 0, 0) != 0) throw TakeError(state);
        lua_settop(state, top);
    }

    /// <summary>Members into the table on top, into four more, and the constructor, if there is one.</summary>
    static void Fill(nint state, ScriptType type) {
        int members = lua_gettop(state);
        for (int i = 0; i < 4; i++) lua_createtable(state, 0, 16);
        lua_pushnil(state);
        type.Fill(new ClassFiller(state, members));
    }

    /// <summary>A class as scripts hold it, nil for none.</summary>
    internal static void PushClass(nint state, ScriptType? type) {
        if (type == null) { lua_pushnil(state); return; }
        lua_rawgeti(state, Registry, Slot.Classes);
        lua_rawgeti(state, -1, type.Index + 1);
        Remove(state, -2);
    }

    // ---- functions that the scripts of the binding call

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int OpenClass(nint state) {
        try {
            Of(state).PushMetatable(state, ScriptTypes.All[(int)lua_tointegerx(state, 1, null) - 1]);
            return 0;
        } catch (Exception e) { return Raise(state, e); }
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Print(nint state) {
        try {
            if (ShowLog) Log.Tell(Read.Text(state, 1) ?? "");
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

    /// <summary>What may be meant by a name that none of the others is.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Hint(nint state) {
        try {
            Scripts.Push.Text(state, Spelling.Hint(Read.Text(state, 1)!, Read.Text(state, 2)!.Split(' ')));
            return 1;
        } catch (Exception e) { return Raise(state, e); }
    }

    /// <summary>For "require": the module as a function, or a text that says where it was looked for.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Search(nint state) {
        try {
            var env = Of(state);
            string name = Read.Text(state, 1) ?? "", module = name;
            foreach (var loader in env.viewLoaders) {
                var view = loader(ref name);
                if (view.length < 1) continue;
                try { env.Compile(state, (byte*)view.pointer, view.length, name); }
                finally { env.ReleaseView.Tell(view); }
                env.Claim(state, module);
                return 1;
            }
            foreach (var loader in env.bytesLoaders) {
                if (loader(ref name) is not { Length: > 0 } bytes) continue;
                fixed (byte* code = bytes) env.Compile(state, code, bytes.Length, name);
                env.Claim(state, module);
                return 1;
            }
            Scripts.Push.Text(state, $"no such file '{name}' in CustomLoaders! It would be {ScriptSource.PlaceOf(name)}");
            return 1;
        } catch (Exception e) { return Raise(state, e); }
    }

    void Compile(nint state, byte* code, int length, string name) {
        if (Load(state, code, length, name, isModule: true) == 0) return;
        throw new LuaException($"error loading module {name} from CustomLoader, {TakeError(state).Message}");
    }
}

using System.Runtime.CompilerServices;
using Engine;
using static Client.Scripts.Lua;

namespace Client.Scripts;

// The same function of a script is always the same object here, so that it can be removed from an event.
public sealed unsafe partial class LuaEnv {
    readonly Dictionary<int, WeakReference<LuaFunction>> callbacks = [];

    internal LuaFunction Callback(nint state, int index) {
        lua_pushvalue(state, index);
        lua_rawgeti(state, Registry, Slot.Callbacks);
        lua_pushvalue(state, -2);
        lua_rawget(state, -2);
        int number = (int)lua_tointegerx(state, -1, null);
        Pop(state);
        if (number != 0 && callbacks.TryGetValue(number, out var known) && known.TryGetTarget(out var function) && function.Scene is not { HasEnded: true }) {
            Pop(state, 2);
            return function;
        }
        lua_pushvalue(state, -2);
        number = luaL_ref(state, Registry);
        lua_pushvalue(state, -2);
        lua_pushinteger(state, number);
        lua_rawset(state, -3);
        Pop(state, 2);
        function = new LuaFunction(this, number, SceneOf(state, index), isShared: true);
        callbacks[number] = new(function);
        return function;
    }

    // ---- events of the program that these scripts listen to: they leave them when they end

    readonly ConditionalWeakTable<object, List<(ScriptEvent Event, LuaFunction Listener)>> heard = [];

    /// <summary>The listener lies at the second place of the stack.</summary>
    internal void OnListening(ScriptEvent notice, nint state) {
        if (BasicTypes.DelegateAt(state, 2) == null) heard.GetOrCreateValue(notice.Owner).Add((notice, Callback(state, 2)));
    }

    internal void OnLeaving(ScriptEvent notice, nint state) {
        if (BasicTypes.DelegateAt(state, 2) != null || !heard.TryGetValue(notice.Owner, out var all)) return;
        var listener = Callback(state, 2);
        int place = all.FindLastIndex(one => one.Listener == listener && one.Event.IsSameAs(notice));
        if (place >= 0) all.RemoveAt(place);
    }

    /// <summary>Those of a scene, or all.</summary>
    void LeaveEvents(SceneModules? scene = null) {
        nint thread = lua_newthread(State);             // a stack of its own, whatever runs at this moment
        foreach (var (_, here) in heard)
            here.RemoveAll(one => {
                if (scene != null && one.Listener.Scene != scene) return false;
                try {
                    lua_settop(thread, 1);
                    one.Listener.Push(thread);
                    one.Event.Leave(thread);
                } catch (Exception e) { Log.Exception(e); }
                return true;
            });
        if (scene == null) heard.Clear();
        Pop(State);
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
}

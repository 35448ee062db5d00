using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Engine;
using static Client.Scripts.Lua;

namespace Client.Scripts;

/// <summary>
/// Holds the objects that scripts know. A script's handle is a number in here, so that the collector may move the
/// object. While any handle lives, the same object always comes as the same handle. One translator outlives restarts.
/// </summary>
public sealed unsafe class ObjectTranslator {
    const ulong mark = 0xFE4C_0B1E_C7A5_91D3;           // no address and no text begins so

    const int Together = 256, Recent = 1024;

    struct Handle { public ulong Mark; public void* Place; public int Number; }

    readonly Dictionary<object, int> numbers = new(ReferenceEqualityComparer.Instance);
    readonly (EngineObject? Object, int Number)[] recent = new (EngineObject?, int)[Recent];       // by their own numbers: found sooner than in the dictionary
    readonly Stack<int> free = new();
    readonly List<object?[]> objects = [];              // never moved, so that a handle leads straight to its place
    int[] handles = new int[256];                       // how many handles there are of each object
    int used = 1;

    /// <summary>Objects that scripts hold at this moment.</summary>
    public int Count => numbers.Count;

    internal static void Push(nint state, object value) {
        var env = LuaEnv.Of(state);
        env.Translator.Push(state, env, value);
    }

    /// <summary>The same for what scripts ask for most.</summary>
    internal static void Push(nint state, EngineObject value) {
        var env = LuaEnv.Of(state);
        ref var last = ref env.Translator.recent[value.Id & Recent - 1];
        if (last.Object == value) {
            lua_rawgeti(state, Registry, Slot.Objects);
            if (lua_rawgeti(state, -1, last.Number) != Nil) {
                MoveTo(state, -2);
                return;
            }
            Pop(state, 2);
        }
        env.Translator.Push(state, env, value);
        if (env.Translator.numbers.TryGetValue(value, out int number)) last = (value, number);
    }

    void Push(nint state, LuaEnv env, object value) {
        if (!numbers.TryGetValue(value, out int number)) {
            env.OnObjectAdded(state);
            number = Add(value);
        }
        lua_rawgeti(state, Registry, Slot.Objects);
        if (lua_rawgeti(state, -1, number) != Nil) {
            MoveTo(state, -2);
            return;
        }
        Pop(state);
        handles[number]++;                              // before anything that may run the collector
        env.LateHandles?.Add(number);
        var handle = (Handle*)lua_newuserdatauv(state, (nuint)sizeof(Handle), 0);
        *handle = new() { Mark = mark, Place = Unsafe.AsPointer(ref Place(number)), Number = number };
        env.PushMetatable(state, ScriptTypes.Of(value));
        lua_setmetatable(state, -2);
        if (value is Delegate) BasicTypes.WrapDelegate(state);
        lua_pushvalue(state, -1);
        lua_rawseti(state, -3, number);
        Remove(state, -2);
    }

    /// <summary>Objects that scripts hold get the members of classes that have come since.</summary>
    internal void Renew(nint state, LuaEnv env) {
        lua_rawgeti(state, Registry, Slot.Objects);
        for (int number = 1; number < used; number++) {
            if (lua_rawgeti(state, -1, number) == UserData) {
                env.PushMetatable(state, ScriptTypes.Of(Place(number)!));
                lua_setmetatable(state, -2);
            }
            Pop(state);
        }
        Pop(state);
    }

    /// <summary>The object behind a value; none when it is anything else.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    internal static object? At(nint state, int index) {
        var handle = (Handle*)HeldAt(state, index);
        return handle != null && handle->Mark == mark ? Unsafe.AsRef<object?>(handle->Place) : null;
    }

    /// <summary>The collector of a state has found that no script holds a handle any more.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    internal static int Collect(nint state) {
        var handle = (Handle*)HeldAt(state, 1);
        if (handle == null || handle->Mark != mark) return 0;
        var env = LuaEnv.Of(state);
        if (env.LateHandles is { } late) {
            late.Add(handle->Number);
            return 0;
        }
        handle->Mark = 0;
        Forget(state, handle);
        env.Translator.Release(handle->Number);
        return 0;
    }

    // The collector has done so already. When a script ends an object by hand, the next one at its place would come as this handle.
    static void Forget(nint state, Handle* handle) {
        lua_rawgeti(state, Registry, Slot.Objects);
        lua_rawgeti(state, -1, handle->Number);
        bool isThere = HeldAt(state, -1) == handle;
        Pop(state);
        if (isThere) {
            lua_pushnil(state);
            lua_rawseti(state, -2, handle->Number);
        }
        Pop(state);
    }

    /// <summary>There is one handle less of an object.</summary>
    internal void Release(int number) {
        if (--handles[number] > 0) return;
        numbers.Remove(Place(number)!);
        if (Place(number) is EngineObject thing && recent[thing.Id & Recent - 1].Object == thing) recent[thing.Id & Recent - 1] = default;
        Place(number) = null;
        free.Push(number);
    }

    ref object? Place(int number) => ref objects[number / Together][number % Together];

    int Add(object value) {
        if (!free.TryPop(out int number)) {
            number = used++;
            if (number >= objects.Count * Together) objects.Add(GC.AllocateArray<object?>(Together, pinned: true));
            if (number == handles.Length) Array.Resize(ref handles, number * 2);
        }
        Place(number) = value;
        numbers[value] = number;
        return number;
    }
}

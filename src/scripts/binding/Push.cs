/*
 * Turns host values into Lua values. The entry points hand work on to one another: Value decides
 * by the static type, Any by the run-time type, and Object takes what has no plain Lua form, such
 * as handles, functions and classes. Vectors and known structs end as tables. Read does the
 * reverse, so a change of form here needs its match there.
 */
using System.Buffers;
using System.Numerics;
using System.Runtime.CompilerServices;
using System.Text;
using Engine;
using static Client.Scripts.Lua;

namespace Client.Scripts;

/// <summary>Values of the host onto the stack of a state. Each puts exactly one there.</summary>
static unsafe class Push {
    /// <summary>
    /// The stack buffer is left unzeroed; only as many bytes as GetBytes returns are handed to Lua.
    /// </summary>
    [SkipLocalsInit]
    public static void Text(nint state, string? text) {
        if (text == null) { lua_pushnil(state); return; }
        // One UTF-16 unit takes at most 3 bytes in UTF-8, and a surrogate pair 4 for its two, so
        // 300 units need at most 900 bytes of stack.
        if (text.Length > 300) { LongText(state, text); return; }
        byte* bytes = stackalloc byte[text.Length * 3];
        lua_pushlstring(state, bytes, (nuint)Encoding.UTF8.GetBytes(text, new Span<byte>(bytes, text.Length * 3)));
    }

    static void LongText(nint state, string text) {
        byte[] bytes = ArrayPool<byte>.Shared.Rent(Encoding.UTF8.GetMaxByteCount(text.Length));
        Bytes(state, bytes.AsSpan(0, Encoding.UTF8.GetBytes(text, bytes)));
        // Lua has copied the bytes by now, so the pool may lend the array out again.
        ArrayPool<byte>.Shared.Return(bytes);
    }

    /// <summary>Bytes are a text to scripts.</summary>
    public static void Bytes(nint state, ReadOnlySpan<byte> bytes) {
        fixed (byte* b = bytes) lua_pushlstring(state, b, (nuint)bytes.Length);
    }

    public static void Vector2(nint state, Vector2 v) => PushLike(state, Slot.AnyVector2, [v.X, v.Y]);

    public static void Vector3(nint state, Vector3 v) => PushLike(state, Slot.AnyVector3, [v.X, v.Y, v.Z]);

    public static void Vector4(nint state, Vector4 v) => PushLike(state, Slot.AnyVector4, [v.X, v.Y, v.Z, v.W]);

    public static void Quaternion(nint state, Quaternion q) => PushLike(state, Slot.AnyQuaternion, [q.X, q.Y, q.Z, q.W]);

    /// <summary>Makes the table on top a struct of that class.</summary>
    public static void Kind(nint state, ScriptType type) {
        // The metatable lies above the table, hence -2 below; lua_setmetatable pops it and leaves
        // the table on top.
        LuaEnv.Of(state).PushMetatable(state, type);
        lua_setmetatable(state, -2);
    }

    /// <summary>An object as a handle; a delegate that a script gave comes back as its function.</summary>
    public static void Object(nint state, object? value) {
        switch (value) {
            case null: lua_pushnil(state); break;
            case EngineObject thing: ObjectTranslator.Push(state, thing); break;
            case LuaReference reference: Reference(state, reference); break;
            // A callback bound to a method of LuaFunction has that function as its Target. Other
            // delegates fall to the default and become handles.
            case Delegate { Target: LuaFunction function }: Reference(state, function); break;
            case Type type: Class(state, type); break;
            default: ObjectTranslator.Push(state, value); break;
        }
    }

    static void Reference(nint state, LuaReference reference) {
        if (reference.Env == LuaEnv.Of(state) && !reference.Env.IsClosed) reference.Push(state);
        else lua_pushnil(state);                        // it belongs to scripts that have ended
    }

    /// <summary>A class as scripts hold it, or its name when they don't know it.</summary>
    static void Class(nint state, Type type) {
        if (ScriptTypes.Exact(type) is { } exported) LuaEnv.PushClass(state, exported);
        else Text(state, type.Name);
    }

    /// <summary>A value whose type is known when this is compiled; allocates nothing but what Lua needs.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static void Value<T>(nint state, T value) {
        // For a value type the JIT compiles this once per T and settles the comparisons, so one
        // branch is left and the casts through object box nothing. Types not listed, such as
        // short, are boxed for Any.
        if (typeof(T) == typeof(float)) lua_pushnumber(state, (float)(object)value!);
        else if (typeof(T) == typeof(double)) lua_pushnumber(state, (double)(object)value!);
        else if (typeof(T) == typeof(int)) lua_pushinteger(state, (int)(object)value!);
        else if (typeof(T) == typeof(long)) lua_pushinteger(state, (long)(object)value!);
        else if (typeof(T) == typeof(bool)) lua_pushboolean(state, (bool)(object)value! ? 1 : 0);
        else if (typeof(T) == typeof(Vector3)) Vector3(state, (Vector3)(object)value!);
        else if (typeof(T) == typeof(Vector2)) Vector2(state, (Vector2)(object)value!);
        else if (typeof(T) == typeof(string)) Text(state, (string?)(object?)value);
        else Any(state, value);
    }

    /// <summary>Any value, by what it is.</summary>
    public static void Any(nint state, object? value) {
        switch (value) {
            case null or DBNull: lua_pushnil(state); break;
            case string text: Text(state, text); break;
            case byte[] bytes: Bytes(state, bytes); break;
            case bool truth: lua_pushboolean(state, truth ? 1 : 0); break;
            case double number: lua_pushnumber(state, number); break;
            case float number: lua_pushnumber(state, number); break;
            case decimal number: lua_pushnumber(state, (double)number); break;
            // Apart from the other integers, because Convert.ToInt64 throws above long.MaxValue.
            // The bits are kept: 2^64-1 arrives as -1.
            case ulong number: lua_pushinteger(state, (long)number); break;
            case nint address: lua_pushlightuserdata(state, address); break;
            case Vector2 v: Vector2(state, v); break;
            case Vector3 v: Vector3(state, v); break;
            case Vector4 v: Vector4(state, v); break;
            case Quaternion q: Quaternion(state, q); break;
            // An enum goes as its number and a char as its code, 'A' as 65.
            case Enum or int or long or uint or short or ushort or byte or sbyte or char: lua_pushinteger(state, Convert.ToInt64(value)); break;
            // A struct without a known script type falls through to Object and is held boxed
            // behind a handle, where Read.Boxed finds it.
            case ValueType when ScriptTypes.Struct(value.GetType()) is { } type: type.Put(state, value); break;
            default: Object(state, value); break;
        }
    }
}

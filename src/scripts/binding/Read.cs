/*
 * Turns values at a stack index into host values, and throws with that index when they don't fit.
 * Value picks a reader by the static type and falls back to As, which picks by a Type at run time
 * and goes to Any where just an object is wanted. Readers of objects ask ObjectTranslator.At first
 * and take the slower way through Other and Converted only when that finds nothing suitable. Field
 * and Gather leave their result on the stack; the other helpers pop what they push before they
 * return. Wrong, Found and Article word the errors.
 */
using System.Collections;
using System.Numerics;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Text;
using Engine;
using static Client.Scripts.Lua;

namespace Client.Scripts;

/// <summary>
/// Values of a script out of the stack. What doesn't fit throws, which the script sees as its own error. So does what 0/0 gives: it would spread
/// to all that is worked out with it. Infinity may be meant.
/// </summary>
static unsafe class Read {
    // ---- simple values

    public static bool Bool(nint state, int index) => lua_toboolean(state, index) != 0;

    /// <summary>
    /// NaN is the one sign of failure tested here. Found then tells a real 0/0 from a value of
    /// another type, so the message stays exact.
    /// </summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static double Number(nint state, int index) {
        double value = NumberAt(state, index);
        return !double.IsNaN(value) ? value : throw Wrong(state, index, "a number");
    }

    /// <summary>Numbers with a fraction lose it. Those from 2^63 up are negative, as all that have no sign.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static long Integer(nint state, int index) {
        // The flag is 0 for 2.5 as well as for what is no number at all; Whole sorts these out. An
        // integer, or a float such as 3.0, is done after this one call.
        int isInteger;
        long value = lua_tointegerx(state, index, &isInteger);
        return isInteger != 0 ? value : Whole(state, index);
    }

    /// <summary>
    /// The slower way for floats that lua_tointegerx refuses: those with a fraction and those
    /// outside the range of long. Number throws first if there is no number.
    /// </summary>
    static long Whole(nint state, int index) {
        double number = Number(state, index);
        // 2^63 is exact as a double while long.MaxValue is not, so the upper bound is compared
        // with "<" and the lower one, -2^63, is included.
        const double end = 1UL << 63;
        // The cast cuts towards zero: 2.9 gives 2 and -2.9 gives -2.
        if (number >= -end && number < end) return (long)number;
        // From 2^63 up to below 2^64 the value goes through ulong and keeps its bits, so 2^63
        // becomes long.MinValue. Larger numbers and both infinities throw.
        return number >= end && number < end * 2 ? (long)(ulong)number : throw new LuaArgumentException(index, $"a whole number is needed, not {number}");
    }

    /// <summary>One for a place with so many bits, with a sign or without.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static long Integer(nint state, int index, int bits) {
        // The signed and the unsigned range are both let in, since callers cast the result to
        // either.
        long value = Integer(state, index);
        // With 8 bits, the shift by 7 gives 0 for 0 to 127 and -1 for -128 to -1; the shift by 8
        // gives 0 up to 255. So -128 to 255 pass, while 256 and -129 throw. An int place therefore
        // takes 4294967295 and holds -1.
        return value >> bits - 1 is 0 or -1 || value >> bits == 0 ? value : throw Outside(index, value);
    }

    /// <summary>
    /// A negative value can only have missed the lower bound and a positive one the upper, so the
    /// sign is enough to choose the word.
    /// </summary>
    static LuaArgumentException Outside(int index, long value) => new(index, $"a {(value < 0 ? "larger" : "smaller")} number is needed, not {value}");

    /// <summary>None for nil; numbers count as texts, as they do in Lua.</summary>
    public static string? Text(nint state, int index) {
        nuint length;
        switch (lua_type(state, index)) {
            // The span points into Lua's own memory and is good only while the state still holds
            // the text.
            case Lua.String: return TextCache.Get(new(TextAt(state, index, &length), (int)length));
            case Nil or None: return null;
            case Lua.Number:
                lua_pushvalue(state, index);            // the value itself must stay a number
                // lua_tolstring changes the stack slot itself into a text. The host's string is
                // made before the Pop, after which nothing need hold Lua's copy.
                var text = Encoding.UTF8.GetString(lua_tolstring(state, -1, &length), (int)length);
                Pop(state);
                return text;
            default: throw Wrong(state, index, "a text");
        }
    }

    /// <summary>
    /// The bytes of a Lua text are copied without decoding, so content that is not valid UTF-8
    /// survives. Nil gives null and a table is read as a list of bytes; a number is refused here,
    /// unlike in Text.
    /// </summary>
    public static byte[]? Bytes(nint state, int index) {
        if (lua_type(state, index) == Lua.String) {
            nuint length;
            byte* bytes = TextAt(state, index, &length);
            return new ReadOnlySpan<byte>(bytes, (int)length).ToArray();
        }
        if (lua_type(state, index) is Nil or None) return null;
        return IsTable(state, index) ? (byte[])Collections.From(state, index, typeof(byte[]))! : throw Wrong(state, index, "a text");
    }

    /// <summary>A number, or the name of the value.</summary>
    public static T Enum<T>(nint state, int index) where T : struct, Enum {
        // A number is taken without a look at whether the enum has a name for it, so combined
        // flags pass.
        if (lua_type(state, index) == Lua.Number) return Convert<T>(Integer(state, index));
        if (lua_type(state, index) != Lua.String) throw Wrong(state, index, Article(typeof(T)));
        string name = Text(state, index)!;
        // TryParse also takes digits in a text, and several names with commas between them.
        if (System.Enum.TryParse(name, ignoreCase: true, out T value)) return value;
        throw new LuaArgumentException(index, $"{typeof(T).Name} has no \"{name}\"{Spelling.Hint(name, System.Enum.GetNames<T>())}");
    }

    /// <summary>
    /// BitCast demands equal sizes, so the number is first cut to the size of the enum. For an enum
    /// of one byte, -1 becomes the byte 255.
    /// </summary>
    static T Convert<T>(long value) where T : struct, Enum => Unsafe.SizeOf<T>() switch {
        1 => Unsafe.BitCast<byte, T>((byte)value),
        2 => Unsafe.BitCast<short, T>((short)value),
        4 => Unsafe.BitCast<int, T>((int)value),
        _ => Unsafe.BitCast<long, T>(value)
    };

    // ---- vectors: tables with x, y, z, w, or lists

    public static Vector2 Vector2(nint state, int index) {
        // PartsAt writes the components straight into v. When it fails, the slower way below reads
        // them one by one and can name the part that is wrong.
        Vector2 v = default;
        // A sum is NaN if any part is, so one test serves for all. Infinity plus minus infinity is
        // NaN too; such a vector just takes the slower way, where each part is tested alone and
        // passes.
        if (PartsAt(state, index, MemoryMarshal.CreateSpan(ref v.X, 2)) && !float.IsNaN(v.X + v.Y)) return v;
        IsTableOr(state, index, "a Vector2");
        return new(Part(state, index, Slot.X, 1), Part(state, index, Slot.Y, 2));
    }

    /// <summary>
    /// Goes the same two ways as Vector2. A list {1, 2} ends in the slower one, which throws that z
    /// must be a number, not nil.
    /// </summary>
    public static Vector3 Vector3(nint state, int index) {
        Vector3 v = default;
        if (PartsAt(state, index, MemoryMarshal.CreateSpan(ref v.X, 3)) && !float.IsNaN(v.X + v.Y + v.Z)) return v;
        IsTableOr(state, index, "a Vector3");
        return new(Part(state, index, Slot.X, 1), Part(state, index, Slot.Y, 2), Part(state, index, Slot.Z, 3));
    }

    /// <summary>
    /// Also serves Quaternion, so an error there speaks of a Vector4.
    /// </summary>
    public static Vector4 Vector4(nint state, int index) {
        Vector4 v = default;
        if (PartsAt(state, index, MemoryMarshal.CreateSpan(ref v.X, 4)) && !float.IsNaN(v.X + v.Y + v.Z + v.W)) return v;
        IsTableOr(state, index, "a Vector4");
        return new(Part(state, index, Slot.X, 1), Part(state, index, Slot.Y, 2), Part(state, index, Slot.Z, 3), Part(state, index, Slot.W, 4));
    }

    /// <summary>
    /// Both types are four floats in the order x, y, z, w, so the bits are taken over as they are.
    /// Nothing is normalised.
    /// </summary>
    public static Quaternion Quaternion(nint state, int index) => Unsafe.BitCast<Vector4, Quaternion>(Vector4(state, index));

    static void IsTableOr(nint state, int index, string wanted) {
        if (!IsTable(state, index)) throw Wrong(state, index, wanted);
    }

    /// <summary>
    /// Reads one component by name, then by its place in a list, counted from 1. The index must not
    /// be relative to the top, because the key is pushed before the table is read.
    /// </summary>
    static float Part(nint state, int index, int name, int place) {
        // The name lies ready in the registry, so no text has to be made for it. lua_rawget then
        // replaces it with the value.
        lua_rawgeti(state, Registry, name);
        // Each part chooses for itself, so a table may mix both forms: {x = 1, [2] = 5} gives x 1
        // and y 5.
        if (lua_rawget(state, index) == Nil) {
            Pop(state);
            lua_rawgeti(state, index, place);
        }
        double value = NumberAt(state, -1);
        // A part missing under both keys is nil here and ends in this error too; there is no
        // default of 0.
        if (double.IsNaN(value)) throw new LuaArgumentException(index, $"its {"xyzw"[place - 1]} must be a number, not {Found(state, -1)}");
        Pop(state);
        return (float)value;
    }

    // ---- fields of structs

    /// <summary>Puts a field on the stack, by its name or its place in a list; false when it is missing.</summary>
    public static bool Field(nint state, int index, string name, int place) {
        // On true the value stays on top and the caller pops it; on false the stack is as before.
        // Since the key is pushed first, the index must be counted from the bottom. Raw reads run
        // no metamethods, and a stored false counts as present.
        Push.Text(state, name);
        if (lua_rawget(state, index) != Nil) return true;
        Pop(state);
        if (lua_rawgeti(state, index, place) != Nil) return true;
        Pop(state);
        return false;
    }

    /// <summary>
    /// What a table lacks of a struct may stand there under a wrong name, which is told. One that has all of it may have more: nothing is looked for then.
    /// </summary>
    public static void OnlyFields(nint state, int index, string type, ReadOnlySpan<string> names) {
        // The Pop removes the value but leaves the key, from which lua_next goes on; "continue"
        // runs it as well. The index must be counted from the bottom, as key and value lie on top
        // meanwhile.
        for (lua_pushnil(state); lua_next(state, index) != 0; Pop(state)) {
            // Places of a list are numbers and are passed over, so only misspelt names are
            // reported.
            if (lua_type(state, -2) != Lua.String) continue;
            string name = Text(state, -2)!;
            if (!names.Contains(name)) throw new LuaArgumentException(index, $"{type} has no \"{name}\", but {string.Join(", ", names!)}");
        }
    }

    // ---- objects

    /// <summary>None for nil.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static T? Object<T>(nint state, int index) where T : class => ObjectTranslator.At(state, index) is T found ? found : Other<T>(state, index);

    /// <summary>
    /// Reached when the handle, if there is one, is not a T. Nil becomes null, a table, function or
    /// text may still be converted, and all else throws.
    /// </summary>
    static T? Other<T>(nint state, int index) where T : class {
        if (ObjectTranslator.At(state, index) == null && lua_type(state, index) is Nil or None) return null;
        return Converted<T>(state, index) ?? throw Wrong(state, index, Article(typeof(T)));
    }

    /// <summary>
    /// Other returns null only for nil, so the last throw is the one that refuses nil.
    /// </summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static T Needed<T>(nint state, int index) where T : class =>
        ObjectTranslator.At(state, index) as T ?? Other<T>(state, index) ?? throw Wrong(state, index, Article(typeof(T)));

    /// <summary>The object of a method or of a property that is set: must be there.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static T Self<T>(nint state) where T : class {
        // The cast comes first, so a wrong object is reported as such before anyone asks whether
        // it still lives. Objects that are no EngineObject skip the second test.
        var self = ObjectTranslator.At(state, 1) as T ?? throw NotSelf(state, typeof(T));
        return self is EngineObject thing && !thing.Alive() ? throw Destroyed(thing) : self;
    }

    /// <summary>For methods that also take none as their object: with "." in place of ":" nothing at all stands there.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static void Called<T>(nint state) { if (lua_gettop(state) == 0) throw NotSelf(state, typeof(T)); }

    /// <summary>
    /// Tells two mistakes apart: another object stands first, or no object at all, as when "." was
    /// written for ":" and the first argument slid into its place.
    /// </summary>
    static LuaArgumentException NotSelf(nint state, Type type) => new(0, ObjectTranslator.At(state, 1) is { } other
        ? $"this is {Article(other.GetType())}, not {Article(type)}"
        : $"{Article(type)} must stand before the \":\", not {Found(state, 1)}");

    static InvalidOperationException Destroyed(EngineObject thing) => new($"the {thing.GetType().Name} \"{thing.Name}\" is destroyed");

    /// <summary>The same for reading, which destroyed objects bear.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static T Owner<T>(nint state) where T : class => ObjectTranslator.At(state, 1) as T ?? throw NotSelf(state, typeof(T));

    /// <summary>An asset that the script changes, or gets a part of: it will be as before when the scripts have ended.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static T Open<T>(T asset) where T : Engine.Assets.Asset {
        // Called before the asset is handed on, so that no change made through the result can come
        // ahead of it.
        asset.LetChange();
        return asset;
    }

    /// <summary>
    /// For structs that Push.Object keeps boxed behind a handle. Unboxing copies, so changing the
    /// result leaves the script's value as it was.
    /// </summary>
    public static T Boxed<T>(nint state, int index) where T : struct =>
        ObjectTranslator.At(state, index) is T value ? value : throw Wrong(state, index, Article(typeof(T)));

    /// <summary>A class, by itself or by its name.</summary>
    public static Type Class(nint state, int index) {
        // A text is looked up by name; anything else must be the table of a class, which ClassAt
        // recognises.
        if (lua_type(state, index) == Lua.String) {
            string name = Text(state, index)!;
            return ScriptTypes.Find(name)
                ?? throw new LuaArgumentException(index, $"there is no class \"{name}\"{Spelling.Hint(name, ScriptTypes.All.Select(static t => t.Name))}");
        }
        return ClassAt(state, index)?.Type ?? throw Wrong(state, index, "a class or its name");
    }

    /// <summary>
    /// Looks the table up as a key in the registry's table of classes, which gives a number. Null
    /// means that it is no known class.
    /// </summary>
    static ScriptType? ClassAt(nint state, int index) {
        if (!IsTable(state, index)) return null;
        // Made absolute before anything is pushed, or -1 would point at the table of classes.
        index = lua_absindex(state, index);
        lua_rawgeti(state, Registry, Slot.Classes);
        lua_pushvalue(state, index);
        lua_rawget(state, -2);
        // A table that isn't listed gives nil, which reads as 0. That is why numbers start at 1:
        // number 1 is All[0].
        long number = lua_tointegerx(state, -1, null);
        Pop(state, 2);
        return number > 0 ? ScriptTypes.All[(int)number - 1] : null;
    }

    // ---- callbacks: to be bound to its Run or Ask

    public static LuaFunction? Function(nint state, int index) => lua_type(state, index) switch {
        Lua.Function => LuaEnv.Of(state).Callback(state, index),
        Nil or None => null,
        _ => throw Wrong(state, index, "a function")
    };

    /// <summary>A function as a callback of that class, or none for nil. What came from the host goes back as it was.</summary>
    public static T? Callback<T>(nint state, int index, Func<LuaFunction, T> bind) where T : Delegate =>
        BasicTypes.DelegateAt(state, index) as T ?? (Function(state, index) is { } function ? bind(function) : null);

    /// <summary>
    /// Callback gives null for nil, which is refused here.
    /// </summary>
    public static T NeededCallback<T>(nint state, int index, Func<LuaFunction, T> bind) where T : Delegate =>
        Callback(state, index, bind) ?? throw Wrong(state, index, "a function");

    // ---- for generated code

    public static bool IsWhole(nint state, int index) => IsWholeAt(state, index);

    /// <summary>A list, or a vector with that metatable.</summary>
    public static bool IsVector(nint state, int index, int slot) => IsTable(state, index) && HasMetatable(state, index, slot);

    /// <summary>A list, or a struct of that class.</summary>
    public static bool IsOf(nint state, int index, ScriptType type) {
        if (!IsTable(state, index)) return false;
        // A table without a metatable counts as a fit; its content is checked only when it is
        // read.
        if (lua_getmetatable(state, index) == 0) return true;
        LuaEnv.Of(state).PushMetatable(state, type);
        bool same = lua_rawequal(state, -1, -2) != 0;
        Pop(state, 2);
        return same;
    }

    /// <summary>
    /// True also when there is no metatable at all, so that plain lists pass as vectors. Only a
    /// different metatable gives false.
    /// </summary>
    static bool HasMetatable(nint state, int index, int slot) {
        if (lua_getmetatable(state, index) == 0) return true;
        lua_rawgeti(state, Registry, slot);
        bool same = lua_rawequal(state, -1, -2) != 0;
        Pop(state, 2);
        return same;
    }

    /// <summary>Puts all values from a place on into a list, which takes that place.</summary>
    public static void Gather(nint state, int index) {
        // With index 2 and top 4 there are three values. With none, the result is an empty list at
        // that place.
        int count = lua_gettop(state) - index + 1;
        lua_createtable(state, count, 0);
        // Moves the new table from the top to the index and each value up by one.
        lua_rotate(state, index, 1);
        // Each lua_rawseti pops the top, which is the last value, so the count runs down. In the
        // end the list itself is on top.
        for (int i = count; i > 0; i--) lua_rawseti(state, index, i);
    }

    /// <summary>All values from a place on.</summary>
    public static T[] Rest<T>(nint state, int index) {
        int count = lua_gettop(state) - index + 1;
        // A single handle to a whole array is passed on without a copy, so the callee works on the
        // same array that the host holds.
        if (count == 1 && ObjectTranslator.At(state, index) is T[] whole) return whole;
        if (count <= 0) return [];
        var values = new T[count];
        for (int i = 0; i < count; i++) values[i] = Value<T>(state, index + i)!;
        return values;
    }

    // ---- by type

    /// <summary>A value for a place whose type is known when this is compiled.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static T? Value<T>(nint state, int index) {
        // As in Push.Value, the JIT settles these tests for value types and no boxing remains.
        // Types not listed here go through As and are boxed.
        if (typeof(T) == typeof(float)) return (T)(object)(float)Number(state, index);
        if (typeof(T) == typeof(double)) return (T)(object)Number(state, index);
        if (typeof(T) == typeof(int)) return (T)(object)(int)Integer(state, index, 32);
        if (typeof(T) == typeof(long)) return (T)(object)Integer(state, index);
        if (typeof(T) == typeof(bool)) return (T)(object)Bool(state, index);
        if (typeof(T) == typeof(Vector3)) return (T)(object)Vector3(state, index);
        if (typeof(T) == typeof(Vector2)) return (T)(object)Vector2(state, index);
        if (typeof(T) == typeof(string)) return (T?)(object?)Text(state, index);
        return (T?)As(state, index, typeof(T));
    }

    /// <summary>Whether a value can stand where this type is wanted.</summary>
    public static bool Fits<T>(nint state, int index) => Fits(state, index, typeof(T));

    /// <summary>
    /// Looks without converting, so a yes can still end in an error when the value is read.
    /// </summary>
    public static bool Fits(nint state, int index, Type type) {
        type = Nullable.GetUnderlyingType(type) ?? type;
        switch (lua_type(state, index)) {
            // Nil fits nothing, not even int? or string; whoever allows nil has to test for it
            // apart.
            case Nil or None: return false;
            case Lua.Boolean: return type == typeof(bool) || type == typeof(object);
            case Lua.Number:
                // The range is not looked at: 300 fits a byte here, though Integer with 8 bits
                // refuses it. NaN fits only object.
                return type == typeof(object) || (type.IsEnum || type.IsPrimitive && type != typeof(bool) && type != typeof(char)) && !IsNone(state, index);
            case Lua.String: return type == typeof(string) || type == typeof(object) || type == typeof(byte[]) || type.IsEnum;
            case Lua.Function: return type == typeof(LuaFunction) || type == typeof(object) || typeof(Delegate).IsAssignableFrom(type);
            case Lua.Table:
                // Any struct will do for a table, and any type that can be enumerated except
                // string. Keys and elements are not looked at.
                return type == typeof(LuaTable) || type == typeof(object)
                    || type.IsValueType && !type.IsPrimitive && !type.IsEnum
                    || typeof(IEnumerable).IsAssignableFrom(type) && type != typeof(string);
            default: return type.IsInstanceOfType(ObjectTranslator.At(state, index));
        }
    }

    /// <summary>A value by what it is: whole numbers come as int where they fit, else as long.</summary>
    public static object? Any(nint state, int index) {
        switch (lua_type(state, index)) {
            case Lua.Boolean: return Bool(state, index);
            case Lua.Number:
                // Lua keeps integers and floats apart: 3 comes as an int, but 3.0 as a double.
                if (lua_isinteger(state, index) == 0) return lua_tonumberx(state, index, null);
                long value = lua_tointegerx(state, index, null);
                // Without the cast to object both arms would become long, and no int would ever be
                // boxed. 2^31 no longer fits an int and stays a long.
                return value == (int)value ? (object)(int)value : value;
            case Lua.String: return Text(state, index);
            // A function that stands for a delegate of the host gives that delegate back instead
            // of being wrapped again.
            case Lua.Function: return (object?)BasicTypes.DelegateAt(state, index) ?? LuaFunction.From(state, index);
            case Lua.Table: return Vector(state, index) ?? LuaTable.From(state, index);
            case Lua.LightUserData: return (nint)lua_touserdata(state, index);
            default: return ObjectTranslator.At(state, index);
        }
    }

    /// <summary>A table of one of the vector classes as that vector.</summary>
    static object? Vector(nint state, int index) {
        if (lua_getmetatable(state, index) == 0) return null;
        int kind = 0;
        // Counts on the slots from Vector2 to Quaternion following one another without a gap, and
        // on none of them being 0, which means "not found" here.
        for (int slot = Slot.Vector2; slot <= Slot.Quaternion && kind == 0; slot++) {
            lua_rawgeti(state, Registry, slot);
            if (lua_rawequal(state, -1, -2) != 0) kind = slot;
            Pop(state);
        }
        Pop(state);
        // The metatable is off the stack again, so a relative index means the table once more.
        // Part needs it absolute.
        index = lua_absindex(state, index);
        return kind switch {
            Slot.Vector2 => Vector2(state, index),
            Slot.Vector3 => Vector3(state, index),
            Slot.Vector4 => Vector4(state, index),
            Slot.Quaternion => Quaternion(state, index),
            _ => null
        };
    }

    /// <summary>A value for a type that is only known while this runs.</summary>
    public static object? As(nint state, int index, Type type) {
        int kind = lua_type(state, index);
        // A nullable type is read as the type inside it, once nil has been dealt with.
        if (Nullable.GetUnderlyingType(type) is { } inner) {
            if (kind is Nil or None) return null;
            type = inner;
        }
        // Nil for a value type goes on to its reader: bool reads it as false, numbers throw.
        if (kind is Nil or None && !type.IsValueType) return null;
        if (type == typeof(object)) return Any(state, index);
        // Enums must be handled before the switch below, because GetTypeCode names their
        // underlying type and a bare number would come back.
        if (type.IsEnum && kind == Lua.String) return System.Enum.Parse(type, Text(state, index)!, ignoreCase: true);
        if (type.IsEnum) return System.Enum.ToObject(type, Integer(state, index));
        if (type == typeof(Vector4)) return Vector4(state, index);
        if (type == typeof(Quaternion)) return Quaternion(state, index);
        if (type == typeof(byte[])) return Bytes(state, index);
        if (type == typeof(Type)) return Class(state, index);
        if (type == typeof(LuaTable)) return IsTable(state, index) ? LuaTable.From(state, index) : throw Wrong(state, index, "a table");
        if (type == typeof(LuaFunction)) return kind == Lua.Function ? LuaFunction.From(state, index) : throw Wrong(state, index, "a function");
        // A delegate of the host goes back as itself if it has the wanted type; any other function
        // is wrapped in a new delegate of that type.
        if (typeof(Delegate).IsAssignableFrom(type) && kind == Lua.Function)
            return BasicTypes.DelegateAt(state, index) is { } own && type.IsInstanceOfType(own) ? own : Function(state, index)!.ToDelegate(type);
        switch (Type.GetTypeCode(type)) {
            case TypeCode.Boolean: return Bool(state, index);
            case TypeCode.String: return Text(state, index);
            case TypeCode.Single: return (float)Number(state, index);
            case TypeCode.Double: return Number(state, index);
            case TypeCode.Int32: return (int)Integer(state, index, 32);
            case TypeCode.Int64: return Integer(state, index);
            // Since Integer lets both ranges in, -1 becomes uint.MaxValue here.
            case TypeCode.UInt32: return (uint)Integer(state, index, 32);
            case TypeCode.UInt64: return (ulong)Integer(state, index);
            case TypeCode.Int16: return (short)Integer(state, index, 16);
            case TypeCode.UInt16: return (ushort)Integer(state, index, 16);
            case TypeCode.Byte: return (byte)Integer(state, index, 8);
            case TypeCode.SByte: return (sbyte)Integer(state, index, 8);
            // A text of exactly one character is that character, so "5" gives '5', whereas the
            // number 5 gives the character with code 5.
            case TypeCode.Char: return kind == Lua.String && Text(state, index) is [var letter] ? letter : (char)Integer(state, index, 16);
        }
        if (type == typeof(Vector2)) return Vector2(state, index);
        if (type == typeof(Vector3)) return Vector3(state, index);
        // Handles come after the simple types; what is left is a table to be read as a known
        // struct or as a collection. If neither works, the error below names the wanted type.
        if (ObjectTranslator.At(state, index) is { } value && type.IsInstanceOfType(value)) return value;
        if (IsTable(state, index)) {
            if (ScriptTypes.Struct(type) is { } known) return known.Take(state, index);
            if (Collections.From(state, index, type) is { } collection) return collection;
        }
        throw Wrong(state, index, Article(type));
    }

    /// <summary>
    /// Only tables, functions and texts have a form as another class. Where object is wanted,
    /// numbers and booleans are let through as well.
    /// </summary>
    static T? Converted<T>(nint state, int index) where T : class =>
        lua_type(state, index) is Lua.Table or Lua.Function or Lua.String || typeof(T) == typeof(object) ? (T?)As(state, index, typeof(T)) : null;

    // ---- errors

    public static Exception Wrong(nint state, int index, string wanted) => new LuaArgumentException(index, $"{wanted} is needed, not {Found(state, index)}");

    /// <summary>
    /// The order matters: a class is a table, so it is asked for before the plain type, and NaN
    /// before "a number", or the message would ask for a number and say it got one.
    /// </summary>
    static string Found(nint state, int index) =>
        ObjectTranslator.At(state, index) is { } value ? Article(value.GetType()) : ClassAt(state, index) is { } type ? "the class " + type.Name
            : lua_type(state, index) is Nil or None ? "nil" : IsNone(state, index) ? "nan (0/0)" : "a " + TypeName(lua_type(state, index));

    /// <summary>
    /// The type is tested first, since NaN from NumberAt alone does not prove that a number stands
    /// there.
    /// </summary>
    static bool IsNone(nint state, int index) => lua_type(state, index) == Lua.Number && double.IsNaN(NumberAt(state, index));

    static string Article(Type type) {
        // The name of a generic type ends in a backtick and a count, which is cut off: List`1
        // becomes List.
        string name = type.IsGenericType ? type.Name[..type.Name.IndexOf('`')] : type.Name;
        // U counts as a vowel only before a small letter: "an Updater", but "a UIPanel".
        return ("AEIO".Contains(name[0]) || name.StartsWith('U') && name.Length > 1 && char.IsLower(name[1]) ? "an " : "a ") + name;
    }
}

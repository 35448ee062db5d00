/*
 * Registers the global table "uint64", whose functions read the 64 bits of a Lua integer as an
 * unsigned number. Each callback takes its arguments from the Lua stack, casts them to ulong,
 * pushes one result and returns 1 as the count of results. The casts keep the bits, so the largest
 * ulong is -1 in Lua. Exceptions must not leave an unmanaged callback, so each one is caught and
 * handed to LuaEnv.Raise.
 */
using System.Globalization;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using static Client.Scripts.Lua;

namespace Client.Scripts;

/// <summary>
/// The global "uint64". Whole numbers of Lua have 64 bits and a sign; these functions take them as numbers without one.
/// </summary>
static unsafe class WholeNumbers {
    public static void Register(nint state) {
        lua_rawgeti(state, Registry, Globals);
        Push.Text(state, "uint64");
        lua_createtable(state, 0, 5);
        CodecModules.Add(state, "tostring", &Text);
        CodecModules.Add(state, "parse", &Parse);
        CodecModules.Add(state, "compare", &Compare);
        CodecModules.Add(state, "divide", &Divide);
        CodecModules.Add(state, "remainder", &Remainder);
        // Takes the name and the new table off the stack and stores them in the globals, which the
        // Pop then removes.
        lua_rawset(state, -3);
        Pop(state);
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Text(nint state) {
        try {
            Push.Text(state, ((ulong)Read.Integer(state, 1)).ToString(CultureInfo.InvariantCulture));
            return 1;
        } catch (Exception e) { return LuaEnv.Raise(state, e); }
    }

    /// <summary>Nil when the text is no such number.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Parse(nint state) {
        try {
            // NumberStyles.None takes digits alone, so "-1", "+1" and " 1" give nil;
            // "18446744073709551615" gives -1.
            if (ulong.TryParse(Read.Text(state, 1), NumberStyles.None, CultureInfo.InvariantCulture, out ulong value)) lua_pushinteger(state, (long)value);
            else lua_pushnil(state);
            return 1;
        } catch (Exception e) { return LuaEnv.Raise(state, e); }
    }

    /// <summary>-1, 0 or 1.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Compare(nint state) {
        try {
            // Here -1 is greater than 1, unlike with the operators of Lua.
            lua_pushinteger(state, ((ulong)Read.Integer(state, 1)).CompareTo((ulong)Read.Integer(state, 2)));
            return 1;
        } catch (Exception e) { return LuaEnv.Raise(state, e); }
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Divide(nint state) {
        try {
            // A divisor of zero throws, and reaches the script through Raise. -1 divided by 2
            // gives 9223372036854775807.
            lua_pushinteger(state, (long)((ulong)Read.Integer(state, 1) / (ulong)Read.Integer(state, 2)));
            return 1;
        } catch (Exception e) { return LuaEnv.Raise(state, e); }
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Remainder(nint state) {
        try {
            lua_pushinteger(state, (long)((ulong)Read.Integer(state, 1) % (ulong)Read.Integer(state, 2)));
            return 1;
        } catch (Exception e) { return LuaEnv.Raise(state, e); }
    }
}

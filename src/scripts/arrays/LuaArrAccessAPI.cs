using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Client.Scripts;
using static Client.Scripts.Lua;

namespace Client.Scripts;

/// <summary>Makes shared arrays, and gives scripts the function that pins a table to one.</summary>
public static unsafe class LuaArrAccessAPI {
    public static LuaArrAccess CreateLuaShareAccess() => new LuaArrAccess64();

    /// <summary>Sets the global "lua_safe_pin_bind". Refuses a Lua library whose tables lie differently in memory.</summary>
    public static void RegisterPinFunc(nint state) {
        CheckLayout(state);
        Globals(state);
        Push.Text(state, "lua_safe_pin_bind");
        lua_pushcclosure(state, &PinFunction, 0);
        lua_rawset(state, -3);
        Pop(state);
    }

    /// <summary>lua_safe_pin_bind(table, access); anything but a table pins nothing.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    public static int PinFunction(nint state) {
        try {
            object? access = ObjectTranslator.At(state, 2);
            var array = access as LuaArrAccess
                ?? throw new InvalidCastException($"lua_safe_pin_bind needs a LuaArrAccess, not {access?.GetType().Name ?? TypeName(lua_type(state, 2))}");
            if (!IsTable(state, 1)) return 0;
            nint address = lua_topointer(state, 1);
            if (array is LuaArrAccess64 pinned) pinned.Pin(address, LuaTable.From(state, 1));
            else array.OnPin(address);
            return 0;
        } catch (Exception e) { return LuaEnv.Raise(state, e); }
    }

    static void Globals(nint state) => lua_rawgeti(state, Registry, Lua.Globals);

    /// <summary>Reads and writes a small table both ways. Looks at no address that the library did not give.</summary>
    static void CheckLayout(nint state) {
        lua_createtable(state, 7, 0);
        var table = (TableParts*)lua_topointer(state, -1);
        bool fits = sizeof(nint) == 8 && BitConverter.IsLittleEndian && lua_version(state) == 504 && table->Kind == Table && table->Length == 7;
        if (fits) {
            var probe = new LuaArrAccess64();
            probe.OnPin((nint)table);
            lua_pushnumber(state, 2.5);
            lua_rawseti(state, -2, 7);
            probe.SetDouble(3, 9.5);
            lua_rawgeti(state, -1, 3);
            fits = probe.GetDouble(7) == 2.5 && lua_tonumberx(state, -1, null) == 9.5;
            Pop(state);
        }
        Pop(state);
        if (!fits) throw new NotSupportedException("Shared arrays need the 64-bit library of Lua 5.4");
    }
}

using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using static Client.Scripts.Lua;

namespace Client.Scripts;

/// <summary>The codecs that scripts find with "require", and what they share.</summary>
static unsafe class CodecModules {
    /// <summary>Tables that lie deeper are refused: they hold themselves, or come from somebody who wants to fill the stack.</summary>
    public const int MostLevels = 100;

    public static delegate* unmanaged[Cdecl]<nint, int> MessagePack => &OpenMessagePack;
    public static delegate* unmanaged[Cdecl]<nint, int> Json => &OpenJson;
    public static delegate* unmanaged[Cdecl]<nint, int> Protobuf => &OpenProtobuf;

    /// <summary>Before a table's content is walked or built.</summary>
    public static void Descend(nint state, int level) {
        if (level > MostLevels || lua_checkstack(state, 10) == 0) throw new InvalidDataException("the tables lie too deep in each other");
    }

    /// <summary>The length of a list: keys from 1 on and nothing else, if wanted with gaps. -1 for any other table.</summary>
    public static int ListLength(nint state, int table, bool mayMiss = false) {
        int length = (int)lua_rawlen(state, table), count = 0;
        lua_pushnil(state);
        while (lua_next(state, table) != 0) {
            Pop(state);
            if (lua_isinteger(state, -1) != 0 && lua_tointegerx(state, -1, null) is var key && key > 0 && key <= length && ++count <= length) continue;
            Pop(state);
            return -1;
        }
        return count == length || mayMiss ? length : -1;
    }

    /// <summary>Sets what lies on top under the key below it.</summary>
    public static void SetEntry(nint state, int table) {
        if (lua_type(state, -2) == Nil || lua_type(state, -2) == Number && double.IsNaN(lua_tonumberx(state, -2, null)))
            throw new InvalidDataException("nothing and \"not a number\" can't be keys");
        lua_rawset(state, table);
    }

    /// <summary>A text on the stack as its bytes; valid while it stays there.</summary>
    public static ReadOnlySpan<byte> Bytes(nint state, int index) {
        if (lua_type(state, index) != Lua.String) throw Read.Wrong(state, index, "a text");
        nuint length;
        byte* bytes = TextAt(state, index, &length);
        return new(bytes, (int)length);
    }

    public static void Add(nint state, string name, delegate* unmanaged[Cdecl]<nint, int> function) {
        Push.Text(state, name);
        lua_pushcclosure(state, function, 0);
        lua_rawset(state, -3);
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int OpenMessagePack(nint state) {
        lua_createtable(state, 0, 4);
        MessagePackCodec.Fill(state);
        return 1;
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int OpenJson(nint state) {
        lua_createtable(state, 0, 5);
        JsonCodec.Fill(state);
        return 1;
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int OpenProtobuf(nint state) {
        lua_createtable(state, 0, 10);
        ProtobufCodec.Fill(state);
        return 1;
    }
}

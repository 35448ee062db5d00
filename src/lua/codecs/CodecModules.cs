/*
 * Gives out native function pointers to three module openers in the form of Lua's C functions:
 * each takes the state, leaves a new empty table on its stack and returns 1, the number of
 * results.
 */
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using static Client.Scripts.Lua;

namespace Client.Scripts;

/// <summary>The codecs that scripts find with "require".</summary>
static unsafe class CodecModules {
    public static delegate* unmanaged[Cdecl]<nint, int> MessagePack => &OpenMessagePack;
    public static delegate* unmanaged[Cdecl]<nint, int> Json => &OpenJson;
    public static delegate* unmanaged[Cdecl]<nint, int> Protobuf => &OpenProtobuf;

    /// <summary>
    /// Only native code can call a method marked so, and no exception may leave it.
    /// </summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int OpenMessagePack(nint state) { lua_createtable(state, 0, 0); return 1; }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int OpenJson(nint state) { lua_createtable(state, 0, 0); return 1; }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int OpenProtobuf(nint state) { lua_createtable(state, 0, 0); return 1; }
}

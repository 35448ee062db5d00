using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Text;
using Client.Content;
using static Client.Scripts.Lua;

namespace Client.Scripts;

/// <summary>Compiles scripts the way the game takes them.</summary>
public static unsafe class ScriptPayloads {
    /// <summary>By the name that others require it by, with "/" between its parts. Throws with file and line when it has an error.</summary>
    public static byte[] Compile(string module, byte[] source) {
        nint state = luaL_newstate();                   // errors name the script like "require" does
        try {
            if (source.AsSpan().StartsWith(Encoding.UTF8.Preamble)) source = source[Encoding.UTF8.Preamble.Length..];
            byte[] name = Encoding.UTF8.GetBytes($"@{module.Replace('/', '.')}\0");
            fixed (byte* code = source, chunk = name, mode = "t\0"u8)
                if (luaL_loadbufferx(state, code, (nuint)source.Length, chunk, mode) != 0) {
                    nuint length;
                    byte* text = lua_tolstring(state, -1, &length);
                    throw new LuaException(Encoding.UTF8.GetString(text, (int)length));
                }
            var compiled = new List<byte>();
            var handle = GCHandle.Alloc(compiled);
            try { lua_dump(state, &Take, GCHandle.ToIntPtr(handle), 0); } finally { handle.Free(); }
            compiled[0] = RecoveryLuaSourceResolver.CustomHeader[0];
            return [.. compiled];
        } finally { lua_close(state); }
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Take(nint state, byte* bytes, nuint length, nint list) {
        ((List<byte>)GCHandle.FromIntPtr(list).Target!).AddRange(new ReadOnlySpan<byte>(bytes, (int)length));
        return 0;
    }

    /// <summary>Compiles scripts into the folder "Recovery" of a content. They go by their paths below "scripts", with ".lua".</summary>
    public static void Write(string recovery, string application, IEnumerable<(string Path, byte[] Source)> scripts) =>
        RecoveryContentWriter.Write(recovery, application, scripts.Select(static script =>
            (script.Path, script.Source, Compile(script.Path[..^".lua".Length], script.Source))));
}

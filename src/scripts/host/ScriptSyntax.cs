using System.Globalization;
using System.Runtime.InteropServices;
using static Client.Scripts.Lua;

namespace Client.Scripts;

/// <summary>Reads scripts without running them. Any thread.</summary>
public static unsafe class ScriptSyntax {
    /// <summary>The first line that Lua can't read, and why; none when all is well.</summary>
    public static (int Line, string Text)? Check(ReadOnlySpan<byte> script) {
        nint state = luaL_newstate();
        if (state == 0) throw new OutOfMemoryException("No memory for a script state");
        try {
            fixed (byte* code = script) if (LuaEnv.Load(state, code, script.Length, "s") == 0) return null;
            string text = Marshal.PtrToStringUTF8((nint)TextAt(state, -1, null)) ?? "";        // "s:12: what is wrong"
            int end = text.IndexOf(':', 2);
            return end > 0 && int.TryParse(text.AsSpan(2, end - 2), CultureInfo.InvariantCulture, out int line) ? (line, text[(end + 2)..]) : (1, text);
        } finally { lua_close(state); }
    }
}

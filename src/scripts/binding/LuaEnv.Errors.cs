using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Text;
using Engine;
using static Client.Scripts.Lua;

namespace Client.Scripts;

// Errors on their way between scripts and the host.
public sealed unsafe partial class LuaEnv {
    /// <summary>Throws what a protected call left on the stack.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    internal void Check(int status) {
        if (status != 0) throw TakeError(ending != 0 ? ending : State, status);
    }

    /// <summary>The last exception that went into a script, to find it again when it comes out.</summary>
    Exception? raised;
    string raisedText = "";

    const int MostHints = 1000;
    readonly Dictionary<string, string> hints = [];

    /// <summary>The stack was so full that its own report didn't fit.</summary>
    internal const int WhileExplaining = 5;

    internal LuaException TakeError(nint state, int status = 0) {
        string message, stack = "";
        if (IsTable(state, -1)) {
            lua_rawgeti(state, -1, 1);
            message = Read.Text(state, -1) ?? "";
            lua_rawgeti(state, -2, 2);
            stack = Read.Text(state, -1)?.Trim() ?? "";
            Pop(state, 2);
        } else message = lua_type(state, -1) == Lua.String ? Read.Text(state, -1)! : $"error of type {TypeName(lua_type(state, -1))}";
        if (status == WhileExplaining) message = "stack overflow" + CallsItself;
        if (message.EndsWith(RaisedAtStep)) message = TellStop(state);
        Pop(state);
        // An error may come in each frame.
        if (!hints.TryGetValue(message, out string? hint) && hints.Count < MostHints) hints.Add(message, hint = MissingObject.Hint(message));
        var inner = raised != null && message.EndsWith(raisedText, StringComparison.Ordinal) ? raised : null;
        raised = null;
        return new LuaException(message + hint, stack, inner);
    }

    /// <summary>
    /// Ends a function of the host with an error. Nothing jumps from here: the value left to be closed raises it once
    /// the managed frame is gone. To be returned at once. Hidden arguments stand before those that the script wrote.
    /// A wrong argument is told together with what the function takes.
    /// </summary>
    public static int Raise(nint state, Exception e, int hidden = 0, string? takes = null) {
        var env = Of(state);
        if (env.stops > SingleStops) lua_sethook(state, RaiseAtStep, ByCount, 1);
        (env.raised, env.raisedText) = (e, Text(e));
        lua_checkstack(state, 4);
        lua_createtable(state, 4, 0);
        Scripts.Push.Text(state, env.raisedText);
        lua_rawseti(state, -2, 1);
        if (e is LuaArgumentException { Index: var index } && index > hidden) {
            lua_pushinteger(state, index - hidden);
            lua_rawseti(state, -2, 2);
            Scripts.Push.Text(state, takes);
            lua_rawseti(state, -2, 4);
        } else if (e is LuaException) {
            lua_pushboolean(state, 1);
            lua_rawseti(state, -2, 3);
        }
        return CloseLater(state);
    }

    /// <summary>The same with what a protected call left on top. It names its place already.</summary>
    internal static int RaiseOn(nint state) {
        lua_createtable(state, 3, 0);
        lua_rotate(state, -2, 1);
        lua_rawseti(state, -2, 1);
        lua_pushboolean(state, 1);
        lua_rawseti(state, -2, 3);
        return CloseLater(state);
    }

    // Raises what is on top once the function of the host is over.
    static int CloseLater(nint state) {
        lua_rawgeti(state, Registry, Slot.Raise);
        lua_setmetatable(state, -2);
        lua_toclose(state, -1);
        return 0;
    }

    const int SyntaxError = 3;

    /// <summary>What those write who come from other languages, as Lua tells of it, and what they mean.</summary>
    static readonly (string Told, string Meant)[] foreign = [
        ("near '!'", "~= is for what differs, \"not\" for the opposite"),
        ("'then' expected near '='", "== compares"),
        ("'do' expected near '='", "== compares"),
        ("'then' expected near '{'", "what follows stands between \"then\" and \"end\""),
        ("'do' expected near '{'", "what follows stands between \"do\" and \"end\""),
        ("syntax error near '+'", "write x = x + 1"),
        ("syntax error near '-'", "write x = x - 1"),
        ("near '&'", "write \"and\""),
        ("near '|'", "write \"or\""),
        ("unexpected symbol near '//'", "remarks begin with --"),
        ("unexpected symbol near '/'", "remarks begin with --")
    ];

    /// <summary>Lua can't read a script, and its report is on top.</summary>
    static void AddHint(nint state) {
        string text = Read.Text(state, -1) ?? "";
        if (Array.Find(foreign, one => text.EndsWith(one.Told, StringComparison.Ordinal)).Meant is not { } meant) return;
        Pop(state);
        Scripts.Push.Text(state, $"{text}; {meant}");
    }

    /// <summary>Without the names that parameters have in the program.</summary>
    static string Text(Exception e) {
        if (e is not ArgumentException { ParamName: { } name }) return e.Message;
        int at = e.Message.IndexOf($" (Parameter '{name}')", StringComparison.Ordinal);
        if (at < 0) return e.Message;
        return e.Message[..at] + (e is ArgumentOutOfRangeException { ActualValue: { } value } ? $", not {value}" : "");
    }

    // ---- warnings: of scripts, and of the library when the end of a value fails

    static readonly StringBuilder warning = new();

    /// <summary>A text may come in pieces. One with "@" switches the library's own output, which nobody would see.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static void Warn(nint data, byte* text, int goesOn) {
        warning.Append(Marshal.PtrToStringUTF8((nint)text));
        if (goesOn != 0) return;
        string whole = warning.ToString();
        warning.Clear();
        if (whole.StartsWith('@')) return;
        try { Log.Warning(whole); }
        catch (Exception e) { Log.Exception(e); }       // from a listener; nothing may be thrown into the library
    }
}

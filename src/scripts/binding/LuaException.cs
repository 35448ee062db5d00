using System.Text.RegularExpressions;

namespace Client.Scripts;

/// <summary>
/// An error that left a script. The message begins with file and line; the stack is that of the script, and with it that of the
/// program where a fault lies there.
/// </summary>
public sealed partial class LuaException(string message, string luaStack = "", Exception? inner = null) : Exception(message, inner) {
    /// <summary>The stack trace of the script.</summary>
    public string LuaStack => luaStack;

    /// <summary>The script ran on and on, or called itself without end. Who called it from another script only hears of it.</summary>
    internal bool IsEndless => InnerException == null
        && (Message.EndsWith(LuaEnv.RunsOn, StringComparison.Ordinal) || Message.EndsWith(LuaEnv.CallsItself, StringComparison.Ordinal));

    /// <summary>The places in a text that tells the calls of scripts, the innermost first, as "bay/things.lua:12".</summary>
    internal static IEnumerable<string> Places(string calls) =>
        Call().Matches(calls).Where(static c => !IsOwn(c.Groups[1].Value)).Select(static c => $"{FileOf(c.Groups[1].Value)}:{c.Groups[2].Value}");

    /// <summary>A script of the binding itself, which tells a maker nothing.</summary>
    internal static bool IsOwn(string file) => file is "prelude.lua" or "values.lua";

    /// <summary>Modules go by the names that "require" takes.</summary>
    internal static string FileOf(string chunk) => chunk.EndsWith(".lua", StringComparison.Ordinal) ? chunk : chunk.Replace('.', '/') + ".lua";

    /// <summary>A text about scripts with their files in place of their modules' names: "bay/things.lua:12".</summary>
    internal static string WithFiles(string text) => Module().Replace(text, static m => $"{m.Groups[1].Value}{FileOf(m.Groups[2].Value)}:");

    [GeneratedRegex(@"^(\s*)(\w+(?:\.\w+)*):(?=\d+: )", RegexOptions.Multiline)]
    private static partial Regex Module();

    [GeneratedRegex(@"^\s+([^\s:\[\]]+):(\d+): in ", RegexOptions.Multiline)]
    private static partial Regex Call();

    public override string StackTrace => luaStack.Length == 0 ? base.StackTrace ?? "" : IsOwnFault ? $"{luaStack}\n{InnerException}" : luaStack;

    /// <summary>The program failed, not what the script asked of it.</summary>
    bool IsOwnFault =>
        InnerException is NullReferenceException or IndexOutOfRangeException or KeyNotFoundException or InvalidCastException or NotImplementedException;

    /// <summary>Without the frames of the program, which tell a maker nothing.</summary>
    public override string ToString() => $"{GetType()}: {Message}\n{StackTrace}";
}

/// <summary>A value of a script that doesn't fit; the error names the function and counts its arguments.</summary>
sealed class LuaArgumentException(int index, string message) : Exception(message) {
    public int Index => index;

    /// <summary>The same fault as part of the value that the script gave.</summary>
    public LuaArgumentException Inside(int whole, string what) => new(whole, $"in {what}: {Message}");
}

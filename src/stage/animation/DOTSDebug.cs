using System.Runtime.CompilerServices;
using Engine;

namespace Vexmoor.DOTSAnimation;

/// <summary>Kinds of lines in its log.</summary>
[Flags]
public enum LogCategory { None = 0, Error = 1, Verify = 2, Lifecycle = 4, Resource = 8, Resize = 16, JobTrace = 32 }

/// <summary>The log of the animation by jobs. Errors are always written, everything else only while its category is on.</summary>
public static class DOTSDebug {
    internal static LogCategory _enabledCategories = LogCategory.Error;

    public static bool IsCategoryEnabled(LogCategory category) => (category & _enabledCategories) != 0;

    public static void LogError(string message, string? prev = null) => Engine.Log.Error(FormatMessage(prev, message, "#FF6B6B"));
    public static void LogWarning(string message, string? prev = null) => Engine.Log.Warning(FormatMessage(prev, message, "#FFCC00"));

    /// <summary>The text isn't even put together while its category is off.</summary>
    public static void Log(LogCategory category, [InterpolatedStringHandlerArgument(nameof(category))] ref Note message, string? prev = null) {
        if (IsCategoryEnabled(category)) Engine.Log.Info(FormatMessage(prev, message.ToString(), "#4FC3F7"));
    }

    public static string FormatMessage(string? prev, string message, string color) =>
        $"<color={color}>[{(string.IsNullOrEmpty(prev) ? "DotsAnimation" : prev)}]</color> {message}";

    [InterpolatedStringHandler]
    public ref struct Note {
        DefaultInterpolatedStringHandler text;

        public Note(int literalLength, int formattedCount, LogCategory category, out bool isWanted) {
            isWanted = IsCategoryEnabled(category);
            text = isWanted ? new(literalLength, formattedCount) : default;
        }

        public void AppendLiteral(string value) => text.AppendLiteral(value);
        public void AppendFormatted<T>(T value) => text.AppendFormatted(value);
        public override string ToString() => text.ToStringAndClear();
    }
}

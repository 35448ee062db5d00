/*
 * Builds log lines for the HUD and hands them to the engine's Log. The helpers named after a
 * colour or level differ only in the MDebugColor they pass on through Add, which puts them on the
 * default channel; a line on another channel has to come in through AddLog0. There the channel is
 * checked, the text is joined in one shared buffer, and the colour decides both markup and log
 * level.
 */
using System.Globalization;
using System.Text;
using Engine;

namespace Client.Hud;

/// <summary>The log of the HUD and the maps: lines with a colour, of the channels that are switched on.</summary>
public sealed class MDebug : MSingleton<MDebug> {
    /// <summary>
    /// A bit mask, here 1 | 4 = 5: a Move line (2 &amp; 5 = 0) is dropped, a Skill line (4 &amp; 5
    /// = 4) is written.
    /// </summary>
    readonly int _outputChannels = (int)(MDebugChannel.MDebug_Default | MDebugChannel.MDebug_Skill);
    /// <summary>
    /// Shared by all calls on this instance and not synchronised, so two threads must not log at
    /// once.
    /// </summary>
    readonly StringBuilder _buffer = new();

    /// <summary>Writes one line, when its channel is on.</summary>
    public void AddLog0(MDebugChannel channel, MDebugColor color, string? log, string[]? appends = null) {
        // One common bit is enough for a combined channel; MDebug_Invalid is 0 and never passes.
        if (((int)channel & _outputChannels) == 0) return;
        // Warning and error get no tag, since they are told apart by log level further down.
        string? tag = color switch { MDebugColor.MDebug_Red => "red", MDebugColor.MDebug_Yellow => "yellow", MDebugColor.MDebug_Green => "green", _ => null };
        _buffer.Clear();
        if (tag != null) _buffer.Append("<color=").Append(tag).Append('>');
        _buffer.Append(log);
        // Null pieces add nothing, and neither does a null log.
        foreach (string more in appends ?? []) _buffer.Append(more);
        if (tag != null) _buffer.Append("</color>");
        string line = _buffer.ToString();
        if (color == MDebugColor.MDebug_Error) Log.Error(line);
        else if (color == MDebugColor.MDebug_Warning) Log.Warning(line);
        else Log.Info(line);
    }

    public void AddLog(string log) => Add(MDebugColor.MDebug_None, log);
    public void AddLog(string log, params string[] appends) => Add(MDebugColor.MDebug_None, log, appends);
    /// <summary>
    /// Without arguments the text skips string.Format, so braces in it are printed as they stand.
    /// </summary>
    public void AddLogF(string format) => Add(MDebugColor.MDebug_None, format);
    public void AddLogF(string format, params object?[] args) => Add(MDebugColor.MDebug_None, Filled(format, args));

    public void AddGreenLog(string log) => Add(MDebugColor.MDebug_Green, log);
    public void AddGreenLog(string log, params string[] appends) => Add(MDebugColor.MDebug_Green, log, appends);
    public void AddGreenLogF(string format) => Add(MDebugColor.MDebug_Green, format);
    public void AddGreenLogF(string format, params object?[] args) => Add(MDebugColor.MDebug_Green, Filled(format, args));

    public void AddYellowLog(string log, params string[] appends) => Add(MDebugColor.MDebug_Yellow, log, appends);
    public void AddYellowLogF(string format) => Add(MDebugColor.MDebug_Yellow, format);
    public void AddYellowLogF(string format, params object?[] args) => Add(MDebugColor.MDebug_Yellow, Filled(format, args));

    public void AddRedLog(string log, params string[] appends) => Add(MDebugColor.MDebug_Red, log, appends);
    public void AddRedLogF(string format) => Add(MDebugColor.MDebug_Red, format);
    public void AddRedLogF(string format, params object?[] args) => Add(MDebugColor.MDebug_Red, Filled(format, args));

    public void AddWarningLog(string log) => Add(MDebugColor.MDebug_Warning, log);
    public void AddWarningLog(string log, params string[] appends) => Add(MDebugColor.MDebug_Warning, log, appends);
    public void AddWarningLogF(string format) => Add(MDebugColor.MDebug_Warning, format);
    public void AddWarningLogF(string format, params object?[] args) => Add(MDebugColor.MDebug_Warning, Filled(format, args));

    public void AddErrorLog(string log) => Add(MDebugColor.MDebug_Error, log);
    public void AddErrorLog(string log, params string[] appends) => Add(MDebugColor.MDebug_Error, log, appends);
    public void AddErrorLogF(string format) => Add(MDebugColor.MDebug_Error, format);
    public void AddErrorLogF(string format, params object?[] args) => Add(MDebugColor.MDebug_Error, Filled(format, args));

    void Add(MDebugColor color, string log, string[]? appends = null) => AddLog0(MDebugChannel.MDebug_Default, color, log, appends);

    /// <summary>
    /// The invariant culture keeps 1.5 as "1.5" on every machine. A placeholder without a matching
    /// argument throws a FormatException, before any channel is checked.
    /// </summary>
    static string Filled(string format, object?[] args) => string.Format(CultureInfo.InvariantCulture, format, args);
}

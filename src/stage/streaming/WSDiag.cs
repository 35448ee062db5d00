using Vexmoor;

namespace Client.Stage;

/// <summary>Tells what comes and goes in a scene that streams: its first 200 lines, then only how many there were.</summary>
public static class WSDiag {
    const int MostLines = 200, MostLetters = 120;

    public static bool Enabled = true;
    static string _scene = "?";
    static int _count, _suppressed;

    /// <summary>A new scene with lines of its own.</summary>
    public static void BeginScene(string? scene) {
        FlushSummary();
        (_scene, _count, _suppressed) = (scene ?? "?", 0, 0);
    }

    /// <summary>The line is only made when it is wanted.</summary>
    public static void Log(Func<string?> build) {
        if (!Enabled) return;
        string? line;
        try { line = build(); } catch (Exception e) { line = "diag-format-failed " + e.GetType().Name; }
        Log(line);
    }

    public static void Log(string? line) {
        if (!Enabled) return;
        if (_count < MostLines) {
            _count++;
            StreamingLog.Log("[WSDiag] " + (line ?? "null"), LogLevel.Debug, true);
        } else _suppressed++;
    }

    /// <summary>Says how many lines were too many.</summary>
    public static void FlushSummary() {
        if (_suppressed == 0) return;
        StreamingLog.Log($"[WSDiag] scene={_scene} suppressed {_suppressed}", LogLevel.Debug, true);
        _suppressed = 0;
    }

    /// <summary>A template of a sector came, or failed to.</summary>
    public static void Create(string? label, IVexaResHandle? handle, bool go, bool sector, string slot, string? reason = null) {
        if (!Enabled) return;
        string why = reason == null ? "" : " reason=" + Trunc(reason);
        Log($"Create {label ?? "?"} handle={HandleState(handle)} go={YN(go)} sector={YN(sector)} -> slot={slot}{why}");
    }

    /// <summary>A template of a sector went.</summary>
    public static void Dispose(string? label, string? createdAs, string slot, bool sectorNull, bool handleHeld) {
        if (Enabled) Log($"Dispose {label ?? "?"} created=[{Trunc(createdAs)}] slot={slot} sectorNull={YN(sectorNull)} handleHeld={YN(handleHeld)}");
    }

    public static string YN(bool b) => b ? "y" : "n";

    public static string HandleState(IVexaResHandle? handle) {
        if (handle == null) return "null";
        try {
            return $"{(handle.IsFailed ? "failed" : "ok")} complete={YN(handle.IsComplete)}";
        } catch (Exception e) {
            return $"unreadable({e.GetType().Name})";
        }
    }

    /// <summary>The first line, and not too much of it.</summary>
    public static string Trunc(string? s) {
        if (s == null) return "null";
        int end = s.AsSpan().IndexOfAny('\r', '\n');
        return s[..Math.Min(end < 0 ? s.Length : end, MostLetters)];
    }
}

using Engine;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.Scripts;

/// <summary>
/// For developers: shows the latest errors of the scripts, with their places, at the lower edge of the picture, for a while. Players have them in the log.
/// </summary>
public sealed class LuaErrorPanel : Component {
    const int most = 5;
    const double seconds = 20;

    readonly List<(string Text, int Times)> errors = [];
    bool isNew;
    double until;
    Label? label;
    SceneObject? panel;
    Image? ground;

    protected override void OnEnabled() { if (ToolAccess.IsOn) Log.Written += Hear; }

    protected override void OnDisabled() {
        Log.Written -= Hear;
        Clear();
    }

    /// <summary>What was wrong before doesn't matter any more.</summary>
    internal void Clear() {
        panel.Destroy();
        label = null;
        errors.Clear();
        isNew = false;
    }

    protected override void OnUpdate() {
        if (!isNew) {
            if (errors.Count > 0 && Time.Real > until) Clear();
            return;
        }
        (isNew, until) = (false, Time.Real + seconds);
        if (!label.Alive()) Build();
        label!.Text = string.Join('\n', errors.Select(static e => e.Times == 1 ? e.Text : $"{e.Text}  ({e.Times} times)"));
        ground!.Rect.SizeDelta = new(0, errors.Count * 28 + 32);
    }

    void Hear(string text, string stack, LogKind kind) {
        if (kind is LogKind.Info or LogKind.Warning || !text.Contains("stack traceback:") && !stack.Contains("stack traceback:")) return;
        Add(LineOf(text, stack));
    }

    void Add(string line) {
        int known = errors.FindIndex(e => e.Text == line);
        if (known >= 0) errors[known] = (line, errors[known].Times + 1);
        else errors.Add((line, 1));
        if (errors.Count > most) errors.RemoveAt(0);
        isNew = true;
    }

    /// <summary>What is wrong, and where the maker can mend it.</summary>
    internal static string LineOf(string text, string stack) {
        string line = text.Split('\n', 2)[0];
        foreach (string before in (ReadOnlySpan<string>)["!!! ", "LuaException: "])           // only the place and what is wrong
            if (line.IndexOf(before, StringComparison.Ordinal) is >= 0 and var at) line = line[(at + before.Length)..];
        string[] parts = line.Split(':', 3);
        string file = LuaException.FileOf(parts[0]);
        if (parts.Length == 3 && int.TryParse(parts[1], out _)) line = $"{file}:{parts[1]}:{parts[2]}";
        var calls = LuaException.Places(text + stack).ToList();
        // Who uses a helper of another folder has made the mistake in the own one: there, where the calls began.
        string own = calls.Count == 0 ? "" : calls[^1][..(calls[^1].LastIndexOf('/') + 1)];
        if (parts.Length == 3 && !file.StartsWith(own, StringComparison.Ordinal)) {
            string? place = calls.Find(p => p.StartsWith(own, StringComparison.Ordinal));
            return $"{place}:{parts[2]}  (in {file}:{parts[1]})";
        }
        // Among neighbours it often shows only in what one does with it, so the lines that led there are named too.
        var callers = calls.Where(p => !p.StartsWith(file, StringComparison.Ordinal)).DistinctBy(static p => p.Split(':')[0]).Take(2).ToList();
        return callers.Count == 0 ? line : $"{line}  (called at {string.Join(", ", callers)})";
    }

    void Build() {
        panel = new SceneObject("Script errors");
        var canvas = panel.Add<Canvas>();
        canvas.ReferenceSize = new(1296, 1080);
        canvas.SortingOrder = 1000;
        ground = new SceneObject("Script errors ground", canvas.Transform).Add<Image>();
        ground.Colour = Colour.Parse("#1C2333F0");
        ground.PointerTarget = false;
        ground.Rect.SetAnchors(new(0, 0), new(1, 0));
        ground.Rect.Pivot = new(0.5f, 0);
        label = new SceneObject("Script errors text", ground.Transform).Add<Label>();
        label.Rect.Fill(16);
        (label.RichText, label.PointerTarget) = (false, false);
        label.FontSize = 20;
        label.Colour = Colour.Parse("#FF9A7A");
    }
}

using System.Text.Json;
using Engine.Assets;

namespace Engine.Inputs;

/// <summary>Actions that belong together.</summary>
[Stored]
public sealed partial class ActionMap {
    /// <summary>What the game calls it.</summary>
    public string Name = "";
    /// <summary>In their order.</summary>
    public List<InputAction> Actions = [];

    /// <summary>Of all its actions at once; true while one of them is.</summary>
    public bool Enabled {
        get => Actions.Exists(static a => a.Enabled);
        set { for (int i = 0; i < Actions.Count; i++) Actions[i].Enabled = value; }
    }

    /// <summary>The first with this name.</summary>
    public InputAction? Find(string name) {
        for (int i = 0; i < Actions.Count; i++) if (Actions[i].Name == name) return Actions[i];
        return null;
    }
}

/// <summary>All that players can do, with the keys for it.</summary>
public sealed partial class InputActions : Asset {
    /// <summary>In their order.</summary>
    [Stored] public List<ActionMap> Maps { get; set; } = [];

    /// <summary>Of all actions at once; true while one of them is.</summary>
    public bool Enabled {
        get => Maps.Exists(static m => m.Enabled);
        set { if (!value || this.Alive()) for (int i = 0; i < Maps.Count; i++) Maps[i].Enabled = value; }
    }

    /// <summary>The first with this name.</summary>
    public ActionMap? Find(string name) => Maps.Find(m => m.Name == name);

    /// <summary>The keys that differ from those of the content file, as JSON. Of an earlier text it keeps what isn't about its own actions.</summary>
    public string WriteOverrides(string? earlier = null) {
        var changed = new Overrides();
        if (!string.IsNullOrEmpty(earlier))
            try {
                var own = All().Select(static a => a.Name).ToHashSet();
                changed.bindings.AddRange((Json.Read<Overrides>(earlier).bindings ?? []).Where(one => one?.action != null && !own.Contains(one.action)));
            } catch (JsonException) { }                 // ReadOverrides has told it
        foreach (var (name, action) in All()) {
            if (action.Bindings.AsSpan().SequenceEqual(action.ContentBindings)) continue;
            if (action.Bindings.Length == 0) changed.bindings.Add(new() { action = name, id = "0" });
            for (int i = 0; i < action.Bindings.Length; i++) changed.bindings.Add(new() { action = name, id = i.ToString(), path = action.Bindings[i] });
        }
        return Json.Write(changed);
    }

    /// <summary>Takes over such a text. The other actions get the keys of the content file, unless they are to keep theirs.</summary>
    public void ReadOverrides(string json, bool dropOthers = true) {
        MainThread.Check();
        Overrides read;
        try { read = Json.Read<Overrides>(json); }
        catch (JsonException e) { Log.Warning($"The player's keys can't be read and stay as they are: {e.Message}", this); return; }

        var paths = new Dictionary<string, List<(int Id, string Path)>>();
        foreach (var one in read.bindings ?? []) {
            if (one?.action == null) continue;
            if (!paths.TryGetValue(one.action, out var list)) paths[one.action] = list = [];
            list.Add((int.TryParse(one.id, out int id) ? id : int.MaxValue, one.path ?? ""));
        }
        foreach (var (name, action) in All()) {
            if (!paths.Remove(name, out var list) && !dropOthers) continue;
            string[] now = list == null ? action.ContentBindings
                : [.. list.OrderBy(static p => p.Id).Select(static p => p.Path).Where(static p => p.Length > 0)];
            if (!action.Bindings.AsSpan().SequenceEqual(now)) action.Bindings = now;
        }
        if (paths.Count > 0) Log.Warning($"The player has keys for actions that no longer exist: {string.Join(", ", paths.Keys)}", this);
    }

    /// <inheritdoc/>
    protected override void OnLoaded() {
        foreach (var (_, action) in All()) action.ContentBindings = action.Bindings;
    }

    /// <summary>The player's keys stay as they are, and whoever listens to an action keeps it.</summary>
    public override void LetChange() { }

    // Nobody could reach them any more to switch them off.
    internal override void End() {
        if (!IsGone) Enabled = false;
        base.End();
    }

    IEnumerable<(string Name, InputAction Action)> All() => Maps.SelectMany(static m => m.Actions.Select(a => ($"{m.Name}/{a.Name}", a)));

    // Members are named as in the text.
    sealed class Overrides { public List<Override> bindings = []; }
    sealed class Override { public string action = "", id = "", path = "", interactions = "", processors = ""; }
}

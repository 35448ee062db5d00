namespace Engine.Graphics;

/// <summary>
/// Values for every shader that belong to somebody and end with him. Of several who set the same one, the last counts;
/// when he goes, that of another comes back.
/// </summary>
public sealed class OwnValues : ShaderValues {
    static readonly List<OwnValues> all = [];
    readonly List<string> switched = [];                // the keywords that all shaders have from here

    /// <summary>Takes all of them back. Whatever is set later counts again.</summary>
    public void Withdraw() {
        all.Remove(this);
        foreach (var e in Entries) Global.Take(e.Id, Last(e.Id));
        Clear();
    }

    internal static void Forget() => all.Clear();

    private protected override void Changed(int id) {
        base.Changed(id);
        if (IsEmpty) { SendKeywords(); return; }
        if (all.Count == 0 || all[^1] != this) { all.Remove(this); all.Add(this); }
        if (id != 0) Global.Take(id, this); else SendKeywords();
    }

    void SendKeywords() {
        for (int i = switched.Count - 1; i >= 0; i--) {
            string keyword = switched[i];
            if (HasKeyword(keyword)) continue;
            switched.RemoveAt(i);
            if (!all.Exists(other => other.HasKeyword(keyword))) Global.SetKeyword(keyword, false);
        }
        foreach (string keyword in KeywordList) {
            if (switched.Contains(keyword)) continue;
            switched.Add(keyword);
            Global.SetKeyword(keyword, true);
        }
    }

    /// <summary>Whose value of it counts; none: it is nobody's.</summary>
    internal static OwnValues? Last(int id) => all.FindLast(other => other.TryGet(id, out _));
}

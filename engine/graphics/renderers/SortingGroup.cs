using Engine.Scenes;

namespace Engine.Graphics;

/// <summary>Keeps the transparent things of its object and below together: against anything outside only the group counts.</summary>
public sealed partial class SortingGroup : Component {
    static readonly Dictionary<Transform, SortingGroup> all = [];

    /// <summary>Higher ones are in front.</summary>
    [Stored] public int SortingLayer { get; set; }
    /// <summary>Within a sorting layer, higher ones are in front.</summary>
    [Stored] public int SortingOrder { get; set; }

    /// <inheritdoc/>
    protected override void OnEnabled() => all[Transform] = this;
    /// <inheritdoc/>
    protected override void OnDisabled() => all.Remove(Transform);

    /// <summary>The outermost group that something belongs to.</summary>
    internal static SortingGroup? Of(Transform? of) {
        if (all.Count == 0) return null;
        SortingGroup? found = null;
        for (; of != null; of = of.Parent) if (all.TryGetValue(of, out var group)) found = group;
        return found;
    }

    internal static void Forget() => all.Clear();
}

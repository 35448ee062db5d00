namespace Engine.Graphics;

/// <summary>What is sorted between its two places shows only inside its sprite. Up to 64 work at a time.</summary>
public sealed partial class SpriteMask : Renderer {
    const int Most = 64;

    static readonly List<SpriteMask> all = [];          // only the first ones work

    readonly SpriteShape shape = new();

    /// <summary>Where others show: wherever it is more than half solid.</summary>
    [Stored] public Sprite? Sprite { get; set; }
    /// <summary>False: it counts for all of its sorting group.</summary>
    [Stored] public bool HasRange { get; set; }
    /// <summary>The front end of its range, which still belongs to it.</summary>
    [Stored] public int FrontLayer { get; set; }
    /// <summary>The front end of its range, which still belongs to it.</summary>
    [Stored] public int FrontOrder { get; set; }
    /// <summary>The back end of its range: what lies in front of it is masked.</summary>
    [Stored] public int BackLayer { get; set; }
    /// <summary>The back end of its range: what lies in front of it is masked.</summary>
    [Stored] public int BackOrder { get; set; }

    /// <summary>It shows nothing itself.</summary>
    protected internal override void Collect(DrawQueue queue) { }

    private protected override Bounds OwnBounds => shape.Follow(Sprite, Colour.White, null) == null ? default : shape.Bounds;

    /// <inheritdoc/>
    protected override void OnEnabled() {
        base.OnEnabled();
        all.Add(this);
        if (all.Count > Most) Log.Warning($"More than {Most} sprite masks: this one does nothing until others are gone", this);
    }
    /// <inheritdoc/>
    protected override void OnDisabled() { base.OnDisabled(); all.Remove(this); }
    /// <inheritdoc/>
    protected override void OnDestroyed() { base.OnDestroyed(); shape.Drop(); }

    internal static bool AreThere => all.Count > 0;
    internal static void Forget() => all.Clear();

    /// <summary>The masks that count for something, as bits.</summary>
    internal static ulong For(Drawable thing) {
        ulong bits = 0;
        var group = SortingGroup.Of(thing.Owner.Transform);
        for (int i = 0; i < Math.Min(all.Count, Most); i++) if (all[i].CountsFor(thing, group)) bits |= 1ul << i;
        return bits;
    }

    /// <summary>Raises the mask of the picture from 0 to 1 wherever one of these sprites is, or lowers it again.</summary>
    internal static void Draw(CommandList commands, ulong masks, MaskStep step) {
        for (int i = 0; i < Math.Min(all.Count, Most); i++) {
            if ((masks >> i & 1) == 0 || all[i].shape.Follow(all[i].Sprite, Colour.White, all[i].Values) is not { } mesh) continue;
            var mask = new DrawMask { Step = step, Level = step == MaskStep.Raise ? 0 : 1, Hidden = true };
            commands.Draw(mesh, all[i].Transform.LocalToWorld, BuiltInGraphics.SpriteMaterial, 0, 1, all[i].Values, mask);
        }
    }

    bool CountsFor(Drawable thing, SortingGroup? group) {
        var own = SortingGroup.Of(Transform);
        if (!HasRange) return own == group;
        var (layer, order) = group == null || group == own ? (thing.SortingLayer, thing.SortingOrder) : (group.SortingLayer, group.SortingOrder);
        return (layer, order).CompareTo((BackLayer, BackOrder)) > 0 && (layer, order).CompareTo((FrontLayer, FrontOrder)) <= 0;
    }
}

using Engine.Graphics;

namespace Engine.UI;

/// <summary>How an image fills its rectangle.</summary>
public enum ImageKind {
    /// <summary>Stretched.</summary>
    Simple,
    /// <summary>A 9-slice: only what lies inside the border is stretched.</summary>
    Sliced,
    /// <summary>What lies inside the border is repeated.</summary>
    Tiled,
    /// <summary>A part of it shows.</summary>
    Filled
}

/// <summary>Which part of a filled image shows.</summary>
public enum FillKind {
    /// <summary>From the left.</summary>
    Horizontal,
    /// <summary>From below.</summary>
    Vertical,
    /// <summary>Clockwise from the top.</summary>
    Radial
}

/// <summary>Shows a sprite. Without one it is a plain rectangle.</summary>
public partial class Image : Graphic, ILayoutInput, IRenewed {
    Sprite? sprite, overrideSprite;
    ImageKind kind;
    FillKind fill;
    float fillAmount = 1;

    /// <summary>What it shows.</summary>
    [Stored] public Sprite? Sprite { get => sprite; set { if (sprite != value) { sprite = value; Change(); } } }

    /// <summary>Shown instead; none: <see cref="Sprite"/> again.</summary>
    public Sprite? OverrideSprite { get => overrideSprite; set { if (overrideSprite != value) { overrideSprite = value; Change(); } } }

    /// <summary>How it fills its rectangle.</summary>
    [Stored] public ImageKind Kind { get => kind; set { if (kind != value) { kind = value; Change(); } } }

    /// <summary>Which part of a filled one shows.</summary>
    [Stored] public FillKind Fill { get => fill; set { if (fill != value) { fill = value; MarkGeometry(); } } }

    /// <summary>How much of a filled one shows, 0 to 1.</summary>
    [Stored] public float FillAmount {
        get => fillAmount;
        set {
            value = Calc.Clamp(value, 0, 1);
            if (fillAmount != value) { fillAmount = value; MarkGeometry(); }
        }
    }

    /// <summary>Takes the size of its sprite: at 100 pixels per unit a pixel is one unit.</summary>
    public void UseSpriteSize() { if (ShownSprite is { } s) Rect.Size = s.UnitSize; }

    /// <summary>The atlas of an image has come late.</summary>
    public static Action<SpriteAtlas, Image>? AtlasBound { get; set; }

    /// <inheritdoc/>
    public override Texture? MainTexture => ShownSprite?.Texture;

    internal Sprite? ShownSprite => overrideSprite.Alive() ? overrideSprite : sprite.Alive() ? sprite : null;

    void IRenewed.Renew() => OverrideSprite = null;

    /// <inheritdoc/>
    protected override void FillMesh(UIMesh mesh) {
        if (ShownSprite is not { } s) { base.FillMesh(mesh); return; }
        if (s.Texture == null) return;                  // its atlas is on the way
        ImageShapes.Fill(mesh, Rect.Area, Colour, s, kind, fill, fillAmount);
    }

    /// <inheritdoc/>
    protected override void OnEnabled() {
        base.OnEnabled();
        FollowAtlas();
    }

    /// <inheritdoc/>
    protected override void OnDisabled() {
        base.OnDisabled();
        LateAtlases.Remove(this);
    }

    void Change() {
        MarkAll();
        if (Stamp != 0) FollowAtlas();
    }

    void FollowAtlas() {
        if (ShownSprite is { IsLate: true } late) LateAtlases.Add(this, late); else LateAtlases.Remove(this);
    }

    // ---- layout ----

    void ILayoutInput.Measure(int axis) { }
    float ILayoutInput.MinSize(int axis) => 0;
    float ILayoutInput.FlexibleSize(int axis) => 0;
    float ILayoutInput.PreferredSize(int axis) {
        if (ShownSprite is not { } s) return 0;
        if (kind is ImageKind.Sliced or ImageKind.Tiled) return (axis == 0 ? s.Border.X + s.Border.Z : s.Border.Y + s.Border.W) * s.Unit;
        return axis == 0 ? s.UnitSize.X : s.UnitSize.Y;
    }
}

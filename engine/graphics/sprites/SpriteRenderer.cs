namespace Engine.Graphics;

/// <summary>Shows a sprite in the world, facing along -Z.</summary>
public sealed partial class SpriteRenderer : Renderer {
    readonly SpriteShape shape = new();

    /// <summary>What it shows.</summary>
    [Stored] public Sprite? Sprite { get; set; }
    /// <summary>Multiplied with the picture.</summary>
    [Stored] public Colour Colour { get; set; } = Colour.White;

    /// <summary>Without a material it has the built-in one for sprites.</summary>
    protected internal override void Collect(DrawQueue queue) {
        if (shape.Follow(Sprite, Colour, Values) is { } mesh)
            queue.Add(mesh, Transform.LocalToWorld, Materials.Count == 0 ? BuiltInGraphics.SpriteMaterial : Material, 0, Values);
    }

    private protected override Bounds OwnBounds => shape.Follow(Sprite, Colour, null) == null ? default : shape.Bounds;
    internal override int BoundsVersion { get { shape.Follow(Sprite, Colour, null); return base.BoundsVersion + shape.Version; } }

    /// <inheritdoc/>
    protected override void OnDestroyed() { base.OnDestroyed(); shape.Drop(); }
}

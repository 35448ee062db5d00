using Engine.Scenes;

namespace Engine.Graphics;

/// <summary>Something that cameras cull and sort: every renderer has one, and every canvas but overlays.</summary>
internal abstract class Drawable(Component owner) {
    public readonly Component Owner = owner;

    /// <summary>The slots that it has while it is enabled: one, or one for each part of a plain mesh.</summary>
    public int[] Slots = [];
    /// <summary>Room for its slot when it is shown again.</summary>
    public int[]? LastSlots;

    /// <summary>The box around it in the space of its object.</summary>
    public abstract Bounds LocalBounds { get; }
    /// <summary>Rises when that box may have changed.</summary>
    public abstract int BoundsVersion { get; }
    public virtual int SortingLayer => 0;
    public virtual int SortingOrder => 0;
    public virtual uint RenderLayers => 1;
    public virtual ShadowMode Shadows => ShadowMode.Off;
    /// <summary>Values for all that it shows.</summary>
    public virtual ShaderValues? OwnValues => null;

    /// <summary>A mesh that looks the same in each view: it is drawn without <see cref="Collect"/>, together with its equals.</summary>
    public virtual Mesh? PlainMesh => null;

    /// <summary>Adds what it shows, for each view that sees it.</summary>
    public abstract void Collect(DrawQueue queue);
}

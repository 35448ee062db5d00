using Engine.Assets;
using Engine.Scenes;

namespace Engine.Graphics;

/// <summary>Whether a renderer casts shadows.</summary>
public enum ShadowMode {
    /// <summary>It casts none.</summary>
    Off,
    /// <summary>It casts them.</summary>
    On,
    /// <summary>Its back sides cast them too.</summary>
    TwoSided,
    /// <summary>Only its shadow is seen.</summary>
    Only,
}

/// <summary>A component that shows something with materials.</summary>
public abstract partial class Renderer : Component, IAfterLoad, IGetsReady, IRenewed {
    readonly RendererDrawable drawable;
    readonly List<Material?> own = [];                  // copies that end with the renderer
    ShaderValues? values;
    Bounds? localBounds;

    /// <summary>Made by its object.</summary>
    protected Renderer() => drawable = new(this);

    /// <summary>
    /// One for each part of the mesh, in a list that belongs to this renderer; changes count from the next picture on. An empty slot draws nothing.
    /// </summary>
    [Stored] public List<Material?> Materials { get; set { if (value != field) field = [.. value ?? []]; LookAgain(); } } = [];

    /// <summary>The first material.</summary>
    [Stored] public Material? Material {
        get => Materials.Count > 0 ? Materials[0] : null;
        set { if (Materials.Count > 0) Materials[0] = value; else Materials.Add(value); }
    }

    /// <summary>Puts a copy of the material there for this renderer alone, once. It ends with the renderer.</summary>
    public Material? OwnMaterial(int slot = 0) {
        if ((uint)slot >= (uint)Materials.Count || !Materials[slot].Alive()) return null;
        if (own.Contains(Materials[slot])) return Materials[slot];
        return TakeOwn(slot);
    }

    Material TakeOwn(int slot) {
        var copy = Materials[slot]!.Copy();
        copy.IsOwned = true;
        own.Add(copy);
        return Materials[slot] = copy;
    }

    /// <summary>Forgets what it was told for itself alone; the rest is stored.</summary>
    public virtual void Renew() {
        values?.Clear();
        if (localBounds == null) return;
        localBounds = null;
        BoundsVersion++;
    }

    // A copy of a renderer gets copies of what the other one has for itself. Those that a former user has left behind go.
    void IAfterLoad.AfterLoad() {
        for (int i = own.Count - 1; i >= 0; i--) {
            if (Materials.Contains(own[i])) continue;
            own[i].DestroyNow();
            own.RemoveAt(i);
        }
        for (int i = 0; i < Materials.Count; i++) if (Materials[i] is { IsOwned: true } material && material.Alive() && !own.Contains(material)) TakeOwn(i);
    }

    /// <summary>For this renderer alone.</summary>
    public ShaderValues Values => values ??= new RendererValues(drawable);
    internal ShaderValues? GivenValues => values;

    static readonly ValueName surroundings = "engine_StandsIn", takesShadows = "engine_TakesShadows";
    static readonly ValueName lightmapScale = "engine_LightmapST", lightmapIndex = "engine_LightmapIndex";

    /// <summary>What the renderer itself tells the shaders stands among its values, also after somebody has cleared them.</summary>
    internal virtual void GiveOwnValues() {
        if (!TakesShadows || values != null && values.Has(takesShadows)) Values.SetFloat(takesShadows, TakesShadows ? 1 : 0);
        if (Surroundings >= 0 || values != null && values.Has(surroundings)) Values.SetFloat(surroundings, Surroundings);
        if (LightmapIndex < 0 && LightmapScaleOffset == new Vector4(1, 1, 0, 0) && (values == null || !values.Has(lightmapScale))) return;
        Values.SetVector(lightmapScale, LightmapScaleOffset);
        Values.SetFloat(lightmapIndex, LightmapIndex);
    }

    /// <summary>Whether it casts shadows.</summary>
    [Stored] public ShadowMode Shadows { get; set { field = value; LookAgain(); } } = ShadowMode.On;
    /// <summary>Shadows of others fall on it.</summary>
    [Stored] public bool TakesShadows { get; set { field = value; OwnVersion++; } } = true;
    /// <summary>A second mask beside the layer of its object.</summary>
    [Stored] public uint RenderLayers { get; set { field = value; LookAgain(); } } = 1;
    /// <summary>Among transparent things, higher ones are in front.</summary>
    [Stored] public int SortingLayer { get; set; }
    /// <summary>Within a sorting layer, higher ones are in front.</summary>
    [Stored] public int SortingOrder { get; set; }
    /// <summary>Its place among the lightmaps of the scene, or -1. Reaches every shader.</summary>
    [Stored] public int LightmapIndex { get; set { field = value; OwnVersion++; } } = -1;
    /// <summary>Scale and offset of its place in the lightmap. Reaches every shader.</summary>
    [Stored] public Vector4 LightmapScaleOffset { get; set { field = value; OwnVersion++; } } = new(1, 1, 0, 0);
    /// <summary>
    /// Where the number of each frame is noted in which a view sees it, for jobs that leave out what nobody sees. Set back to none before the memory goes.
    /// </summary>
    public unsafe int* SeenAt { get; set { field = value; LookAgain(); Drawables.Unwatch(drawable); } }
    /// <summary>Rises with what the renderer itself tells the shaders.</summary>
    internal int OwnVersion { get; private protected set { field = value; LookAgain(); } }

    /// <summary>Its place among the <see cref="Graphics.Surroundings"/>, or -1; for which version of them, and where, it was looked up.</summary>
    internal int Surroundings { get; set { field = value; OwnVersion++; } } = -1;
    internal int LitVersion = -1;
    internal Vector3 LitAt;

    /// <summary>The box around it in the world.</summary>
    public Bounds Bounds => LocalBounds.Transformed(Transform.LocalToWorld);
    /// <summary>The box around it in its own space; that of the mesh until set.</summary>
    public Bounds LocalBounds { get => localBounds ?? OwnBounds; set { localBounds = value; BoundsVersion++; } }

    /// <summary>Adds what it shows, for each view that sees it.</summary>
    protected internal abstract void Collect(DrawQueue queue);

    /// <summary>The bounds that nobody has set.</summary>
    private protected virtual Bounds OwnBounds => default;
    /// <summary>A mesh that is drawn as it is, so nobody needs to ask again for each view.</summary>
    internal virtual Mesh? PlainMesh => null;
    /// <summary>Values that it shares with others like it, so that they are still drawn together.</summary>
    internal virtual ShaderValues? SharedValues => null;
    /// <summary>The same before it is enabled.</summary>
    internal virtual ShaderValues? FutureValues => SharedValues;
    /// <summary>Any of its materials has a pass for shadows: without one it isn't asked what it would show to the sun.</summary>
    internal bool CastsShadows {
        get {
            foreach (var material in Materials) if (material.Alive() && material.Shader.File.CastsShadows) return true;
            return false;
        }
    }
    /// <summary>A view sees it. Only asked of those with shared values.</summary>
    internal virtual void BeforeDraw() { }
    /// <summary>Rises when the box in its own space may have changed.</summary>
    internal virtual int BoundsVersion { get; private protected set { field = value; Wake(); } }
    /// <summary>
    /// It calls <see cref="Wake"/> when its box changes otherwise than with its pose or its mesh, and <see cref="LookAgain"/> with the rest,
    /// so nobody needs to look each frame.
    /// </summary>
    internal virtual bool TellsChanges => false;
    private protected void Wake() {
        Drawables.Wake(drawable);
        LookAgain();
    }
    void LookAgain() => Drawables.LookAgain(drawable);
    internal override void OnLayerChanged() => LookAgain();

    // Its mesh and the programs of its materials.
    bool IGetsReady.GetReady(LoadTime time) {
        if (GlContext.Current is not { } context) return true;
        if (PlainMesh is IGetsReady mesh && !mesh.GetReady(time)) return false;
        bool isReady = true;
        foreach (var material in Materials) {
            if (!material.Alive()) continue;
            var programs = material.Shader.Programs;
            ulong ofSlots = PlainMesh != null ? ShaderFile.HasValues : 0;
            ulong keywords = new ValueSource(FutureValues, values, material).Keywords(programs.File) | ofSlots;
            if (LightmapIndex >= 0) keywords |= ShaderFile.Lightmapped;
            var caster = material.Caster;
            for (int pass = 0; pass < programs.File.Passes.Count; pass++)
                if (caster == material || programs.File.Passes[pass].Tag != "Shadow")
                    isReady &= programs.Expect(context, pass, programs.File.KeywordsOf(pass, keywords), time, isAwaited: true);
            if (caster != material) {
                ulong ofCaster = new ValueSource(FutureValues, null, caster).Keywords(caster.Shader.File) | ofSlots;
                isReady &= caster.Shader.Programs.Expect(context, 0, ofCaster, time, isAwaited: true);
            }
        }
        return isReady || time.IsEndless;
    }

    /// <inheritdoc/>
    protected override void OnEnabled() => Drawables.Add(drawable);
    /// <inheritdoc/>
    protected override void OnDisabled() {
        Drawables.Remove(drawable);
        Graphics.Surroundings.Give(this);
    }
    /// <inheritdoc/>
    protected override void OnDestroyed() { foreach (var material in own) material.DestroyNow(); }
}

/// <summary>Values of one renderer, which tell of each change.</summary>
internal sealed class RendererValues(Drawable drawable) : ShaderValues {
    private protected override void Changed(int id) {
        base.Changed(id);
        Drawables.LookAgain(drawable);
    }
}

/// <summary>A renderer among the things that cameras see.</summary>
internal sealed class RendererDrawable(Renderer renderer) : Drawable(renderer) {
    public readonly Renderer Renderer = renderer;
    public override Bounds LocalBounds => Renderer.LocalBounds;
    public override int BoundsVersion => Renderer.BoundsVersion;
    public override int SortingLayer => Renderer.SortingLayer;
    public override int SortingOrder => Renderer.SortingOrder;
    public override uint RenderLayers => Renderer.RenderLayers;
    public override ShadowMode Shadows => Renderer.Shadows;
    public override ShaderValues? OwnValues => Renderer.GivenValues;
    public override Mesh? PlainMesh => Renderer.PlainMesh;
    public override void Collect(DrawQueue queue) => Renderer.Collect(queue);
}

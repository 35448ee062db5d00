using Engine.Graphics;

namespace Engine.UI;

/// <summary>Shows a texture, which it can load by its name through hooks of the game.</summary>
public partial class RawImage : Graphic {
    Texture? texture;
    Rect uv = new(0, 0, 1, 1);
    string textureName = "";
    Request? request;
    object? watch;

    /// <summary>One call of the load hook. It may answer, and the image want another texture, before it has given its number.</summary>
    sealed class Request { public long? Number; public bool IsDropped; }

    /// <summary>What it shows.</summary>
    [Stored] public Texture? Texture { get => texture; set { if (texture != value) { texture = value; MarkMaterial(); } } }

    /// <summary>The part of the texture, 0 to 1. A negative height shows it upside down.</summary>
    [Stored] public Rect UV { get => uv; set { if (uv != value) { uv = value; MarkGeometry(); } } }

    /// <summary>Loaded while the image is enabled.</summary>
    [Stored] public string TextureName {
        get => textureName;
        set {
            value ??= "";
            if (textureName == value) return;
            if (Stamp != 0) Unload();
            textureName = value;
            if (Stamp != 0) Load();
        }
    }

    /// <summary>As <see cref="Graphic.SetIsUseExposure"/>.</summary>
    public void SetIsExposure(bool on) => m_IsUseExposure = on;

    /// <summary>Loads a texture by name and calls back with it; gives a number for <see cref="UnloadHook"/>.</summary>
    public static Func<string, Action<Texture?>, long>? LoadHook { get; set; }
    /// <summary>Takes back what a load gave, or is about to give.</summary>
    public static Action<long>? UnloadHook { get; set; }
    /// <summary>Called with a loaded texture in place of setting <see cref="Texture"/>.</summary>
    public static Action<RawImage, Texture?>? SetHook { get; set; }
    /// <summary>The quality of textures may change: the given action loads this one again.</summary>
    public static Func<Action, object?>? WatchQualityHook { get; set; }
    /// <summary>Ends what <see cref="WatchQualityHook"/> began.</summary>
    public static Action<object?>? UnwatchQualityHook { get; set; }

    /// <inheritdoc/>
    public override Texture? MainTexture => texture.Alive() ? texture : null;

    internal static void ForgetHooks() => (LoadHook, UnloadHook, SetHook, WatchQualityHook, UnwatchQualityHook) = (null, null, null, null, null);

    /// <inheritdoc/>
    protected override void FillMesh(UIMesh mesh) => mesh.AddQuad(Rect.Area, Colour, uv);

    /// <inheritdoc/>
    protected override void OnEnabled() {
        base.OnEnabled();
        Load();
    }

    /// <inheritdoc/>
    protected override void OnDisabled() {
        base.OnDisabled();
        Unload();
    }

    void Load() {
        DropLoad();                                     // a hook may have set a name while the image was letting go of the last one
        if (textureName.Length == 0 || LoadHook == null) return;
        var mine = request = new();
        mine.Number = LoadHook(textureName, loaded => {
            if (request != mine || !this.Alive()) return;               // it wants another one by now
            if (SetHook != null) SetHook.Tell(this, loaded); else Texture = loaded;
        });
        if (mine.IsDropped) UnloadHook.Tell(mine.Number.Value);
        if (request != null) watch ??= WatchQualityHook.Ask(Load, null);
    }

    void Unload() {
        if (request == null) return;
        DropLoad();
        UnwatchQualityHook.Tell(watch);
        watch = null;
        if (SetHook != null) SetHook.Tell(this, null); else Texture = null;
    }

    void DropLoad() {
        if (request is not { } old) return;
        request = null;
        old.IsDropped = true;
        if (old.Number is { } number) UnloadHook.Tell(number);
    }
}

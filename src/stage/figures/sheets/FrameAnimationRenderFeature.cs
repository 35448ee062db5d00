using Engine;
using Engine.Graphics;
using Engine.Maths;

namespace Client.Stage;

/// <summary>
/// Draws people out of picture sheets, all heads at once and all bodies at once.
/// Whoever hands them over says where each stands and what it does.
/// </summary>
[Stored]
public sealed partial class FrameAnimationRenderFeature : RenderFeature {
    const int Slots = 6, Head = 0, Body = 1;

    /// <summary>The one that was made last, and has what it needs.</summary>
    public static FrameAnimationRenderFeature? Instance { get; private set; }

    public Mesh? mesh;
    public Material? material;
    /// <summary>Where heads sit on bodies.</summary>
    public Texture2D? bodyAnchorDataTex;
    public List<Texture2D> headAtlasTexs = [], headDataTexs = [], bodyAtlasTexs = [], bodyDataTexs = [];

    readonly FrameAnimationRenderPass?[] frameAnimationRenders = new FrameAnimationRenderPass?[Slots];

    protected override void OnCreated() {
        if (!mesh.Alive() || !material.Alive()) return;
        if (bodyAtlasTexs.Count == 0 || bodyAtlasTexs.Count != bodyDataTexs.Count || !bodyAtlasTexs[0].Alive() || !bodyDataTexs[0].Alive()) return;
        Instance = this;
        if (headAtlasTexs.Count > 0 && headDataTexs.Count > 0)
            frameAnimationRenders[Head] = new(mesh, material, headAtlasTexs, headDataTexs, bodyAnchorDataTex);
        frameAnimationRenders[Body] = new(mesh, material, bodyAtlasTexs, bodyDataTexs, bodyAnchorDataTex);
    }

    protected override void OnDestroyed() {
        if (Instance == this) Instance = null;
        for (int i = 0; i < Slots; i++) {
            frameAnimationRenders[i]?.Release();
            frameAnimationRenders[i] = null;
        }
    }

    /// <summary>Who is drawn from now on, in every frame, until others take their place.</summary>
    public void SetCharactersPartProperty(int passIndex, int partType, Matrix4[] trans, ShaderValues block) {
        if ((uint)passIndex >= Slots || partType is < 0 or > 5 || frameAnimationRenders[passIndex] is not { } pass) return;
        (pass.trans, pass.propertyBlock) = (trans, block);
    }

    protected override void AddPasses(RenderView view) {
        if (view.SeesWorld()) foreach (var pass in frameAnimationRenders) if (pass != null) view.Add(pass);
    }
}

/// <summary>One part of all of them.</summary>
sealed class FrameAnimationRenderPass : RenderPass {
    static readonly ValueName atlasArray = "_AtlasArray", dataArray = "_DataArray", parentAnchor = "_DataParentAnchor";

    readonly Mesh mesh;
    readonly Material material;
    readonly TextureArray atlases, data;
    public Matrix4[] trans = [];
    public ShaderValues? propertyBlock;

    public FrameAnimationRenderPass(Mesh mesh, Material look, List<Texture2D> atlasTexs, List<Texture2D> dataTexs, Texture2D? anchors) {
        (this.mesh, atlases, data) = (mesh, Together(atlasTexs), Together(dataTexs));
        material = new(look.Shader) { Name = "Frame animation" };
        material.SetTexture(atlasArray, atlases);
        material.SetTexture(dataArray, data);
        material.SetTexture(parentAnchor, anchors);
    }

    public void Release() {
        material.DestroyNow();
        atlases.DestroyNow();
        data.DestroyNow();
    }

    protected override void Draw(RenderView view, CommandList commands) {
        if (trans.Length > 0) commands.DrawMany(mesh, trans, trans.Length, material, values: propertyBlock);
    }

    // All have the first one's shape; in place of others it stands itself.
    static TextureArray Together(List<Texture2D> pictures) {
        var first = pictures[0];
        var shape = ShapeOf(first);
        var all = TextureArray.Of(pictures.ConvertAll(picture => {
            if (picture.Alive() && ShapeOf(picture) == shape) return picture;
            Log.Error($"Frame animation: a picture beside \"{first.Name}\" has another size or format");
            return first;
        }));
        all.Name = first.Name;
        return all;

        static (int, int, int, TextureFormat) ShapeOf(Texture2D picture) => (picture.Width, picture.Height, picture.MipCount, picture.Format);
    }
}

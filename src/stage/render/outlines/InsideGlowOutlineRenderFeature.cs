/*
 * Makes one target figure glow by laying a mask of its shape and blurred edges of the picture over
 * that picture. AddPasses decides whether there is anything to do, and Draw gathers the figure's
 * renderers anew, since the shared list was emptied after that check. Draw then fills rented
 * textures, hands two of them to the shaders as global values, and lets the combining material
 * redraw the picture. The textures go back and the globals are reset only once the commands have
 * run.
 */
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Motion;
using Engine.Scenes;
using EngineRenderer = Engine.Graphics.Renderer;

namespace Client.Stage;

/// <summary>
/// Lets one figure glow along its inner edges: its shape is drawn apart, the edges of the picture are found and blurred, and both laid
/// over the picture.
/// </summary>
[Stored]
public sealed partial class InsideGlowOutlineRenderFeature : RenderFeature {
    /// <summary>Who glows, and how.</summary>
    [Stored]
    public sealed partial class Settings {
        public int renderPassEvent = PassPosition.AfterTransparent;
        /// <summary>How often the sides of the blurred edges are halved, 0 to 2.</summary>
        public int downSample = 1;
        public float scale = 1;
        /// <summary>Pass 0 draws the shape, pass 1 blurs.</summary>
        public Material? outlineMaterial;
        public Material? outlineSobelMaterial, outlineCombineMaterial;
        public Transform? target;
        public Colour edgeColor = Colour.White;
        /// <summary>
        /// Goes to the edge-finding material as _Radius, not to the one whose pass 1 blurs.
        /// </summary>
        public float blurRadius = 2;
        public float alpha = 1;
        public float edgeWidth = 1;
    }

    /// <summary>
    /// _Width carries downSample; edgeWidth travels as _Edge instead.
    /// </summary>
    static readonly ValueName width = "_Width", scale = "_Scale", edgeColour = "_EdgeColor", radius = "_Radius", alpha = "_Alpha";
    static readonly ValueName edge = "_Edge", mask = "_OmiOutlineMask", blurredEdges = "_BoxBlurEdgeTex";
    /// <summary>
    /// Shared by all instances, so it holds one figure's renderers at a time.
    /// </summary>
    static readonly List<EngineRenderer> bodies = [];

    public Settings settings = new();

    /// <summary>
    /// Read here once; a later change of renderPassEvent doesn't move the pass by itself.
    /// </summary>
    protected override void OnCreated() => Position = settings.renderPassEvent;

    protected override void AddPasses(RenderView view) {
        if (Gpu.SaveWork || !settings.target.Alive()) return;
        bool isSeen = Bodies(view);
        bodies.Clear();                                 // they may be gone before somebody glows again
        if (!isSeen) return;
        view.NeedsDepth = true;
        view.Add(this);
    }

    // What bends, by its own bones or by jobs. False while nothing of it is in the picture.
    bool Bodies(RenderView view) {
        settings.target!.SceneObject.GetAllBelow(false, bodies);
        // Skinned renderers stay whatever their offset; others stay only if both Y and W of it are
        // 0.
        bodies.RemoveAll(static body => body is not SkinnedRenderer && body.LightmapScaleOffset is not { Y: 0, W: 0 });
        // One visible body is enough, and the list keeps those out of view too, so Draw draws them
        // all.
        foreach (var body in bodies) if (view.Sees(body.Bounds)) return true;
        return false;
    }

    static Mesh? MeshOf(EngineRenderer body) => body is SkinnedRenderer skinned ? skinned.Mesh : (body as MeshRenderer)?.Mesh;

    protected override void Draw(RenderView view, CommandList commands) {
        if (!settings.target.Alive() || !Bodies(view)) return;
        var (picture, drawn, sobel, combine) = (view.Picture, settings.outlineMaterial, settings.outlineSobelMaterial, settings.outlineCombineMaterial);
        // A 1920x1080 picture with downSample 1 gives edges of 960x540 and softer of 480x270. The
        // lower bound of 1 keeps a tiny picture from shifting down to a side of 0.
        RenderTexture Small(int shift) => RenderTexture.Rent(Math.Max(1, picture.Width >> shift), Math.Max(1, picture.Height >> shift));

        var shape = RenderTexture.Rent(picture.Width, picture.Height, depth: true);
        commands.SetTarget(shape);
        commands.ClearTarget(Colour.Black);
        // A body without a mesh counts as zero parts and is passed over.
        if (drawn.Alive()) foreach (var body in bodies) for (int part = 0; part < (MeshOf(body)?.PartCount ?? 0); part++) commands.Draw(body, drawn, part);
        bodies.Clear();
        ShaderValues.Global.SetTexture(mask, shape);

        var whole = RenderTexture.Rent(picture.Width, picture.Height, picture.Format);
        var edges = Small(settings.downSample);
        var softer = Small(settings.downSample + 1);
        if (sobel.Alive() && drawn.Alive()) {
            sobel.SetColour(edgeColour, settings.edgeColor);
            sobel.SetFloat(radius, settings.blurRadius);
            drawn.SetInt(width, settings.downSample);
            drawn.SetFloat(scale, settings.scale);
            commands.Blit(picture, whole, sobel);
            commands.Blit(whole, edges, drawn, 1);
            commands.Blit(edges, softer, drawn, 1);
            ShaderValues.Global.SetTexture(blurredEdges, softer);
        }
        if (combine.Alive()) {
            combine.SetFloat(edge, settings.edgeWidth);
            combine.SetColour(edgeColour, settings.edgeColor);
            combine.SetFloat(alpha, settings.alpha);
            picture.Redraw(commands, combine);
        }
        // Has to come before the returns and resets below, as the recorded commands still use
        // these textures.
        commands.Run();
        foreach (var rented in (ReadOnlySpan<RenderTexture>)[shape, whole, edges, softer]) rented.Return();
        ShaderValues.Global.SetTexture(mask, null);
        ShaderValues.Global.SetTexture(blurredEdges, null);
    }
}

namespace Engine.Graphics;

/// <summary>
/// Where passes run. The pipeline's own stages: 100 shadow maps, 275 opaque objects, 400 the sky, 425 copies of depth and colour,
/// 475 transparent objects, 600 smoothing.
/// </summary>
public static class PassPosition {
    /// <summary>Before everything.</summary>
    public const int First = 0;
    /// <summary>Before anything of the camera's picture is there.</summary>
    public const int BeforeDepth = 150;
    /// <summary>Before opaque objects.</summary>
    public const int BeforeOpaque = 250;
    /// <summary>After opaque objects.</summary>
    public const int AfterOpaque = 300;
    /// <summary>After the sky, before transparent objects.</summary>
    public const int BeforeTransparent = 450;
    /// <summary>After transparent objects.</summary>
    public const int AfterTransparent = 500;
    /// <summary>The last moment to draw into the world.</summary>
    public const int BeforePostProcessing = 550;
    /// <summary>After everything.</summary>
    public const int Last = 1000;
}

/// <summary>Something that is drawn for a camera, at its place among the others.</summary>
[Stored]
public abstract partial class RenderPass {
    /// <summary>One of <see cref="PassPosition"/>, or any number between. May be changed at any time.</summary>
    public int Position = PassPosition.AfterOpaque;

    /// <summary>Records its commands; they run when it returns. Target, viewport and camera are those of the view.</summary>
    protected internal virtual void Draw(RenderView view, CommandList commands) { }

    /// <summary>After the camera's last pass.</summary>
    protected internal virtual void Finish(RenderView view) { }
}

/// <summary>A pass that is listed in a path of a pipeline.</summary>
[Stored]
public abstract partial class RenderFeature : RenderPass {
    /// <summary>The name to find it by.</summary>
    public string Name = "";
    /// <summary>An inactive one is not asked for passes.</summary>
    public bool Active = true;

    /// <summary>Its pipeline becomes the current one.</summary>
    protected internal virtual void OnCreated() { }

    /// <summary>Another pipeline becomes the current one.</summary>
    protected internal virtual void OnDestroyed() { }

    /// <summary>For each camera: adds what it draws; itself unless overridden.</summary>
    protected internal virtual void AddPasses(RenderView view) => view.Add(this);
}

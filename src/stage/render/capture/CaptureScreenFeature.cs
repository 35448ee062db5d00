using Engine;
using Engine.Graphics;

namespace Client.Stage;

/// <summary>A picture of the game that somebody wants.</summary>
public sealed class CaptureScreenSettings {
    static CaptureScreenSettings? instance;

    public static CaptureScreenSettings Instance => instance ??= new();

    public RenderTexture? targetTexture;

    /// <summary>After the last touch of colour, so that a still doesn't look other than the game.</summary>
    public int renderPassEvent = 595;

    /// <summary>The interface belongs to the picture.</summary>
    public bool captureWithUI;
    public float captureSize = 1;

    /// <summary>Asked for, and not taken yet.</summary>
    public bool enable;

    public bool ExecuteInSRP() => enable && !captureWithUI && targetTexture.Alive();
}

/// <summary>Takes the picture from the first camera that draws after the request.</summary>
[Stored]
public sealed partial class CaptureScreenFeature : RenderFeature {
    RenderTexture? target;

    public CaptureScreenFeature() => Name = "CaptureScreen";

    protected override void AddPasses(RenderView view) {
        var settings = CaptureScreenSettings.Instance;
        if (!settings.ExecuteInSRP() || view.Camera.Target.Alive()) return;
        (target, Position, settings.enable) = (settings.targetTexture, settings.renderPassEvent, false);
        view.Add(this);
    }

    protected override void Draw(RenderView view, CommandList commands) { if (target.Alive()) commands.Blit(view.Picture, target); }
}

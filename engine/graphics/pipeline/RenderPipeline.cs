using System.Diagnostics.CodeAnalysis;
using Engine.Assets;

namespace Engine.Graphics;

/// <summary>A list of features that a camera can choose.</summary>
[Stored]
public sealed partial class RenderPath {
    /// <summary>The name to find it by.</summary>
    public string Name = "";
    /// <summary>What it adds to the pipeline's own stages. Features may come and go at any time.</summary>
    public List<RenderFeature> Features = [];
}

/// <summary>How pictures are made: the features that draw between the pipeline's own stages, and a few numbers.</summary>
public sealed partial class RenderPipeline : Asset {
    static RenderPipeline? current, builtIn;

    readonly List<RenderFeature> created = [], followed = [];          // the second: those that the paths listed the last time

    /// <summary>Setting none brings back the built-in one.</summary>
    [AllowNull]
    public static RenderPipeline Current {
        get {
            if (current.Alive()) return current;
            current?.Leave();
            return current = BuiltInOne;
        }
        set {
            MainThread.Check();
            value = value.Alive() ? value : BuiltInOne;
            if (value == current) return;
            current?.Leave();
            current = value;
            value.FollowFeatures();
        }
    }

    /// <summary>Cameras name one by its place.</summary>
    [Stored] public List<RenderPath> Paths { get; set; } = [new()];
    /// <summary>The passes that its stages for objects draw.</summary>
    [Stored] public List<string> ForwardTags { get; set; } = ["Forward"];
    /// <summary>The render scale: the size of the picture against the window.</summary>
    [Stored] public float Scale { get; set => field = Math.Clamp(value, 0.1f, 4); } = 1;
    /// <summary>Colours may be brighter than white until the picture is done.</summary>
    [Stored] public bool Hdr { get; set; }
    /// <summary>How many things in the scenes read _CameraDepthTexture now. While there are any, every camera fills it, whatever pipeline is chosen.</summary>
    public static int DepthReaders { get; set; }
    /// <summary>How many things in the scenes read _CameraColourTexture now. While there are any, every camera fills it.</summary>
    public static int ColourReaders { get; set; }

    /// <summary>Every camera fills _CameraDepthTexture.</summary>
    [Stored] public bool NeedsDepth { get; set; }
    /// <summary>Every camera fills _CameraColourTexture.</summary>
    [Stored] public bool NeedsColour { get; set; }
    /// <summary>The shadow distance, from the camera. The game's own is in "content/game/settings/universalrp-mediumquality.json".</summary>
    [Stored] public float ShadowDistance { get; set; } = 300;
    /// <summary>Pixels a side of each cascade of the shadow map, of which there are up to four: the nearest is the finest.</summary>
    [Stored] public int ShadowSize { get; set => field = Math.Clamp(value, 64, 8192); } = 2048;

    static RenderPipeline BuiltInOne => builtIn.Alive() ? builtIn : builtIn = new() { Name = "Built-in" };

    internal static void Forget() {
        current?.Leave();
        (current, builtIn, DepthReaders, ColourReaders) = (null, null, 0, 0);
    }

    /// <summary>Features may be added and taken out while the pipeline is in use.</summary>
    internal void FollowFeatures() {
        if (AreAsBefore()) return;
        followed.Clear();
        foreach (var path in Paths) followed.AddRange(path.Features);
        foreach (var feature in created.Snapshot()) if (!IsListed(feature) && created.Remove(feature)) End(feature);
        foreach (var path in Paths.Snapshot())
            foreach (var feature in path.Features.Snapshot()) {
                if (feature == null || created.Contains(feature)) continue;
                created.Add(feature);
                try { feature.OnCreated(); } catch (Exception e) { Log.Exception(e, this); }
            }
    }

    /// <summary>It belongs to the program, which sets it for its machine.</summary>
    public override void LetChange() { }

    /// <inheritdoc/>
    protected override void OnReleased() { if (current == this) { Leave(); current = null; } }

    bool AreAsBefore() {
        int i = 0;
        foreach (var path in Paths)
            foreach (var feature in path.Features) if (i == followed.Count || !ReferenceEquals(feature, followed[i++])) return false;
        return i == followed.Count;
    }

    bool IsListed(RenderFeature feature) {
        foreach (var path in Paths) if (path.Features.Contains(feature)) return true;
        return false;
    }

    void Leave() {
        followed.Clear();
        foreach (var feature in created.Snapshot()) if (created.Remove(feature)) End(feature);
    }

    void End(RenderFeature feature) { try { feature.OnDestroyed(); } catch (Exception e) { Log.Exception(e, this); } }
}

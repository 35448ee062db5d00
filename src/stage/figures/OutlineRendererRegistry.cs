using Engine;
using EngineRenderer = Engine.Graphics.Renderer;

namespace Client.Stage;

/// <summary>Who is outlined, and how many on each layer, so that no outline is drawn where nobody has one.</summary>
public sealed class OutlineRendererRegistry {
    public static readonly OutlineRendererRegistry s_Instance = new();

    readonly Dictionary<EngineRenderer, (RD_Renderer Owner, int Layer)> owners = [];
    readonly int[] counts = new int[32];

    /// <summary>Some of those that are outlined are bent by the GPU.</summary>
    public bool HasGpuSkin { get; private set; }

    public int CountOn(int layer) => counts[layer];

    public void Register(RD_Renderer? owner, EngineRenderer? renderer) {
        if (!owner.Alive() || !renderer.Alive() || !owners.TryAdd(renderer, (owner, renderer.SceneObject.Layer))) return;
        counts[renderer.SceneObject.Layer]++;
        Refresh();
    }

    public void Unregister(EngineRenderer? renderer) {
        if (renderer is null || !owners.Remove(renderer, out var known)) return;
        counts[known.Layer]--;
        Refresh();
    }

    void Refresh() {
        HasGpuSkin = false;
        foreach (var (owner, _) in owners.Values) HasGpuSkin |= owner.TryGetOutlineGpuSkinInfo(out bool has) && has;
    }
}

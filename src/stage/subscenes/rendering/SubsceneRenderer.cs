using System.Numerics;
using Client.Stage;
using Engine;
using Format;

namespace Vexmoor.CustomScene.Runtime.Rendering;

/// <summary>Draws the pieces of a world that are attached to it.</summary>
public class SubsceneRenderer : IDisposable {
    const int LookEvery = 8;                            // frames
    const float Near = 16, Chest = 1.3f;                // metres: more than the camera is away from whom it follows, with the widest crown; above the ground

    readonly List<SubsceneProxy> _subsceneProxies = [];

    public SubsceneRenderer() => BatchManager.Init(this);

    public MaterialManager MaterialManager { get; } = new();
    public BatchManager BatchManager { get; } = new();

    /// <summary>The list itself.</summary>
    public List<SubsceneProxy> GetSubsceneProxies() => _subsceneProxies;

    /// <summary>Once in each late update, before others come: more of the large pieces that came before.</summary>
    internal void ShowMore() { foreach (var proxy in _subsceneProxies) proxy.ShowMore(); }

    /// <summary>Once in each late update, after pieces have come and gone.</summary>
    public void Update() {
        UpdateSimpleMotion();
        GiveWay();
        if (RD_RenderEffectController.Instance is { } look) MaterialManager.GlowLike(look.glowing);
        BatchManager.UpdateBatches();
    }

    /// <summary>Nothing is left to do: the engine asks what each view sees while it draws.</summary>
    public void Render() { }

    // What hides whom the camera follows fades, if its material says so.
    void GiveWay() {
        var player = RD_RenderEffectController.Instance is { enableModelFade: true } ? RD_RenderSetting.GetPlayerTr.Ask(null) : null;
        MaterialManager.Follow(player == null ? default : new(player.Position + new Vector3(0, Chest, 0), 1));
        if (player != null && Time.Frame % LookEvery == 0) foreach (var proxy in _subsceneProxies) proxy.GiveWay(player.Position, Near);
    }

    int movedIn = -1;                                   // the frame in which they moved last: a second update in it moves nothing

    void UpdateSimpleMotion() {
        float delta = movedIn == Time.Frame ? 0 : Time.Delta;
        movedIn = Time.Frame;
        foreach (var proxy in _subsceneProxies) proxy.RefreshSimpleMotions(delta);
        foreach (var proxy in _subsceneProxies) proxy.ApplySimpleMotions();
    }

    public void AddSubsceneProxy(SubsceneProxy proxy) {
        if (_subsceneProxies.Contains(proxy)) {
            Log.Warning("SubsceneProxy already added");
            return;
        }
        _subsceneProxies.Add(proxy);
        proxy.OnAdd(this);
    }

    public void RemoveSubsceneProxy(SubsceneProxy proxy) {
        if (_subsceneProxies.Remove(proxy)) proxy.OnRemove(this);
        else Log.Warning("SubsceneProxy already removed");
    }

    /// <summary>Grass has a renderer of its own, which gets it directly.</summary>
    public void AddGrassData(GrassData grassData) { }
    public void RemoveGrassData(GrassData grassData) { }

    public virtual void Dispose() {
        if (_subsceneProxies.Count > 0) Log.Warning($"SubsceneRenderer still has {_subsceneProxies.Count} subscene proxies when disposing");
        foreach (var proxy in _subsceneProxies) proxy.OnRemove(this);
        _subsceneProxies.Clear();
        MaterialManager.Dispose();
        BatchManager.Dispose();
    }
}

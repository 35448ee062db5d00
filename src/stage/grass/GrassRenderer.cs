using System.Numerics;
using Client.Base;
using Engine.Graphics;
using Format;

namespace Vexmoor.CustomScene.Runtime.Grass;

/// <summary>Draws the grass of all pieces of a world. It is not built yet: nothing grows.</summary>
public class GrassRenderer : IDisposable {
    public bool Initialized { get; private set; }

    public void Initialize(GrassStreamingConfigData config, CustomAssets assets) => Initialized = StandIn.Answer("The grass of a world", false);

    /// <summary>A number to take the grass away by; -1 for none.</summary>
    public int AddGrassData(GrassData data) => -1;

    public void RemoveGrassProxy(int proxyId) { }
    public void UpdateLightmaps(Texture? lightmap, Texture? shadowMask, Vector4 scaleOffset) { }
    public void UpdateHighResLightmaps(Texture? lightmap, Texture? shadowMask, Vector4 scaleOffset, Vector4 uvRect) { }
    public void DrawGizmos() { }
    public virtual void Dispose() => Initialized = false;
}

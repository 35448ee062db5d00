using Engine;
using Engine.Graphics;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>Which queues a pass draws.</summary>
public enum RenderQueueType { Opaque, Transparent, All }

/// <summary>Which objects a pass draws.</summary>
[Stored]
public sealed partial class FilterSettings {
    public RenderQueueType RenderQueueType;
    public LayerMask LayerMask;

    /// <summary>The same, as the renderer takes it.</summary>
    internal ObjectFilter ToFilter(int lastQueue = 5000, params List<string> tags) => new() {
        Tags = tags, Layers = LayerMask, BackToFront = RenderQueueType == RenderQueueType.Transparent,
        MinQueue = RenderQueueType == RenderQueueType.Transparent ? 2501 : 0,
        MaxQueue = Math.Min(lastQueue, RenderQueueType == RenderQueueType.Opaque ? 2500 : 5000)
    };
}

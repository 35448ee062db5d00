using Engine.Graphics;

namespace Engine.UI;

/// <summary>A component that can let the pointer through its object and everything below it.</summary>
public interface IPointerFilter {
    /// <summary>False: the pointer goes on to what lies behind. No camera means an overlay.</summary>
    bool Takes(Vector2 screenPoint, Camera? camera);
}

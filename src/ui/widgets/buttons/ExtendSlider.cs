using Engine;
using Engine.UI;

namespace Client.UI;

/// <summary>A slider that tells when it is held.</summary>
public sealed class ExtendSlider : Slider {
    /// <summary>Held, and let go.</summary>
    public Action? onPointerDown, onPointerUp;

    /// <inheritdoc/>
    public override void OnPointerDown(PointerEvent e) {
        base.OnPointerDown(e);
        onPointerDown.Tell(this);
    }

    /// <inheritdoc/>
    public override void OnPointerUp(PointerEvent e) {
        base.OnPointerUp(e);
        onPointerUp.Tell(this);
    }
}

namespace Client.UI;

/// <summary>Pushes an element of a panel that keeps clear of the notch out to the edges again.</summary>
public sealed class UIInverseSafeArea : ScreenEdges {
    /// <inheritdoc/>
    public override void ApplySafeArea() {
        ReadNotch();
        SetCorners(-safeX, -safeBottom, safeX, 0);
    }
}

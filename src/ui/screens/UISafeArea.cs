namespace Client.UI;

/// <summary>Keeps a panel clear of the notch.</summary>
public sealed class UISafeArea : ScreenEdges {
    /// <inheritdoc/>
    public override void ApplySafeArea() {
        ReadNotch();
        SetCorners(safeX, safeBottom, -safeX, 0);
    }
}

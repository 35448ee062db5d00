namespace Engine.UI;

/// <summary>For components that want to know when the rectangle of their object has another size.</summary>
public interface ISizeReceiver {
    /// <summary>All rectangles below have their new size already.</summary>
    void OnSizeChanged();
}

using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>
/// A scroll view is as wide as its content, within limits. It sets its own rectangle; <see cref="UIAdaptionScrollRect"/> asks the layout above.
/// </summary>
public partial class UIAdaptionScrollRectWidth : Component, IRenewed {
    /// <summary>The limits.</summary>
    [Stored] public float MinWidth, MaxWidth;
    /// <summary>The content that it follows.</summary>
    [Stored] public UIRect? scrollContent;

    float lastContentWidth;
    LayoutElement? layoutElement;

    /// <inheritdoc/>
    protected override void OnStart() {
        layoutElement = SceneObject.Get<LayoutElement>() ?? SceneObject.Add<LayoutElement>();
        if (scrollContent.Alive()) lastContentWidth = scrollContent.Size.X;
        SetWidth();
    }

    void IRenewed.Renew() => StartAgain();

    /// <inheritdoc/>
    protected override void OnLateUpdate() {
        if (!scrollContent.Alive() || scrollContent.Size.X == lastContentWidth) return;
        lastContentWidth = scrollContent.Size.X;
        SetWidth();
        if (lastContentWidth > MinWidth && layoutElement.Alive())
            layoutElement.MinSize = layoutElement.MinSize with { X = Math.Min(lastContentWidth, MaxWidth) };
    }

    void SetWidth() {
        var rect = (UIRect)Transform;
        rect.Size = rect.Size with { X = UIAdaptionScrollRect.Within(lastContentWidth, MinWidth, MaxWidth) };
    }
}

using System.Numerics;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>A scroll view wants to be as large as its content, within limits. Layouts above follow its <see cref="LayoutElement"/>.</summary>
public partial class UIAdaptionScrollRect : Component, IRenewed {
    /// <summary>Its width follows; its height follows.</summary>
    [Stored] public bool openWidth, openHeight = true;
    /// <summary>Limits, before the rectangles below are added.</summary>
    [Stored] public float MinWidth, MaxWidth, MinHeight, MaxHeight;
    /// <summary>Their sizes are added to the limits while they are shown.</summary>
    [Stored] public List<UIRect> transMinWidth = [], transMaxWidth = [], transMinHeight = [], transMaxHeight = [];
    /// <summary>The content that it follows.</summary>
    [Stored] public UIRect? scrollContent;

    LayoutElement? layoutElement;

    /// <inheritdoc/>
    protected override void OnStart() {
        layoutElement = SceneObject.Get<LayoutElement>() ?? SceneObject.Add<LayoutElement>();
        layoutElement.MinSize = default;                // the limits may become smaller
        layoutElement.PreferredSize = new(MaxWidth, MaxHeight);
        Follow();
    }

    void IRenewed.Renew() => StartAgain();

    /// <inheritdoc/>
    protected override void OnLateUpdate() => Follow();

    void Follow() {
        if (!scrollContent.Alive() || !layoutElement.Alive()) return;
        Vector2 wanted = layoutElement.PreferredSize, size = scrollContent.Size;
        if (openWidth) wanted.X = Within(size.X, Limit(0, MinWidth, transMinWidth), Limit(0, MaxWidth, transMaxWidth));
        if (openHeight) wanted.Y = Within(size.Y, Limit(1, MinHeight, transMinHeight), Limit(1, MaxHeight, transMaxHeight));
        layoutElement.PreferredSize = wanted;           // which marks nothing when it is the same
    }

    static float Limit(int axis, float own, List<UIRect> others) {
        foreach (var rect in others) if (rect.Alive() && rect.SceneObject.Active) own += rect.Size[axis];
        return Math.Max(0, own);
    }

    /// <summary>The lower limit comes first.</summary>
    internal static float Within(float value, float min, float max) => value < min ? min : Math.Min(value, max);
}

using Engine.Scenes;

namespace Engine.UI;

/// <summary>Clips what lies below to the shape of the graphic on its object.</summary>
public partial class Mask : Component {
    bool showGraphic = true;

    /// <summary>False: the graphic is only the shape.</summary>
    [Stored] public bool ShowGraphic { get => showGraphic; set { if (showGraphic != value) { showGraphic = value; CanvasTree.Mark(Transform); } } }

    internal override void AfterAdd() => UIRect.Of(SceneObject);

    /// <inheritdoc/>
    protected override void OnEnabled() => CanvasTree.Mark(Transform);

    /// <inheritdoc/>
    protected override void OnDisabled() => CanvasTree.Mark(Transform);
}

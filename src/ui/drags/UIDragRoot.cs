using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>Marks the canvas on which pulled copies float.</summary>
public sealed class UIDragRoot : Component {
    protected override void OnCreated() => UIDragButton.dragCanvas = SceneObject.Get<Canvas>();
}

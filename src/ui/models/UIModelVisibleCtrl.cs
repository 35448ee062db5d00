using System.Numerics;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>Sits on a raw image that shows models: they go with it when it moves, changes its size, or is hidden.</summary>
public sealed partial class UIModelVisibleCtrl : Component {
    const float Moved = 0.001f;

    Vector3 lastPosition, lastScale;
    Vector2 lastSize;

    static UIModelRenderManager? Models => Scene.Find<UIModelRenderManager>();
    UIRect Node => (UIRect)Transform;

    protected override void OnCreated() { if (!SceneObject.ActiveInTree) Models?.SetUINodeBindModelNodeStatue(Node, false); }

    protected override void OnEnabled() {
        Models?.SetUINodeBindModelNodeStatue(Node, true);
        Follow();                                       // it may have moved while nobody saw it
    }

    protected override void OnDisabled() => Models?.SetUINodeBindModelNodeStatue(Node, false);

    protected override void OnLateUpdate() {
        if (Vector3.Distance(Node.Position, lastPosition) > Moved || Node.Size != lastSize || Node.WorldScale != lastScale) Follow();
    }

    void Follow() {
        (lastPosition, lastSize, lastScale) = (Node.Position, Node.Size, Node.WorldScale);
        Models?.RefreshUINodeToModelNode(Node);
    }
}

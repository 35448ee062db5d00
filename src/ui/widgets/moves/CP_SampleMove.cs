using Engine;
using Engine.Scenes;

namespace Client.UI;

/// <summary>Keeps its object where another one is.</summary>
public sealed partial class CP_SampleMove : Component {
    [Stored] public Transform? target;

    protected override void OnLateUpdate() { if (target.Alive()) Transform.Position = target.Position; }
}

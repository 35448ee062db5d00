using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>Tells a shining surface how large the room is that it mirrors.</summary>
public sealed partial class RD_CubeMapBoundsSize : Component {
    [Stored] public Vector3 boxSize = new(10);

    protected override void OnEnabled() { if (SceneObject.Get<MeshRenderer>() is { } renderer) ReflectionBox.Send(renderer, boxSize); }
}

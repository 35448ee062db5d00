using System.Numerics;
using Engine;
using Engine.Scenes;

namespace Client.Game;

/// <summary>Notes the scale that an object was made with.</summary>
public sealed partial class MobileScaleGuard : Component {
    [Stored] public Vector3 BaseScale = Vector3.One;
}

using System.Numerics;
using Engine.Scenes;

namespace Client.UI;

/// <summary>Moves an element of the UI from one place to another. Scripts set both ends; the animation itself is not built yet.</summary>
public class UIAnimatorMovement : Component {
    public Vector3 InitialPosition, TargetPosition;
}

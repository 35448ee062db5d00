using System.Numerics;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>Keeps the turn that its object was made with, however its parent turns: rain falls down wherever the camera looks.</summary>
public sealed class Upright : Component {
    Quaternion turn;
    Vector3 place;

    protected override void OnCreated() => (turn, place) = (Transform.LocalRotation, Transform.LocalPosition);

    protected override void OnLateUpdate() {
        if (Transform.Parent is { } above) Transform.SetPose(above.Position + place, turn);
    }
}

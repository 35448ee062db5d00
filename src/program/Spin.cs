using System.Numerics;
using Engine;
using Engine.Maths;
using Engine.Scenes;

namespace Client;

/// <summary>Turns evenly about its own Z, as the sails of a mill do.</summary>
public sealed partial class Spin : Component {
    /// <summary>For one time round; below 0 the other way.</summary>
    [Stored] public float Seconds { get; set; } = 12;

    Quaternion turn;

    protected override void OnCreated() => turn = Transform.LocalRotation;

    protected override void OnUpdate() => Transform.LocalRotation = turn * Quaternion.Euler(0, 0, (float)(Time.Game / Seconds % 1 * 360));
}

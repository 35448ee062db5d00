using System.Numerics;
using Engine;
using Engine.Maths;

namespace Builder;

/// <summary>Where the objects of scene files stand.</summary>
static class Placed {
    /// <summary>What is switched on, with all below it, but no "Stage".</summary>
    public static IEnumerable<(ContentNode Object, Matrix4x4 Pose)> Shown(List<ContentNode> objects, Matrix4x4 above) {
        foreach (var one in objects) {
            if (one.Get("active")?.Bool == false || one.Get("name")?.Text == PlacedScene.Stage) continue;
            var (position, rotation, scale) = PoseOf(one);
            var pose = Matrix4x4.CreateScale(scale) * Matrix4x4.CreateFromQuaternion(rotation) * Matrix4x4.CreateTranslation(position) * above;
            yield return (one, pose);
            foreach (var child in Shown(one.Get("children")?.List ?? [], pose)) yield return child;
        }
    }

    /// <summary>Within its parent.</summary>
    public static (Vector3 Position, Quaternion Rotation, Vector3 Scale) PoseOf(ContentNode one) {
        var turn = one.Get("rotation")?.Vector3 ?? default;
        return (one.Get("position")?.Vector3 ?? default, Quaternion.Euler(turn.X, turn.Y, turn.Z), one.Get("scale")?.Vector3 ?? Vector3.One);
    }

    /// <summary>The same in the space that its parent stands in.</summary>
    public static Matrix4 PoseOf(ContentNode one, Matrix4 above) {
        var (position, rotation, scale) = PoseOf(one);
        return above * Matrix4.Pose(position, rotation, scale);
    }
}

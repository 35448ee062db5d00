using System.Numerics;
using Engine;
using Engine.Maths;
using Format;

namespace Builder;

/// <summary>
/// Scenery that moves in a loop: "turn": { "axis": "Y", "seconds": 12 } goes round, with "degrees" it swings so far to both sides;
/// "move": { "by": [0, 0.3, 0], "seconds": 4 } goes there and back.
/// </summary>
static class SceneryMotion {
    /// <summary>None for what stands still. The box grows to all that is passed on the way.</summary>
    public static SimpleMotionData.Source? Of(ContentNode item, MeshRendererData.Source renderer, ref Bounds box) {
        var (turn, move) = (item.Get("turn"), item.Get("move"));
        if ((turn ?? move) is not { } any) return null;
        if (renderer.Scale != Vector3.One) throw any.Fault("what moves has the size of its mesh: \"scale\" would be lost");
        var made = new SimpleMotionData.Source {
            Key = renderer.Key, Position = renderer.Position, Rotation = renderer.Rotation, Scale = renderer.Scale,
            LocalToWorldMatrix = Matrix4.Identity, OriPos = renderer.Position, OriRot = renderer.Rotation
        };
        if (turn != null) {
            turn.Allow("axis", "seconds", "degrees");
            float degrees = turn.Get("degrees")?.Number ?? 360;
            (made.EnableRotation, made.RotationDuration, made.RotationAxis) = (true, Seconds(turn), turn.Get("axis")?.Enum<Axis>() ?? Axis.Y);
            made.RotationCurve = degrees % 360 == 0 ? Steady(degrees) : Between(-degrees, degrees);
            var reach = Vector3.Abs(box.Centre - renderer.Position) + box.Extents;
            box = new(renderer.Position, new(reach.Length()));
        }
        if (move != null) {
            move.Allow("by", "seconds");
            var by = (move.Get("by") ?? throw move.Fault("expected \"by\"")).Vector3;
            (made.EnableMotion, made.MotionDuration) = (true, Seconds(move));
            (made.MotionCurveX, made.MotionCurveY, made.MotionCurveZ) = (Between(0, by.X), Between(0, by.Y), Between(0, by.Z));
            box.Include(box with { Centre = box.Centre + by });
        }
        return made;
    }

    static float Seconds(ContentNode motion) => motion.Get("seconds") is { Number: > 0 } seconds ? seconds.Number : throw motion.Fault("expected \"seconds\" above 0");

    static AnimationCurveData.Source Steady(float value) => new() { Keys = [new() { OutTangent = value }, new() { Time = 1, Value = value, InTangent = value }] };

    static AnimationCurveData.Source Between(float one, float other) => new() { Keys = [new() { Value = one }, new() { Time = 0.5f, Value = other }, new() { Time = 1, Value = one }] };
}

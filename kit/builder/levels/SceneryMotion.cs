/*
 * Turns an item's "turn" and "move", or a "Spin" component, into motion data for one renderer. Of
 * and OfSpin both start from For, which copies the renderer's pose, then switch on turning or
 * moving with curves over a time from 0 to 1. The caller's box must already hold the piece at
 * rest, as it is widened from there.
 */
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
    internal static readonly string[] TurnNames = ["axis", "seconds", "degrees"], MoveNames = ["by", "seconds"];

    /// <summary>None for what stands still. The box grows to all that is passed on the way.</summary>
    public static SimpleMotionData.Source? Of(ContentNode item, MeshRendererData.Source renderer, ref Bounds box) {
        var (turn, move) = (item.Get("turn"), item.Get("move"));
        if ((turn ?? move) is not { } any) return null;
        var made = For(renderer, any);
        if (turn != null) {
            turn.Allow(TurnNames);
            float degrees = turn.Get("degrees")?.Number ?? 360;
            // Whole rounds run on evenly, so 720 goes round twice in the given seconds. Any other
            // angle swings: 30 starts at -30, reaches 30 at half time and ends at -30.
            Turn(made, turn.Get("axis")?.Enum<Axis>() ?? Axis.Y, Seconds(turn), degrees % 360 == 0 ? Steady(degrees) : Between(-degrees, degrees), ref box);
        }
        if (move != null) {
            move.Allow(MoveNames);
            var by = (move.Get("by") ?? throw move.Fault("expected \"by\"")).Vector3;
            (made.EnableMotion, made.MotionDuration) = (true, Seconds(move));
            (made.MotionCurveX, made.MotionCurveY, made.MotionCurveZ) = (Between(0, by.X), Between(0, by.Y), Between(0, by.Z));
            // A turn has widened the box by now, so the shifted copy also holds the turning at the
            // far end.
            box.Include(box with { Centre = box.Centre + by });
        }
        return made;
    }

    /// <summary>What has the component "Spin" in a scene.</summary>
    public static SimpleMotionData.Source OfSpin(ContentNode spin, MeshRendererData.Source renderer, ref Bounds box) {
        float seconds = spin.Get("seconds")?.Number ?? 12;
        // A missing value counts as 12, so 0 was written and the node for the fault exists. Below
        // 0 it spins the other way: -6 gives 6 seconds and a curve to -360.
        if (seconds == 0) throw spin.Get("seconds")!.Fault("expected seconds for one time round");
        var made = For(renderer, spin);
        Turn(made, Axis.Z, Math.Abs(seconds), Steady(seconds > 0 ? 360 : -360), ref box);
        return made;
    }

    static SimpleMotionData.Source For(MeshRendererData.Source renderer, ContentNode motion) => renderer.Scale != Vector3.One
        ? throw motion.Fault("what moves has the size of its mesh: \"scale\" would be lost")
        : new() {
            Key = renderer.Key, Position = renderer.Position, Rotation = renderer.Rotation, Scale = renderer.Scale,
            LocalToWorldMatrix = Matrix4.Identity, OriPos = renderer.Position, OriRot = renderer.Rotation
        };

    static void Turn(SimpleMotionData.Source made, Axis axis, float seconds, AnimationCurveData.Source curve, ref Bounds box) {
        (made.EnableRotation, made.RotationDuration, made.RotationAxis, made.RotationCurve) = (true, seconds, axis, curve);
        // The distance from the pivot to the farthest corner, which no turn about any axis
        // exceeds: a centre 2 off in X with extents (1, 4, 0) gives (3, 4, 0), so 5.
        var reach = Vector3.Abs(box.Centre - made.Position) + box.Extents;
        box = new(made.Position, new(reach.Length()));
    }

    static float Seconds(ContentNode motion) =>
        motion.Get("seconds") is { Number: > 0 } seconds ? seconds.Number : throw motion.Fault("expected \"seconds\" above 0");

    /// <summary>
    /// Both tangents are the slope of the straight line from 0 to the value, which keeps the speed
    /// even where one round joins the next.
    /// </summary>
    static AnimationCurveData.Source Steady(float value) =>
        new() { Keys = [new() { OutTangent = value }, new() { Time = 1, Value = value, InTangent = value }] };

    static AnimationCurveData.Source Between(float one, float other) =>
        new() { Keys = [new() { Value = one }, new() { Time = 0.5f, Value = other }, new() { Time = 1, Value = one }] };
}

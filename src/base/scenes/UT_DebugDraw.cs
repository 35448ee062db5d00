/*
 * Draws wire shapes by cutting curves into short straight pieces for DebugDraw.Line, passing
 * colour and duration on unchanged. Both methods step through an angle evenly and carry the end of
 * one piece over as the start of the next, so the outline has no gaps.
 */
using System.Numerics;
using Engine.Graphics;
using Engine.Maths;

namespace Client.Base;

/// <summary>Shapes of lines for whoever works on the game. 0 seconds means: in this picture.</summary>
public static class UT_DebugDraw {
    /// <summary>Three circles, one in each plane.</summary>
    public static void DrawSphere(Vector3 center, float radius, Colour color, float duration = 0, int segmentCount = 36) {
        var (sin, cos) = (0f, radius);
        // At 36 segments each step is 10 degrees and the last one closes the circle; a count below
        // 1 draws nothing.
        for (int i = 1; i <= segmentCount; i++) {
            var (nextSin, nextCos) = MathF.SinCos(MathF.Tau * i / segmentCount);
            (nextSin, nextCos) = (nextSin * radius, nextCos * radius);
            DebugDraw.Line(center + new Vector3(cos, 0, sin), center + new Vector3(nextCos, 0, nextSin), color, duration);
            DebugDraw.Line(center + new Vector3(cos, sin, 0), center + new Vector3(nextCos, nextSin, 0), color, duration);
            DebugDraw.Line(center + new Vector3(0, cos, sin), center + new Vector3(0, nextCos, nextSin), color, duration);
            (sin, cos) = (nextSin, nextCos);
        }
    }

    /// <summary>A piece of a flat ring that opens towards forward.</summary>
    public static void DrawFanRing(
        Vector3 center, float innerRadius, float outerRadius, Vector3 forward, float angleDeg, Colour color, float duration = 0, int fullSegmentCount = 360) {
        // Only the ground direction of forward counts, not its length or height; taking off half
        // the angle centres the piece on it.
        float angle = angleDeg * MathF.PI / 180, first = MathF.Atan2(forward.Z, forward.X) - angle / 2;
        // At 360 segments a turn, 90 degrees give 90 steps and 0.5 gives 1; an angle of 0 gives
        // none and returns before Direction divides by count.
        int count = (int)MathF.Ceiling(fullSegmentCount * angleDeg / 360);
        if (count < 1) return;
        var before = Direction(0);
        DebugDraw.Line(center + before * innerRadius, center + before * outerRadius, color, duration);
        for (int i = 1; i <= count; i++) {
            var next = Direction(i);
            DebugDraw.Line(center + before * outerRadius, center + next * outerRadius, color, duration);
            DebugDraw.Line(center + before * innerRadius, center + next * innerRadius, color, duration);
            before = next;
        }
        DebugDraw.Line(center + before * innerRadius, center + before * outerRadius, color, duration);

        Vector3 Direction(int i) {
            var (sin, cos) = MathF.SinCos(first + i * angle / count);
            return new(cos, 0, sin);
        }
    }
}

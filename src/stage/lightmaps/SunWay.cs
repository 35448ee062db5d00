using System.Numerics;
using Engine.Maths;

namespace Client.Stage;

/// <summary>The way of the sun over a day, through the places that are given. Parts of it count from 0 in the morning to 1 in the evening.</summary>
public sealed class SunWay {
    readonly Vector3[] places;                          // directions to the sun
    readonly float[] parts;
    readonly float length;                              // of all of it, as an angle

    /// <summary>Each place as the object of the sun is turned there: how high it stands and to where it shines, in degrees. There are at least two.</summary>
    public SunWay(IReadOnlyList<Vector2> rotations) {
        places = [.. rotations.Select(static r => -Quaternion.Euler(r.X, r.Y, 0).Turn(Vector3.UnitZ))];
        parts = new float[places.Length];
        for (int i = 1; i < places.Length; i++) parts[i] = parts[i - 1] + Angle(places[i - 1], places[i]);
        length = parts[^1];
        for (int i = 1; i < places.Length; i++) parts[i] /= length;
    }

    /// <summary>To the sun, at a part of its way.</summary>
    public Vector3 At(float part) {
        int i = 1;
        while (i < parts.Length - 1 && part > parts[i]) i++;
        float angle = (part - parts[i - 1]) * length;
        return places[i - 1] * MathF.Cos(angle) + Across(i) * MathF.Sin(angle);
    }

    /// <summary>The part of the way that lies nearest to a sun, and how many degrees that one is away from it.</summary>
    public float Nearest(Vector3 sun, out float away) {
        float best = 0;
        away = 180;
        for (int i = 1; i < places.Length; i++) {
            float angle = MathF.Atan2(Vector3.Dot(sun, Across(i)), Vector3.Dot(sun, places[i - 1]));
            float part = Math.Clamp(parts[i - 1] + angle / length, parts[i - 1], parts[i]);
            float off = Angle(sun, At(part)) * 180 / MathF.PI;
            if (off < away) (best, away) = (part, off);
        }
        return best;
    }

    // Square to the place before, towards this one.
    Vector3 Across(int i) => (places[i] - places[i - 1] * Vector3.Dot(places[i], places[i - 1])).Normalized();

    static float Angle(Vector3 a, Vector3 b) => MathF.Acos(Math.Clamp(Vector3.Dot(a, b), -1, 1));
}

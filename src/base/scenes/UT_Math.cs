using System.Globalization;
using System.Numerics;

namespace Client.Base;

/// <summary>Numbers and curves of play.</summary>
public static class UT_Math {
    /// <summary>0 when the text is no whole number of 32 bits.</summary>
    public static int ParseInt(string? text) => int.TryParse(text, NumberStyles.Integer, CultureInfo.InvariantCulture, out int number) ? number : 0;

    /// <summary>A point of the curve from p0 to p3 that p1 and p2 pull at; t runs from 0 to 1.</summary>
    public static Vector3 CalculateBezierPoint(float t, Vector3 p0, Vector3 p1, Vector3 p2, Vector3 p3) {
        float rest = 1 - t;
        return rest * rest * rest * p0 + 3 * rest * rest * t * p1 + 3 * rest * t * t * p2 + t * t * t * p3;
    }
}

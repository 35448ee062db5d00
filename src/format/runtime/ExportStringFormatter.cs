/*
 * Picks the text form of a value by its runtime type: floats get six decimals, and what has no
 * case of its own uses its ToString.
 */
using System.Globalization;
using System.Numerics;
using Engine.Maths;

namespace Format;

/// <summary>Values as the text dumps of records show them.</summary>
public static class ExportStringFormatter {
    /// <summary>
    /// The text is made first, then charged by RecordDump.Counted: 1.5f gives "1.500000" and costs
    /// 8 + 1 letters inside a record.
    /// </summary>
    public static string Format(object? value) => RecordDump.Counted(value, value switch {
        float number => number.ToString("F6", CultureInfo.InvariantCulture),
        double number => number.ToString("F6", CultureInfo.InvariantCulture),
        decimal number => number.ToString("F6", CultureInfo.InvariantCulture),
        Vector2 v => $"({v.X:F6}, {v.Y:F6})",
        Vector3 v => $"({v.X:F6}, {v.Y:F6}, {v.Z:F6})",
        Vector4 v => $"({v.X:F6}, {v.Y:F6}, {v.Z:F6}, {v.W:F6})",
        Quaternion q => $"({q.X:F6}, {q.Y:F6}, {q.Z:F6}, {q.W:F6})",
        Colour c => $"RGBA({c.R:F6}, {c.G:F6}, {c.B:F6}, {c.A:F6})",
        _ => value?.ToString() ?? "<null>"
    });
}

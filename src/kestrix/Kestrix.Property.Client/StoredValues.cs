/*
 * Turns a stored value back into the type of its field, mostly by narrowing or reinterpreting
 * 64-bit numbers when it comes from the database.
 */
using System.Globalization;
using System.Reflection;
using Kestrix.Property.Common;

namespace Kestrix.Property.Client;

/// <summary>A store gives whole numbers back as 64 bits with a sign, and bytes wrapped into a dictionary.</summary>
static class StoredValues {
    public static object? Convert(FieldInfo field, object? value, bool fromDb) {
        Type type = field.FieldType;
        if (value == null) return null;
        // Done for documents of any source, unlike the conversions below.
        if (type == typeof(float)) return System.Convert.ToSingle(value, CultureInfo.InvariantCulture);
        if (!fromDb) return value;
        if (type == typeof(byte[])) return ((Dictionary<string, object?>)value)["Data"];
        // Large unsigned numbers are stored as negative ones: -1 comes back as
        // 18446744073709551615. Unboxing needs an actual long; another number type throws
        // InvalidCastException.
        if (type == typeof(ulong)) return unchecked((ulong)(long)value);
        if (type == typeof(uint)) return unchecked((uint)(long)value);
        if (type.IsEnum) return Enum.ToObject(type, value);
        return type == typeof(int) || type == typeof(ushort) || type == typeof(short) || type == typeof(byte) || type == typeof(sbyte)
            ? System.Convert.ChangeType(value, type, CultureInfo.InvariantCulture)
            : value;
    }
}

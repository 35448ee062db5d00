using System.Globalization;
using Kestrix.Logging;
using Kestrix.Property.Common;

namespace Kestrix.Property.Client;

/// <summary>A store gives whole numbers back as 64 bits with a sign, and bytes wrapped into a dictionary.</summary>
static class FieldValues {
    /// <summary>One element of a stored dictionary or list: a value, or a container with all that is in it.</summary>
    public static T? Element<T>(object? stored, IPropertyContainer parent, IPropertyOwner? owner, IPropertyRepo? repo, bool withMeta, bool fromDb) {
        if (stored == null) return default;
        if (!typeof(ICustomTypeClient).IsAssignableFrom(typeof(T))) return (T?)Convert(typeof(T), stored, fromDb);
        var container = (ICustomTypeClient)(object)Activator.CreateInstance<T>()!;
        container.SetParentCustomType(parent);
        container.SetPropertyPath("*");
        if (owner != null) ((TCustomTypeServer)container).SetupMetaInfo(owner, ((ICustomTypeServer)parent).Audience, false);
        ICustomObjectClientExtensions.Fill(container, stored, ref owner, ref repo, withMeta, fromDb);
        return (T)container;
    }

    /// <summary>Whether the error says that a stored value isn't of the kind that the class wants by now.</summary>
    public static bool IsMisfit(Exception e) => e is InvalidCastException or FormatException or OverflowException or ArgumentException or KeyNotFoundException;

    /// <summary>Only this one value is lost; its place keeps what the class begins with.</summary>
    public static void LeaveOut(IPropertyContainer holder, string name, Type wanted, object? stored) {
        string path = holder.GetFullFieldPath(), kind = stored switch {
            null => "nothing",
            Dictionary<string, object?> => "a document",
            object?[] => "a list",
            _ => $"{stored.GetType().Name} \"{stored}\""
        };
        Log.Error($"{(holder.GetRootContainer() ?? holder).GetType().Name}.{(path == "" ? "" : path + ".")}{name} is left out: "
            + $"the store has {kind}, where a {ReflectionUtil.NameOf(wanted)} is wanted");
    }

    public static object? Convert(Type type, object? value, bool fromDb) {
        if (value == null) return null;
        if (type == typeof(float)) return System.Convert.ToSingle(value, CultureInfo.InvariantCulture);
        if (!fromDb) return value;
        if (type == typeof(byte[])) return ((Dictionary<string, object?>)value)["Data"];
        if (type == typeof(ulong)) return unchecked((ulong)(long)value);
        if (type == typeof(uint)) return unchecked((uint)(long)value);
        if (type.IsEnum) return Enum.ToObject(type, value);
        return type == typeof(int) || type == typeof(ushort) || type == typeof(short) || type == typeof(byte) || type == typeof(sbyte)
            ? System.Convert.ChangeType(value, type, CultureInfo.InvariantCulture)
            : value;
    }
}

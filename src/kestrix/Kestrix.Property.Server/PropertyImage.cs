using Kestrix.Property.Common;
using MessagePack;

namespace Kestrix.Property.Server;

/// <summary>Writes replicated fields for a client, another server or a journal.</summary>
public static class PropertyImage {
    /// <summary>Asks for everything, whatever its flags.</summary>
    public const uint All = 1;

    /// <summary>How many of the holder's fields have one of the flags.</summary>
    public static int Count(object holder, uint propertyFlag) {
        int count = 0;
        foreach (PropertyDescriptor property in TypeFieldCache.GetTypeProperties(holder.GetType()).PropertDiscriptors) {
            if (Takes(property, propertyFlag)) count++;
        }
        return count;
    }

    /// <summary>Writes these fields: name and value, one after the other.</summary>
    public static void Write(ref MessagePackWriter writer, object holder, uint propertyFlag, byte retrieveFlag) {
        foreach (PropertyDescriptor property in TypeFieldCache.GetTypeProperties(holder.GetType()).PropertDiscriptors) {
            if (!Takes(property, propertyFlag)) continue;
            writer.Write(property.Name);
            property.Access.Write(holder, ref writer, propertyFlag, retrieveFlag);
        }
    }

    static bool Takes(PropertyDescriptor property, uint propertyFlag) => propertyFlag == All || (property.Property.Flag & propertyFlag) != 0;

    public static bool HasMeta(byte retrieveFlag) => (retrieveFlag & (byte)RetrievePropertiesFlags.META) != 0;

    /// <summary>The id by which changes address a container.</summary>
    public static void WriteMeta(ref MessagePackWriter writer, uint propertyId) {
        writer.WriteMapHeader(1);
        writer.Write(PropertyMeta.PidKey);
        writer.WriteUInt32(propertyId);
    }
}

/*
 * Converts one argument between its declared type and MessagePack. Seven primitive types go
 * straight to the reader or writer, and the others through a formatter. Compiled callers use Read
 * and RpcArguments uses Write; both handle one value at a time, so the order of arguments is up to
 * them.
 */
using System.Runtime.CompilerServices;
using MessagePack;
using MessagePack.Resolvers;

namespace Kestrix.Common;

/// <summary>One argument of a call, by its declared type. The common types skip the search for a formatter; their bytes are the same.</summary>
static class RpcArgument {
    public static T Read<T>(ref MessagePackReader reader) {
        // T is the declared type, so these tests are settled per instantiation: for a value type
        // the JIT keeps just the matching branch.
        if (typeof(T) == typeof(int)) return As<int, T>(reader.ReadInt32());
        if (typeof(T) == typeof(uint)) return As<uint, T>(reader.ReadUInt32());
        if (typeof(T) == typeof(long)) return As<long, T>(reader.ReadInt64());
        if (typeof(T) == typeof(ulong)) return As<ulong, T>(reader.ReadUInt64());
        if (typeof(T) == typeof(bool)) return As<bool, T>(reader.ReadBoolean());
        if (typeof(T) == typeof(float)) return As<float, T>(reader.ReadSingle());
        if (typeof(T) == typeof(double)) return As<double, T>(reader.ReadDouble());
        return (T)ResolverRegistry.Instance.GetFormatterExt<T>().DeserializeExt(ref reader, MessagePackSerializer.DefaultOptions)!;
    }

    public static void Write<T>(ref MessagePackWriter writer, T value) {
        if (typeof(T) == typeof(int)) writer.Write(As<T, int>(value));
        else if (typeof(T) == typeof(uint)) writer.Write(As<T, uint>(value));
        else if (typeof(T) == typeof(long)) writer.Write(As<T, long>(value));
        else if (typeof(T) == typeof(ulong)) writer.Write(As<T, ulong>(value));
        else if (typeof(T) == typeof(bool)) writer.Write(As<T, bool>(value));
        else if (typeof(T) == typeof(float)) writer.Write(As<T, float>(value));
        else if (typeof(T) == typeof(double)) writer.Write(As<T, double>(value));
        else MessagePackSerializer.DefaultOptions.Resolver.GetFormatterWithVerify<T>().Serialize(ref writer, value, MessagePackSerializer.DefaultOptions);
    }

    /// <summary>
    /// Reinterprets the bits without boxing or converting. This holds only if both types are the
    /// same, which the typeof test before each use ensures.
    /// </summary>
    static TTo As<TFrom, TTo>(TFrom value) => Unsafe.As<TFrom, TTo>(ref value);
}

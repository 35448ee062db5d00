using Kestrix.Common;
using Kestrix.GameHost;
using KestrixClient.Resolvers;
using KestrixCommon.Resolvers;
using MessagePack;
using MessagePack.Resolvers;

namespace Kestrix.Tests.Client;

/// <summary>Both ways to write and read a value: by its declared type, and by the type it turns out to have.</summary>
static class Records {
    static readonly object s_once = Register();

    static object Register() {
        IFormatterResolver[] resolvers = [KestrixClientGeneratedResolver.Instance, KestrixCommonGeneratedResolver.Instance, KestrixGameHostGeneratedResolver.Instance, KestrixResolver.Instance, StandardResolverExt.Instance];
        foreach (IFormatterResolver resolver in resolvers) ResolverRegistry.Instance.Register((IFormatterResolverExt)resolver);
        MessagePackSerializer.DefaultOptions = MessagePackSerializerOptions.Standard.WithResolver(CompositeResolver.Create(resolvers));
        return resolvers;
    }

    public static void Ready() => _ = s_once;

    public static string Write<T>(T value) {
        Ready();
        return Convert.ToHexString(MessagePackSerializer.Serialize(value));
    }

    public static T Read<T>(string hex) {
        Ready();
        return MessagePackSerializer.Deserialize<T>(Convert.FromHexString(hex));
    }

    public static string WriteExt(params object?[] values) {
        Ready();
        return Convert.ToHexString(Utils.PackRpcParameters(values));
    }

    public static object? ReadExt(Type type, string hex) {
        Ready();
        var reader = new MessagePackReader(Convert.FromHexString(hex));
        return MessagePackSerializer.DeserializeExt(type, ref reader);
    }
}

using Kestrix.Client;
using Kestrix.Common;
using Kestrix.Common.Internal;
using MessagePack;

namespace Kestrix.Tests.Client;

/// <summary>Both ways to write and read a value: by its declared type, and by the type it turns out to have.</summary>
static class Records {
    /// <summary>The framework's resolvers, as it composes them when it starts.</summary>
    public static void Ready() {
        GameClient.RegisterDefaultMessagePackFormatterResolver();
        MessagePackInitializer.Initialize();
    }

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

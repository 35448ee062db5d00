using Kestrix.Logging;
using MessagePack;
using MessagePack.Resolvers;

namespace Kestrix.Common.Internal;

/// <summary>Composes the registered resolvers, once. The first one that knows a type serves it, so the framework's own records keep their layout.</summary>
public static class MessagePackInitializer {
    static readonly List<IFormatterResolver> s_customFormatterResolvers = [];
    static bool s_messagePackRegistered;

    /// <summary>False once the resolvers are composed.</summary>
    public static bool RegisterFormatterResolver(IFormatterResolver resolver) {
        if (s_messagePackRegistered) return false;
        ResolverRegistry.Instance.Register((IFormatterResolverExt)resolver);
        s_customFormatterResolvers.Add(resolver);
        return true;
    }

    /// <summary>Serves classes that carry the serializer's own attributes.</summary>
    public static bool RegisterDynamicObjectResolver() {
        if (s_messagePackRegistered) return false;
        s_customFormatterResolvers.Add(DynamicObjectResolver.Instance);
        return true;
    }

    public static void Initialize() {
        if (s_messagePackRegistered) {
            Log.Info("MessagePack Generated Resolver Already Registered");
            return;
        }
        try {
            // Unlike others, this one finds a formatter without a look-up, and takes its resolvers only once.
            StaticCompositeResolver.Instance.Register([.. s_customFormatterResolvers.Distinct()]);
        } catch (InvalidOperationException e) {
            Log.Info($"MessagePack Generated Resolver RegisterSkip, Msg: {e.Message} {e}");
            return;
        }
        MessagePackSerializer.DefaultOptions = MessagePackSerializerOptions.Standard
            .WithResolver(StaticCompositeResolver.Instance).WithSecurity(MessagePackLimits.Nesting);
        s_messagePackRegistered = true;
        Log.Info("MessagePack Generated Resolver Registered");
    }
}

using Kestrix.Base;
using Kestrix.Common.Internal;
using Kestrix.Common.Network;
using Kestrix.Core;
using Kestrix.Net;
using Kestrix.Property.Client;
using Kestrix.Property.Common;
using Kestrix.Property.Server;
using MessagePack;

namespace Kestrix.Common;

/// <summary>Starts, runs and ends the framework: Initialize, register resolvers, Start, poll, Shutdown; all on the main thread.</summary>
public static class KestrixFramework {
    const string NoResolvers = "default MessagePackFormatterResolver is not register yet. Please call RegisterDefaultMessagePackFormatterResolver.";

    static bool s_isMessagePackInitialized;
    static bool s_enableGateEncrypt = true;
    static readonly Lazy<bool> clientDefinitionsAreSound = new(() => ClientRuntimeTypeChecker.CheckClientDefinitions(EntityFactory.GetEntityAssemblies()));
    static readonly Lazy<bool> serverDefinitionsAreSound = new(() => ServerRuntimeTypeChecker.CheckServerDefinitions(EntityFactory.GetEntityAssemblies()));

    public static bool EnableGateEncrypt => s_enableGateEncrypt;

    public static void Initialize(FrameworkOptions options) {
        s_enableGateEncrypt = options.EnableGateEncrypt;
        IOManager.Instance.SetPollInterval((ulong)options.PullIntervalMilliseconds);
        IOManager.Instance.Initialize(new StartOptions {
            LogOptions = options.LogManagerInitOptions,
            NetworkProvider = options.NetworkProvider,
            WeiXinMiniGame = options.WeiXinMiniGame,
            ConsoleHost = options.ConsoleHost,
            EnableJournal = options.EnableJournal,
            ExceptionHandler = options.ExceptionHandler,
        });
    }

    public static void RegisterMessagePackFormatterResolver(IFormatterResolver resolver) => MessagePackInitializer.RegisterFormatterResolver(resolver);

    public static void RegisterMessagePackDynamicObjectResolver() => MessagePackInitializer.RegisterDynamicObjectResolver();

    /// <summary>The framework's own resolvers are registered.</summary>
    public static void SetMessagePackInitialized() => s_isMessagePackInitialized = true;

    public static void RegisterCustomMessagePackFormatterResolver(IFormatterResolver resolver) {
        ThrowWithoutResolvers();
        RegisterMessagePackFormatterResolver(resolver);
    }

    static void ThrowWithoutResolvers() {
        if (!s_isMessagePackInitialized) throw new InvalidOperationException(NoResolvers);
    }

    /// <summary>A runtime that runs already goes on as it is.</summary>
    public static void Start() {
        ThrowWithoutResolvers();
        MessagePackInitializer.Initialize();
        if (!IOManager.Instance.IsRunning()) IOManager.Instance.Start();
    }

    public static void Shutdown() => IOManager.Instance.Stop();

    /// <summary>Does what is due, then sleeps out the poll interval. Returns how much was done.</summary>
    public static int PollOnce() => IOManager.Instance.Poll();

    public static int PollOnceWithoutSleep() => IOManager.Instance.PollWithoutSleep();

    public static void RunForever() {
        while (IOManager.Instance.IsRunning()) {
            try {
                PollOnce();
            } catch (Exception e) {
                ExceptionHandler.Default.HandleException(e);
            }
        }
    }

    /// <summary>Runs the action in a later poll; from any thread.</summary>
    public static void Post(Action action) => IOManager.Instance.ExecuteAsync(action);

    /// <summary>For the connections made from now on.</summary>
    public static void UpdateNetworkProvider(INetworkProvider provider) => IOManager.Instance.UpdateProvider(provider);

    /// <summary>Runs in every poll.</summary>
    public static void SetTickFunc(Action? action) => IOManager.Instance.SetTickFunc(action);

    public static void SetChannelMaxIdleSeconds(uint seconds) => ChannelManager.SetChannelMaxIdleSeconds(seconds);

    public static void SetBotListener(IBotListener? listener) => BotListener.Listener = listener;

    /// <summary>Whether the entity classes declare their properties soundly. Looked at once; what is wrong is in the log.</summary>
    public static bool ClientRuntimePreCheck() => clientDefinitionsAreSound.Value;

    public static bool ServerRuntimePreCheck() => serverDefinitionsAreSound.Value;

    /// <summary>One profiler for calls and properties.</summary>
    public static void SetProfiler<T>(T? profiler) where T : class, IFrameworkProfiler, IPropertyProfiler =>
        (FrameworkProfiler.Profiler, PropertyProfiler.Profiler) = (profiler, profiler);
}

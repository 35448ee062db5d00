namespace GlobalEvent;

/// <summary>
/// The event bus of the whole program: a handful of numbered events between parts that do
/// not know each other. Main thread only. To send: take an argument, fill it through its Init, dispatch it.
/// </summary>
public static class GlobalEventManager {
    static GlobalEventDispatcher<GlobalEventArgBase>? s_eventManager;
    static ArrayObjectPoolFactory<GlobalEventArgBase>? s_argPool;
    static Dictionary<int, Type>? m_kTypeMapping;

    /// <summary>Starts the bus with room for the arguments of the ids below max.</summary>
    public static void Init(int max) {
        s_argPool = ArrayObjectPoolFactory<GlobalEventArgBase>.New(max);
        s_eventManager = new GlobalEventDispatcher<GlobalEventArgBase>();
        s_eventManager.Init();
    }

    /// <summary>Forgets all handlers and arguments; the type mapping stays.</summary>
    public static void UnInit() {
        s_argPool?.Destroy();
        s_argPool = null;
        s_eventManager?.Deinit();
        s_eventManager = null;
    }

    /// <summary>Says which argument class belongs to which id.</summary>
    public static void SetTypeMapping(Dictionary<int, Type> mapping) => m_kTypeMapping = mapping;

    /// <summary>Keep the handler to unregister with. None while the bus is not running.</summary>
    public static IEventHandler? RegisterEvent(int type, Action<GlobalEventArgBase?> action, bool isFirst = false) {
        if (s_eventManager == null) return null;
        var handler = new QorvEventHandler<GlobalEventArgBase>(action) { ActionId = type };
        s_eventManager.RegisterEvent(type, handler, isFirst);
        return handler;
    }

    /// <summary>Takes the id used at registration, and always clears the caller's variable.</summary>
    public static void UnregisterEvent(int type, ref IEventHandler? handler) {
        s_eventManager?.UnregisterEvent(type, handler as QorvEventHandler<GlobalEventArgBase>);
        handler = null;
    }

    /// <summary>An argument to fill and dispatch; none when the id has no argument class.</summary>
    public static GlobalEventArgBase? GetReuseArg(int eventType) =>
        m_kTypeMapping != null && m_kTypeMapping.TryGetValue(eventType, out var type) ? s_argPool?.Get(eventType, type) : null;

    /// <summary>Hands the argument to the handlers of its event, then takes it back.</summary>
    public static void DispatchEvent(GlobalEventArgBase? arg) {
        if (arg == null) Engine.Log.Warning("DispatchEvent was given no event: is its name written right?");
        if (arg == null || s_eventManager == null) return;
        int type = arg.EventType;
        s_eventManager.DispatchEvent(type, arg);
        s_argPool?.Return(type, arg);
    }

    /// <summary>Calls the handlers of an event without an argument.</summary>
    public static void DispatchEvent(int type) => s_eventManager?.DispatchEvent(type, null);
}

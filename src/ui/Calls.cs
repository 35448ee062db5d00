using Engine;

namespace Client.UI;

/// <summary>Calls what scripts have set, if anything. An error there costs that one call, and the caller goes on with its own work.</summary>
static class Calls {
    public static void Tell(this Action? call, EngineObject? by = null) { try { call?.Invoke(); } catch (Exception e) { Log.Exception(e, by); } }

    public static void Tell<T>(this Action<T>? call, T value, EngineObject? by = null) {
        try { call?.Invoke(value); } catch (Exception e) { Log.Exception(e, by); }
    }

    public static void Tell<A, B>(this Action<A, B>? call, A first, B second, EngineObject? by = null) {
        try { call?.Invoke(first, second); } catch (Exception e) { Log.Exception(e, by); }
    }

    public static void Tell<T>(this Action<T, T, T, T>? call, T a, T b, T c, T d, EngineObject? by = null) {
        try { call?.Invoke(a, b, c, d); } catch (Exception e) { Log.Exception(e, by); }
    }
}

/*
 * Passes calls that have run to one optional listener for the whole process.
 */
using Kestrix.Base;

namespace Kestrix.Common;

/// <summary>Hears of every call that an entity has answered.</summary>
public interface IBotListener {
    void OnAfterCallEntityRpcMethod(BaseEntity entity, string methodName, object?[] parameters);
}

public class BaseBotListener : IBotListener {
    public virtual void OnAfterCallEntityRpcMethod(BaseEntity entity, string methodName, object?[] parameters) { }
}

public static class BotListener {
    public static IBotListener? Listener { get; set; }

    /// <summary>
    /// RpcCallers finds this by reflection among the non-public static properties, so making it
    /// public would break that lookup.
    /// </summary>
    internal static bool IsListening => Listener != null;

    internal static void Tell(BaseEntity entity, string method, object?[] arguments) {
        try {
            Listener?.OnAfterCallEntityRpcMethod(entity, method, arguments);
        } catch (Exception e) {
            // The method has already run, so a listener's exception goes to the handler and not to
            // the caller.
            ExceptionHandler.Default.HandleException(e);
        }
    }
}

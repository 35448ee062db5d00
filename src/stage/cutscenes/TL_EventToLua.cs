using Client.Base;
using Engine;

namespace Client.Stage;

/// <summary>Tells scripts which moments a cutscene passes.</summary>
public static class TL_EventToLua {
    /// <summary>Gets the tag of each <see cref="TL_SignalCommon"/>.</summary>
    public static Action<string>? m_kLuaCallback;

    public static void SendEventToLua(string text) => m_kLuaCallback.Tell(text);
}

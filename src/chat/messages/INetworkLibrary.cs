using Client.Scripts;

namespace Client.Chat;

/// <summary>A connection to a chat, in numbered requests. Disposed, it is never heard of again.</summary>
public interface INetworkLibrary : IDisposable {
    /// <summary>Logs in with the player's id and its signature.</summary>
    void Connect(string strAccount, string strToken);
    /// <summary>Sends a request. Its result, and all others from now on, go to this callback and array.</summary>
    void Send(uint dwMsgID, byte[]? oBody, Action? kLuaCallback, LuaArrAccess? luaArrAccess);
    /// <summary>Says who hears of a notification.</summary>
    void RegisterNotifyEvent(uint dwMsgID, Action? kLuaCallback, LuaArrAccess? luaArrAccess);
    /// <summary>Hands over some of what has come.</summary>
    void Poll();
    /// <summary>Logs out.</summary>
    void Disconnect();
}

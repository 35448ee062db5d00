/*
 * Passes the calls of INetworkLibrary on, unchanged, to the library it was made with. It has no
 * state of its own: the order of calls, the queues and the errors are that library's matter, and
 * disposing this disposes the library too.
 */
using Client.Scripts;

namespace Client.Chat;

/// <summary>The chat as its manager holds it, whatever library is behind it.</summary>
public sealed class NetworkClient(INetworkLibrary networkLibrary) : INetworkLibrary {
    public void Connect(string strAccount, string strToken) => networkLibrary.Connect(strAccount, strToken);
    public void Send(uint dwMsgID, byte[]? oBody, Action? kLuaCallback, LuaArrAccess? luaArrAccess) =>
        networkLibrary.Send(dwMsgID, oBody, kLuaCallback, luaArrAccess);
    public void RegisterNotifyEvent(uint dwMsgID, Action? kLuaCallback, LuaArrAccess? luaArrAccess) =>
        networkLibrary.RegisterNotifyEvent(dwMsgID, kLuaCallback, luaArrAccess);
    public void Poll() => networkLibrary.Poll();
    public void Disconnect() => networkLibrary.Disconnect();
    public void Dispose() => networkLibrary.Dispose();
}

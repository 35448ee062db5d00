using Kestrix.Core;
using Kestrix.Logging;

namespace Kestrix.Common.Entity;

/// <summary>Base of a game's account class: the player between the login and the choice of an avatar.</summary>
public class BaseClientAccount : ClientAvatarEntity {
    const int _loginPhase = LoginPhase.INIT; // only servers go on from there

    public BaseClientAccount(string? entityId) : base(entityId) => Log.Info($"BaseClientAccount is created, entityId: {Id}");

    public bool IsInLoginPhase(int phase) => phase == _loginPhase;

    /// <summary>Sends the login token, as it is in a second.</summary>
    public void StartLogin() {
        if (GameClient.Token == null) {
            Log.Warn("no login token found");
            return;
        }
        TimerManager.Instance.AddTimer(TimeSpan.FromSeconds(1), _ => {
            Server?.Call("Login", GameClient.Token);
            Log.Info("StartLogin");
        });
    }

    [RpcMethod(RpcKind.CLIENT_STUB)]
    public virtual void OnWechatGetToken(byte[] token) {
        Log.Info("OnWechatGetToken, Start Enter Game");
        EnterGame(token);
    }

    public void EnterGame(byte[] token) {
        Log.Info("Call Enter Game");
        Server?.Call("EnterGame", token);
    }
}

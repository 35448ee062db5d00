using Kestrix.Client;
using Kestrix.ClientForEngine;
using Kestrix.Common;
using Kestrix.Common.Entity;
using Kestrix.Core;
using Kestrix.GameHost;
using Kestrix.Logging;

namespace Client.Net;

/// <summary>A world on a server elsewhere. After a lost connection the player comes in again as soon as somebody answers.</summary>
sealed class JoinedWorld : BaseGameClientListener, IWorld {
    const int Cluster = 1, MostPolls = 100;
    static readonly TimeSpan pause = TimeSpan.FromSeconds(2);

    readonly string[] address;
    readonly string player;
    readonly bool ownsFramework;
    readonly GameClient client;
    bool isAnswered, isIn, isOver;                      // answered: somebody is there who can let her in

    public JoinedWorld(string address, string player) {
        (this.address, this.player) = ([address], player);
        ownsFramework = !IOManager.Instance.IsRunning();
        if (ownsFramework) VexmoorClient.Initialize(true, LogLevel.Warning, LogType.None);
        LoginAgent.AllowLoginByName = true;
        client = new GameClient.Builder().SetMicroGateList(this.address).Build();
        client.Listener = this;
        client.Start(false);
    }

    public BaseGameClient Client => client;

    /// <summary>What the login has given the player; empty before.</summary>
    public string Signature => Convert.ToBase64String(client.Token ?? []);

    public ClientAvatarEntity? Player => isIn && client.GlobalAvatarId is { } id ? client.GetEntity(id) as ClientAvatarEntity : null;

    public void Update(float seconds) {
        if (!ownsFramework) return;
        for (int i = 0; i < MostPolls && IOManager.Instance.PollWithoutSleep() > 0; i++) { }
    }

    public override void OnMicroServiceConnected() {
        isAnswered = true;
        ComeIn();
    }

    public override void OnMicroServiceDisconnected() => isAnswered = false;

    void ComeIn() {
        if (!isAnswered || isIn || isOver) return;
        client.VerifyWithoutSdk(player, isKnown => {
            if (isKnown) client.ConnectServer(Cluster, address);
            else if (isAnswered) Log.Error($"{address[0]} lets nobody in by the name of {player}");
        });
    }

    public override void OnGateConnected() => isIn = true;

    public override void OnGateConnectFailed(GateConnectFailReason reason) => Lose($"no way in: {reason}");

    public override void OnGateDisconnected() => Lose("the connection is lost");

    void Lose(string what) {
        if (isOver) return;
        Log.Warn($"{address[0]}: {what}");
        isIn = false;
        ForgetWorld();
        TimerManager.Instance.AddTimer(pause, _ => ComeIn());
    }

    /// <summary>What is still on its way from there finds nobody, and needs nobody.</summary>
    void ForgetWorld() {
        client.DisconnectGameGate(true);
        client.CleanAllEntities();
    }

    /// <summary>The server has sent the player away, mostly because she came in from somewhere else.</summary>
    public override void OnNotifyDisconnect(int reason, byte[] customData) {
        Log.Warn($"{address[0]} has ended the visit: {(DisconnectClientReason)reason}");
        isOver = true;
        ForgetWorld();
    }

    public void Dispose() {
        isOver = true;
        ForgetWorld();
        client.Shutdown();
        if (ownsFramework) VexmoorClient.Uninitialize();
    }
}

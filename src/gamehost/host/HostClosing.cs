using Kestrix.Logging;

namespace Kestrix.GameHost;

/// <summary>For whoever runs the server: who is there, and sending all players home.</summary>
public sealed partial class GameServer {
    const int MostKicksAtOnce = 500;
    static readonly TimeSpan kickInterval = TimeSpan.FromSeconds(5);

    ulong _kickoffAccountAndAvatarTimerId;

    public PlayerCounts Players { get; } = new();

    public void PrintServerInfo() => Log.Info($"account num: {Players.Accounts}, queue account num:{Players.QueuedAccounts} "
        + $"avatar num: {Players.Avatars}, timer num: {TotalTimerCount()}");

    /// <summary>Players are being sent home.</summary>
    public bool IsKickingOff => _kickoffAccountAndAvatarTimerId != 0;

    /// <summary>Sends all players home, some at a time. New ones must be kept out elsewhere.</summary>
    public void KickoffAllAccountAndAvatar() {
        if (_kickoffAccountAndAvatarTimerId != 0) {
            Log.Warn("kickoff timer already exists, wait finish");
            return;
        }
        Log.Info("start kickoff all account and avatar");
        _kickoffAccountAndAvatarTimerId = AddRepeatTimer(kickInterval, _ => KickSome());
    }

    void KickSome() {
        ServerEntity[] players = [.. GetEntitys().OfType<ServerEntity>().Where(entity => entity is IAvatarEntity)];
        if (players.Length == 0) {
            Log.Info("kickoff all account and avatar done, no entity found");
            RemoveTimer(_kickoffAccountAndAvatarTimerId);
            _kickoffAccountAndAvatarTimerId = 0;
        }
        foreach (ServerEntity player in players.Take(MostKicksAtOnce)) {
            if (player.IsDestroyed()) continue; // another one's end has taken it along
            Guard(() => ((IAvatarEntity)player).DisconnectClient(DisconnectClientReason.OP_CMD_BEFORCE_CLOSE_SERVER, null));
            if (!player.IsDestroyed()) Guard(() => player.Destroy(true, EntityDestroyReason.CLOSE_SERVER));
        }
    }

    /// <summary>False as long as a player is there, or an entity's last save is on its way.</summary>
    public bool CheckGameServerCanClose() {
        if (Players.Accounts > 0 || Players.Avatars > 0) {
            Log.Info($"game server can not be closed, account num: {Players.Accounts}, avatar num: {Players.Avatars}");
            return false;
        }
        int saving = SavingEntityManager.PendingCount();
        if (saving > 0) {
            Log.Info($"game server can not be closed, pending save entity num: {saving}");
            return false;
        }
        Log.Info("game server can be closed safely");
        return true;
    }
}

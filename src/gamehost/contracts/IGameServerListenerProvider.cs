namespace Kestrix.GameHost;

/// <summary>A game's way into a host that somebody else starts.</summary>
public interface IGameServerListenerProvider {
    IGameServerListener CreateGameServerListener(GameServer gameServer);
    IGameStatusChecker CreateGameStatusChecker(GameServer gameServer);
}

/*
 * Answers yes or no about the game's status; a game supplies it through
 * IGameServerListenerProvider.
 */
namespace Kestrix.GameHost;

public interface IGameStatusChecker {
    bool CheckGameStatus();
}

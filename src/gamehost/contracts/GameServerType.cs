/*
 * Tells two kinds of server apart; SCENE is 0, so an unset field reads as SCENE.
 */
namespace Kestrix.GameHost;

public enum GameServerType {
    SCENE,
    SERVICE,
}

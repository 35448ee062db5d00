namespace Bay;

/// <summary>Whoever shows the town to a player. It is the client's global context.</summary>
public interface ITownView {
    void Enter(TownspersonOnClient person);
    void Leave(TownspersonOnClient person);

    /// <summary>The hour now, which goes on by itself, and the weather.</summary>
    void TellSky(float hour, string weather);

    /// <summary>Which doors stand open; the others are closed.</summary>
    void TellDoors(int[] open);

    /// <summary>The player has opened or closed a door, and nobody else.</summary>
    void TellSwung(int door, bool isOpen) { }
}

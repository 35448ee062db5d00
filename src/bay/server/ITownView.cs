namespace Bay;

/// <summary>Whoever shows the town to a player. It is the client's global context.</summary>
public interface ITownView {
    void Enter(TownspersonOnClient person);
    void Leave(TownspersonOnClient person);
}

namespace GlobalEvent;

/// <summary>What a receiver keeps in order to unregister.</summary>
public abstract class IEventHandler {
    public int ActionId;
}

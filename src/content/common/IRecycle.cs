namespace Client.Content;

/// <summary>Resets itself when it goes back to its pool.</summary>
public interface IRecycle {
    void Recycle();
}

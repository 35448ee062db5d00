namespace Kestrix.GameHost;

public interface ITimerContext {
    /// <summary>The timer's own data, if it has any.</summary>
    byte[]? Serialize();
    void Deserialize(byte[]? data);
}

namespace Client.Content;

/// <summary>A number that one thread writes and others read.</summary>
public sealed class SharedFloat {
    float value;

    public float Get() => Volatile.Read(ref value);
    public void Set(float newValue) => Volatile.Write(ref value, newValue);
}

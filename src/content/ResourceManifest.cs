namespace Client.Content;

/// <summary>A number that one thread writes and others read.</summary>
public sealed class SharedFloat {
    float value;

    public float Get() => Volatile.Read(ref value);
    public void Set(float newValue) => Volatile.Write(ref value, newValue);
}

/// <summary>The list of all resources of earlier builds. Nothing loads one any more.</summary>
public static class ResourceManifest {
    public delegate void InitLoadProgress(SharedFloat progress);

    /// <summary>The first load begins; the number goes from 0 to 1 with it.</summary>
    public static event InitLoadProgress? OnInitLoadProgress;

    internal static void TellInitLoad(SharedFloat progress) => OnInitLoadProgress?.Invoke(progress);
}

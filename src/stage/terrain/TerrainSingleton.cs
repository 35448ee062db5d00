using Engine;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>One instance a process, made when it is first asked for.</summary>
public class TerrainSingleton<T> : IDisposable where T : TerrainSingleton<T>, new() {
    static T? _instance;

    public static T? Instance => GetInstance();

    /// <summary>None when it can't be made; the next call tries again.</summary>
    public static T? GetInstance() {
        if (_instance != null) return _instance;
        try { return _instance = new(); } catch (Exception e) {
            Log.Error($"{(e is System.Reflection.TargetInvocationException { InnerException: { } inner } ? inner : e).Message} new has exception.");
            return null;
        }
    }

    public static bool HasInstance() => _instance != null;

    /// <summary>The instance, if there is one already.</summary>
    public static T? TryInstance() => _instance;

    public static void DestroyInstance() {
        _instance?.Dispose();
        _instance = null;
    }

    public virtual void Dispose() => GC.SuppressFinalize(this);
}

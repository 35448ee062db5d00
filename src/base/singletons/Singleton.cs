namespace Vexmoor.Base;

/// <summary>
/// A manager that exists once. It is made on the first touch and never replaced: a restart calls
/// Uninit and Init on the same object. An override calls the base, which keeps the flag.
/// </summary>
public abstract class Singleton<T> : BaseSingleton where T : Singleton<T>, new() {
    static readonly T? _instance = new();

    bool _isInited;

    protected Singleton() {
        if (_instance != null) throw new Exception();
    }

    /// <summary>The one object; any thread.</summary>
    public static T Instance => _instance!;

    public override bool IsInited => _isInited;

    public override bool Init() {
        _isInited = true;
        return true;
    }

    public override void Uninit() => _isInited = false;

    public override void OnLogout(bool clearAccountData = true) { }
}

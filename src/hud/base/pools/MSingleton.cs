namespace Client.Hud;

/// <summary>A manager of the HUD that exists once, from the first use of its class on.</summary>
public abstract class MSingleton<T> : MBaseSingleton where T : MSingleton<T>, new() {
    static readonly T? _instance = new();

    bool _isInited;

    protected MSingleton() {
        if (_instance != null) throw new Exception();
    }

    /// <summary>The one object.</summary>
    public static T singleton => _instance!;

    public override bool IsInited => _isInited;

    public override bool Init() {
        _isInited = true;
        return true;
    }

    public override void Uninit() => _isInited = false;

    public override void OnLogout(bool clearAccountData) { }
}

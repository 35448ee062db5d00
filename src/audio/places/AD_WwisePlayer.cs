using Engine.Scenes;
using Engine.Sounds;

namespace Client.Audio;

/// <summary>Knows whose place the zones of sound look at, and everything that can be heard.</summary>
public static class AD_WwisePlayer {
    /// <summary>In the order they came.</summary>
    internal static readonly List<SoundObject> akGameObjs = [];

    static bool isInit;

    /// <summary>Whom the game is heard by; none while nobody is there.</summary>
    public static SceneObject? globalPlayer { get; private set; }

    public static void Init() {
        if (isInit) return;
        isInit = true;
        Scene.FindAll(into: akGameObjs);                // those that were there before
        SoundObject.Registered += OnRegister;
        SoundObject.Unregistered += OnUnrgister;
    }

    public static void SetPlayer(SceneObject? player) {
        Init();
        globalPlayer = player;
    }

    internal static void Uninit() {
        SoundObject.Registered -= OnRegister;
        SoundObject.Unregistered -= OnUnrgister;
        (isInit, globalPlayer) = (false, null);
        akGameObjs.Clear();
    }

    static void OnRegister(SoundObject obj) {
        akGameObjs.Add(obj);
        AD_WwiseTriggerNode.OnRegister(obj);
    }

    static void OnUnrgister(SoundObject obj) => akGameObjs.Remove(obj);
}

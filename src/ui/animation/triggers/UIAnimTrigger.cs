using Engine;
using Engine.Scenes;
using UIAnimation;

namespace Client.UI;

/// <summary>What belongs together when something happens: movements, effects, sounds and events, each after its own delay.</summary>
[Stored] public partial class UIAnimTrigger {
    const int MostNested = 8;

    readonly List<UIAnimTrigger_Base> _allAnims = [];
    readonly Dictionary<int, bool> isDriven = [];
    int nested, lastRequest;
    bool hasCome;                                       // it has played since it was put to its beginning
    bool wasHidden;                                     // after that

    public CommonTriggerType triggerType;
    public string showName = "Trigger";
    public bool isInitBegin;
    public float beginInitTime;
    public bool isInitEnd;
    public float endInitTime;
    public bool isDefaultSelect = true;
    public List<UIAnimTrigger_EventPoint> eventPointList = [];
    public List<UIAnimTrigger_UIAnim> uiTotalCommanderList = [];
    public List<UIAnimTrigger_EngineAnim> engineAnimationList = [];
    public List<UIAnimTrigger_FxObject> fxObjectList = [];
    public List<UIAnimTrigger_Skeleton> skeletonList = [];
    public List<UIAnimTrigger_Audio> audioList = [];
    public List<UIAnimTrigger_IAnim> iUIAnimList = [];

    /// <summary>All entries that take part. Gathered once: see <see cref="RefreshAnimList"/>.</summary>
    public IReadOnlyList<UIAnimTrigger_Base> allAnims {
        get {
            if (_allAnims.Count > 0) return _allAnims;
            var settings = UIAnimationSettings.Instance;
            if (settings.isUIAnimContain) _allAnims.AddRange(uiTotalCommanderList);
            if (settings.isEngineAnimContain) _allAnims.AddRange(engineAnimationList);
            if (settings.isFxObjectContain) _allAnims.AddRange(fxObjectList);
            if (settings.isSpineContain) _allAnims.AddRange(skeletonList);
            if (settings.isWwiseContain) _allAnims.AddRange(audioList);
            if (settings.isIUIAnimContain) _allAnims.AddRange(iUIAnimList);
            if (settings.isEventContain) _allAnims.AddRange(eventPointList);
            return _allAnims;
        }
    }

    /// <summary>Seconds until the last entry is through; events have no length.</summary>
    public virtual float length {
        get {
            float last = 0;
            Take(uiTotalCommanderList);
            Take(engineAnimationList);
            Take(fxObjectList);
            Take(skeletonList);
            Take(audioList);
            Take(iUIAnimList);
            return last;

            void Take<T>(List<T> entries) where T : UIAnimTrigger_Base { foreach (var entry in entries) last = Math.Max(last, entry.delay + entry.length); }
        }
    }

    /// <summary>Entries that were added or taken away count from now on.</summary>
    public void RefreshAnimList() => _allAnims.Clear();

    /// <summary>Gives the entries the object that they belong to.</summary>
    public void Init(SceneObject owner) { for (int i = 0; i < allAnims.Count; i++) _allAnims[i].Init(owner); }

    /// <summary>Puts all entries to their beginning, then starts them.</summary>
    public virtual void Play() {
        if (nested == MostNested) {                     // an event without delay whose script plays the same again
            Log.Error($"The animation \"{showName}\" starts itself again and again");
            return;
        }
        nested++;
        (hasCome, wasHidden) = (true, false);
        int request = ++lastRequest;                    // an entry may ask for something else: that holds
        try {
            var all = allAnims;
            for (int i = 0; i < all.Count && request == lastRequest; i++) all[i].PrePlay();
            for (int i = 0; i < all.Count && request == lastRequest; i++) all[i].Play();
        } finally { nested--; }
    }

    /// <summary>Puts all entries to their beginning.</summary>
    public virtual void Reset() {
        lastRequest++;
        hasCome = wasHidden = false;
        for (int i = 0; i < allAnims.Count; i++) _allAnims[i].Reset();
    }

    /// <summary>Puts all entries to their end.</summary>
    public virtual void Finish() {
        lastRequest++;
        (hasCome, wasHidden) = (true, false);
        for (int i = 0; i < allAnims.Count; i++) _allAnims[i].Finish();
    }

    /// <summary>Its object is gone: nothing that waits comes any more.</summary>
    public void Clear() {
        lastRequest++;
        for (int i = 0; i < allAnims.Count; i++) _allAnims[i].Clear();
    }

    /// <summary>Puts all entries to their beginning, since nobody sees them any more.</summary>
    internal void Hide() {
        bool had = hasCome || wasHidden;
        Reset();
        wasHidden = had;
    }

    /// <summary>The element is seen again: what has brought it in once, and doesn't play now, is through.</summary>
    internal void Show() {
        if (!wasHidden || triggerType is not (CommonTriggerType.OnStart or CommonTriggerType.OnEnableOnce or CommonTriggerType.OnController
            or CommonTriggerType.OnLoopGrid)) return;
        for (int i = 0; i < allAnims.Count; i++) _allAnims[i].BeforeEnd();
        Finish();
    }

    /// <summary>Nobody sees the element any more. What moves goes on when it is seen again.</summary>
    internal void Leave() { for (int i = 0; i < allAnims.Count; i++) _allAnims[i].Leave(); }

    internal void Renew() {
        hasCome = wasHidden = false;
        foreach (var entry in _allAnims) entry.Renew();
    }

    /// <summary>Shows everything as it is so many seconds after the start.</summary>
    public virtual void Simulate(float fTime) { for (int i = 0; i < allAnims.Count; i++) _allAnims[i].Simulate(fTime); }

    /// <summary>Somebody moves it from outside, or no longer; each by a number of their own.</summary>
    public void OnDriven(bool isDriven, int drivenKey) {
        this.isDriven[drivenKey] = isDriven;
        bool any = GetIsDriven();
        for (int i = 0; i < allAnims.Count; i++) _allAnims[i].OnDriven(any);
    }

    /// <summary>Whether anybody moves it from outside.</summary>
    public bool GetIsDriven() => isDriven.ContainsValue(true);
}

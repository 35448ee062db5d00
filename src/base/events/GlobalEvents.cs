/*
 * Numbers the program-wide events and gives each an argument class. Arguments leads from an id to
 * the class that GlobalEventManager creates or takes from its pool, and EventType leads from the
 * argument back to the id, which picks the handlers and the pool it returns to. The two must
 * agree, or an argument would land in the pool of another id.
 */
using GlobalEvent;

namespace Client.Base;

/// <summary>Ids of the events that the whole program hears.</summary>
public static class GlobalEventType {
    /// <summary>
    /// Ids also index the argument pools, so GlobalEventManager.Init needs a max of at least 8 to
    /// pool them all.
    /// </summary>
    public const int
        ChangeLanguage = 1, GMShowLanguageKey = 2, GMHideLanguageKey = 3,
        PostEffectRequest = 4, InitFinish = 5, CommonRequest = 6, ChangeQuality = 7;

    /// <summary>Which argument belongs to which id.</summary>
    public static Dictionary<int, Type> Arguments() => new() {
        [ChangeLanguage] = typeof(GlobalEventArg_ChangeLanguage),
        [GMShowLanguageKey] = typeof(GlobalEventArg_GMShowLanguageKey),
        [GMHideLanguageKey] = typeof(GlobalEventArg_GMHideLanguageKey),
        [PostEffectRequest] = typeof(GlobalEventArg_PostEffectRequest),
        [InitFinish] = typeof(GlobalEventArg_InitFihish),
        [CommonRequest] = typeof(GlobalEventArg_CommonRequest),
        [ChangeQuality] = typeof(GlobalEventArg_ChangeQuality)
    };
}

public class GlobalEventArg_ChangeLanguage : GlobalEventArgBase {
    public override int EventType => GlobalEventType.ChangeLanguage;
}

/// <summary>Labels show their keys, for developers.</summary>
public class GlobalEventArg_GMShowLanguageKey : GlobalEventArgBase {
    public override int EventType => GlobalEventType.GMShowLanguageKey;
}

public class GlobalEventArg_GMHideLanguageKey : GlobalEventArgBase {
    public override int EventType => GlobalEventType.GMHideLanguageKey;
}

/// <summary>An effect wants a post effect on or off.</summary>
public class GlobalEventArg_PostEffectRequest : GlobalEventArgBase {
    public override int EventType => GlobalEventType.PostEffectRequest;
    public int PostEffectType { get; set; }
    public bool IsEnable { get; set; }

    /// <summary>
    /// Sets both properties on each call, so nothing of a pooled argument's last use remains: 3 and
    /// true are kept, while a text and 1 give 0 and false.
    /// </summary>
    public override void Init<T1, T2>(T1 first, T2 second) => (PostEffectType, IsEnable) = (first is int type ? type : 0, second is true);
}

/// <summary>The game is ready: the login panel is shown.</summary>
public class GlobalEventArg_InitFihish : GlobalEventArgBase {
    public override int EventType => GlobalEventType.InitFinish;
}

public class GlobalEventArg_CommonRequest : GlobalEventArgBase {
    public override int EventType => GlobalEventType.CommonRequest;
    public int RequestType { get; set; }

    /// <summary>
    /// The value must be an int, as nothing is converted: 5 gives 5, but 5L gives 0.
    /// </summary>
    public override void Init<T1>(T1 value) => RequestType = value is int type ? type : 0;
}

/// <summary>
/// Carries no values: the inherited Init methods do nothing.
/// </summary>
public class GlobalEventArg_ChangeQuality : GlobalEventArgBase {
    public override int EventType => GlobalEventType.ChangeQuality;
}

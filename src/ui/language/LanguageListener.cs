using Client.Base;
using Engine;
using GlobalEvent;

namespace Client.UI;

/// <summary>
/// Calls whoever shows something of the language whenever that may have changed: there is another one, the scripts have brought its texts, or
/// the event bus has begun, which may be long after him.
/// </summary>
sealed class LanguageListener {
    static readonly HashSet<LanguageListener> all = [];

    readonly Action show;
    IEventHandler? handler;

    /// <summary>Hears from now on.</summary>
    public LanguageListener(Action show) {
        this.show = show;
        all.Add(this);
        Listen();
    }

    /// <summary>Hears no more.</summary>
    public void End() {
        all.Remove(this);
        GlobalEventManager.UnregisterEvent(GlobalEventType.ChangeLanguage, ref handler);
    }

    /// <summary>Everybody shows it again.</summary>
    public static void TellAll() {
        foreach (var one in all.ToArray()) {
            one.Listen();
            one.show.Tell();
        }
    }

    // The bus may be another one than before.
    void Listen() {
        GlobalEventManager.UnregisterEvent(GlobalEventType.ChangeLanguage, ref handler);
        handler = GlobalEventManager.RegisterEvent(GlobalEventType.ChangeLanguage, _ => show.Tell());
    }
}

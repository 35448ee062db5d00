using System.Globalization;
using Client.Base;
using Client.Scripts;
using Engine;
using Engine.Scenes;
using Engine.UI;
using GlobalEvent;

namespace Client.UI;

/// <summary>Keeps a label in the present language.</summary>
public sealed partial class LangTransUtils_TMP : Component {
    Label? label;
    LanguageListener? language;
    IEventHandler? _gmShowLanguageKeyEvent, _gmHideLanguageKeyEvent;

    /// <summary>The key of its text, in digits.</summary>
    [Stored("sid")] public string Sid { get; set; } = "";
    /// <summary>The program sets the text itself.</summary>
    [Stored("ctrlByProgram")] public bool CtrlByProgram { get; set; } = true;
    /// <summary>Developers may see its key.</summary>
    [Stored("isUseSid")] public bool IsUseSid { get; set; }

    /// <summary>Its states say what it reads, once it has one.</summary>
    internal UIGraphicSwitch? States { get; set; }

    public void ChangeLangeText(string? id) {
        if (string.IsNullOrEmpty(id)) return;
        (Sid, States) = (id, null);
        Apply();
    }

    protected override void OnCreated() {
        language = new(Apply);
        if (LA_Utils.USE_GM) WatchKeys();
        if (!Enabled) Apply();                          // may fail while there are no texts yet
    }

    // A panel that is opened again has the text that it had at first, and another language may have been chosen since.
    protected override void OnEnabled() => Apply();

    void WatchKeys() {
        _gmShowLanguageKeyEvent = GlobalEventManager.RegisterEvent(GlobalEventType.GMShowLanguageKey, _ => {
            if (IsUseSid) Show(Sid.Length == 0 ? "no key" : Sid);
        });
        _gmHideLanguageKeyEvent = GlobalEventManager.RegisterEvent(GlobalEventType.GMHideLanguageKey, _ => { if (IsUseSid) Translate(); });
    }

    protected override void OnDestroyed() {
        language?.End();
        GlobalEventManager.UnregisterEvent(GlobalEventType.GMShowLanguageKey, ref _gmShowLanguageKeyEvent);
        GlobalEventManager.UnregisterEvent(GlobalEventType.GMHideLanguageKey, ref _gmHideLanguageKeyEvent);
    }

    void Apply() {
        if (!Translate() || !LA_Utils.USE_GM) return;
        if (Scene.Find<LA_LuaManager>()?.GetLuaGlobalEnv()?.Global.Get<bool>("GMLanguageKeyShowFlag") == true) Show(Sid);
    }

    bool Translate() {
        if (CtrlByProgram || Sid.Length == 0) return false;
        if (States.Alive() && States.TranslateAgain()) return true;
        if (LanguageMain.Find(long.Parse(Sid, CultureInfo.InvariantCulture)) is { } text) Show(text);
        return true;
    }

    void Show(string text) {
        label ??= SceneObject.Get<Label>();
        if (label.Alive()) label.Text = text;
    }
}

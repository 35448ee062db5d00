using Client.Content;
using Client.Scripts;
using Engine;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;
using GlobalEvent;

namespace Client.Game;

// Starting the game, and what the player sees when that fails.
public sealed partial class GameMain {
    const float NoticeSeconds = 10;
    const float LongWait = 10, LongestFrame = 0.1f;     // seconds; the first pictures may take some each, in which nobody waits for scripts
    const int LongestError = 300;

    StartText? startError;
    double shownAt, idle;
    bool faultRead;                                     // what is wrong with the settings
    bool hasToldWait = true;                            // nobody waits before the game begins

    /// <summary>The scripts have said that the player can see the game.</summary>
    public bool IsShown { get; private set; }

    /// <summary>For so many seconds the splash screen has stayed although nothing is loaded any more.</summary>
    public double IdleSeconds => IsShown || !IsReady ? 0 : idle;

    /// <summary>What it waits for.</summary>
    public const string SplashStays =
        "The splash screen stays until the game's scripts say that it can be seen: GlobalEventManager.DispatchEvent(GlobalEventType.InitFinish)";

    /// <summary>Starts the managers and the scripts; the scripts alone when everything else runs.</summary>
    void StartGame() {
        (startError, IsShown, hasToldWait, idle) = (null, false, false, 0);
        SetPace();
        Log.Written -= OnLogged;                        // the errors with which the last scripts end are none of the next ones
        m_kTq5StartUpProcess.ScriptsBegin = () => Log.Written += OnLogged;
        try {
            if (m_kTq5StartUpProcess.IsReady) m_kTq5StartUpProcess.RestartGame(m_bIsDeepClear);
            else m_kTq5StartUpProcess.InitManager(m_bRecordAssetLoad, m_bTestScence, m_bGameManager);
        } catch (Exception e) {
            Log.Exception(e);
            if (startError == null) Fail("START_FAILED", e.Message);
        }
    }

    SceneObject? Splash => SplashScreen.Alive() ? SplashScreen : SplashScreen = Transform.Find("NodeRoot/UINode/SplashScreen")?.SceneObject;

    /// <summary>Also when scripts have ended: what they give back may be from the time when the splash screen hid the game.</summary>
    internal void SetPace() => Hurry(Splash is { Active: true });

    /// <summary>While the splash screen hides the game, all of each frame goes into loading it.</summary>
    static void Hurry(bool isHidden) {
        if (Camera.AreHidden = isHidden) {
            StartPace.Hurry();
            UT_ResourceUtils.OpenLoadMaxLimit();
        } else {
            StartPace.Calm();
            UT_ResourceUtils.CloseLoadMaxLimit();
        }
    }

    // Whoever writes a game of their own waits before the splash screen, and wonders. On a slow machine it only loads for long.
    void TellWait() {
        if (hasToldWait || startError != null || IdleSeconds < LongWait) return;
        hasToldWait = true;
        Log.Warning(SplashStays);
    }

    // Scripts go on starting while their first scene loads: an error there would leave the player before the splash screen.
    void OnLogged(string text, string stack, LogKind kind) {
        const string mark = nameof(LuaException) + ": ";
        if (kind == LogKind.Exception && text.StartsWith(mark, StringComparison.Ordinal))
            Fail("START_SCRIPT_FAULT", text[mark.Length..]);
    }

    void Fail(string key, string message) {
        string what = string.Join('\n', message.Split('\n', StringSplitOptions.TrimEntries | StringSplitOptions.RemoveEmptyEntries).Take(3));
        Hurry(false);
        startError = new(key, what.Length > LongestError ? what[..LongestError] + "…" : what);
        (Cursor.Locked, Cursor.Visible) = (false, true);
    }

    void OnShown(GlobalEventArgBase? arg) {
        (startError, IsShown, shownAt) = (null, true, Time.Real);
        Log.Written -= OnLogged;
        Hurry(false);                                   // also for scripts that hide the splash screen themselves
        // What only the start needed: else it goes two seconds later, in a frame that somebody sees.
        AssetLoader.Instance.HandleDeferredDelete(force: true);
    }

    protected override void OnGui() {
        if (startError == null) {
            if (!IsShown) return;
            if (LauncherConfig.SettingsFault is { } fault && !faultRead) {
                string settings = Path.Combine(ProgramSettings.Folder, ProgramSettings.FileName);
                DrawNotice(new("START_SETTINGS", fault.Replace(settings, ProgramSettings.FileName)), 3);
                faultRead = Time.Real > shownAt + NoticeSeconds && Input.AnyWentDown;
            }
            if (Settings.WereBroken && Time.Real < shownAt + NoticeSeconds) DrawNotice("START_SETTINGS_LOST", 1);
            return;
        }
        int pressed = StartDialog.Draw(App.Options.Product, startError, "START_AGAIN", "START_QUIT");
        if (pressed == 1) RestartGame(false);
        else if (pressed == 2) App.Quit();
    }

    /// <summary>Says at the lower edge that settings are broken, for a while.</summary>
    static void DrawNotice(StartText text, int lines) {
        float s = Screen.Height / 540f, width = (lines == 1 ? 420 : 620) * s, height = (16 + 20 * lines) * s;
        var style = new GuiStyle(GuiStyle.Window) { Align = Align.MiddleCentre, Bold = false, Wrap = lines > 1, FontSize = 14 * s, Padding = new() };
        Gui.Box(new Rect((Screen.Width - width) / 2, Screen.Height - height - 20 * s, width, height), text.Shown, style);
    }
}

/*
 * Remembers the window's size and full-screen state in the settings and works out the greatest
 * picture width for scripts. Init either takes over the present size or restores the saved one,
 * and starts watching the screen; Uninit stops that and notes the last size. While the picture
 * fills the display, the resolution field keeps the window's size, so that it can be brought back.
 * A new display width only sets a flag, and the limit changes at the next Update, which therefore
 * has to be called regularly.
 */
using Engine;
using Engine.Maths;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Game;

/// <summary>Keeps the size of the window, and how wide a picture scripts may ask for.</summary>
public class ResolutionManager : Singleton<ResolutionManager> {
    const string KeyX = "ResolutionX", KeyY = "ResolutionY", KeyFull = "IsFullScreen", KeyRatioX = "ResolutionRatioX", KeyRatioY = "ResolutionRatioY";
    /// <summary>
    /// An absolute difference between ratios: 1366x768 is about 0.001 from 16:9 and passes, while
    /// 1920x1200 is about 0.18 off and does not.
    /// </summary>
    const float RATIO_TOLERANCE = 0.01f;
    const int WidestPixel = 3840, LargestWindow = 16384;

    public static float resolutionRatio = 16f / 9;
    public static int minWidthPixel = 480, maxWidthPixel = WidestPixel;
    /// <summary>The widest picture as a share of the display: 200 is all of it.</summary>
    public static int m_iMaxWidthMultiple = 200;
    /// <summary>False when the window was asked for in a certain size.</summary>
    public static bool UsesSavedWindow = true;
    /// <summary>
    /// Set when the display changes and cleared by Update, so several changes between two updates
    /// cost one calculation.
    /// </summary>
    static bool s_bDisplayDirty;
    static int displayWidth;

    (int Width, int Height) resolution = (1920, 1080);
    bool isFullScreen;

    public (int Width, int Height) Resolution => resolution;
    public bool IsFullScreen => isFullScreen;

    public override bool Init() {
        if (IsInited) return true;
        displayWidth = Screen.DisplayWidth;
        Screen.Changed += Watch;
        // Takes the size as it is unless this is a window, no certain size was asked for, and a
        // width or a full-screen state was saved.
        if (App.Options.Mode != AppMode.Window || !UsesSavedWindow || !Settings.Has(KeyX) && !Settings.Has(KeyFull)) resolution = (Screen.Width, Screen.Height);
        else LoadResolution();
        return base.Init();
    }

    public override void Uninit() {
        if (!IsInited) return;
        Screen.Changed -= Watch;
        // The last chance to keep a size that the player has dragged the window to.
        CheckResolution();
        base.Uninit();
    }

    // ---- the window ----

    public void SetWindowResolution(int width, int height) {
        // Sizes below one are refused and leave everything as it was. A small width is only
        // raised, so 300x200 becomes 480x200.
        if (width < 1 || height < 1) {
            GS_Debug.LogWarning("[Resolution] SetWindowResolution: a window can't be {0}x{1}", width, height);
            return;
        }
        (resolution, isFullScreen) = ((Math.Max(minWidthPixel, width), height), false);
        Screen.SetSize(resolution.Width, resolution.Height);
        Save();
    }

    /// <summary>The picture fills the display, or goes back into its window, whose size was kept.</summary>
    public void SetFullScreen(bool on = true) {
        if (!on) {
            SetWindowResolution(resolution.Width, resolution.Height);
            return;
        }
        // Must run before the flag is set, because CheckResolution does nothing in full screen.
        CheckResolution();                              // to which it comes back
        isFullScreen = true;
        Screen.SetSize(Screen.DisplayWidth, Screen.DisplayHeight, fullScreen: true);
        Save();
    }

    /// <summary>Notes the size that the player has given the window. A very narrow one comes back at the least width.</summary>
    public void CheckResolution() {
        // In full screen the screen has the display's size, and noting that would lose the
        // window's.
        if (App.Options.Mode != AppMode.Window || isFullScreen || resolution == (Screen.Width, Screen.Height)) return;
        resolution = (Math.Max(minWidthPixel, Screen.Width), Screen.Height);
        Save();
    }

    public void MinimizeWindow() => Screen.Minimise();

    /// <summary>A game stays where its player finds it.</summary>
    public void HideFromTaskbarAndAltTab() { }

    void Save() {
        Settings.SetInt(KeyX, resolution.Width);
        Settings.SetInt(KeyY, resolution.Height);
        Settings.SetInt(KeyFull, isFullScreen ? 1 : 0);
    }

    /// <summary>Reads the saved window, mends what can't be, and applies it.</summary>
    internal void LoadResolution() {
        // A size with only one of its halves saved is not used; the display's size takes its
        // place.
        resolution = Settings.Has(KeyX) && Settings.Has(KeyY) ? (Settings.GetInt(KeyX), Settings.GetInt(KeyY)) : (Screen.DisplayWidth, Screen.DisplayHeight);
        // Without a saved state the picture starts in full screen.
        isFullScreen = Settings.GetInt(KeyFull, 1) == 1;
        int ratioX = Settings.GetInt(KeyRatioX), ratioY = Settings.GetInt(KeyRatioY);
        var (width, height) = resolution;
        // Without a wanted ratio there is nothing to rebuild from, so a size out of range is
        // replaced whole, and the ratio follows from the outcome.
        if (ratioX < 1 || ratioY < 1) {
            if (width < minWidthPixel || height < 1 || width > LargestWindow || height > LargestWindow) {
                GS_Debug.LogWarning("[Resolution] LoadResolution repair(no ratio key): saved={0}x{1}, fallback 1920x1080", width, height);
                resolution = (1920, 1080);
            }
            resolutionRatio = (float)resolution.Width / resolution.Height;
        } else {
            resolutionRatio = (float)ratioX / ratioY;
            // Here the ratio decides: the width is kept within its limits and the height is worked
            // out anew. With 16:9, a saved 1280x1024 becomes 1280x720. The mended size reaches the
            // settings only at the next Save.
            if (height < 1 || width < minWidthPixel || Math.Abs((float)width / height - resolutionRatio) >= RATIO_TOLERANCE) {
                GS_Debug.LogWarning("[Resolution] LoadResolution repair: saved={0}x{1} ratio={2}, rebuild by intent ratio={3}",
                    width, height, height < 1 ? 0 : (float)width / height, resolutionRatio);
                width = Calc.Clamp(width, minWidthPixel, maxWidthPixel);
                resolution = (width, (int)Calc.Clamp(MathF.Round(width / resolutionRatio), 1, LargestWindow));
            }
        }
        // Only the screen gets the display's size; the field keeps the window's for the way back.
        if (isFullScreen) Screen.SetSize(Screen.DisplayWidth, Screen.DisplayHeight, fullScreen: true);
        else {
            // It may have been saved on a larger display.
            bool isWindow = App.Options.Mode == AppMode.Window;
            // The smaller factor makes both sides fit and keeps the shape, and the limit of 1
            // prevents enlarging. A saved 2560x1440 on a 1920x1080 display gives 0.75 and opens as
            // 1920x1080.
            float across = (float)Screen.DisplayWidth / resolution.Width, up = (float)Screen.DisplayHeight / resolution.Height;
            float fit = isWindow ? Math.Min(1, Math.Min(across, up)) : 1;
            Screen.SetSize((int)(resolution.Width * fit), (int)(resolution.Height * fit));
        }
    }

    // ---- the widest picture ----

    public static void SetMaxWidthMultiple(int iMultiple) {
        m_iMaxWidthMultiple = iMultiple;
        RefreshMaxWidthPixel();
    }

    public static void OnDisplayChangedHandler() => s_bDisplayDirty = true;

    static void Watch() {
        // Only a different display width matters here, since the limit depends on nothing else of
        // the screen.
        if (displayWidth == Screen.DisplayWidth) return;
        displayWidth = Screen.DisplayWidth;
        OnDisplayChangedHandler();
    }

    public void Update() {
        if (!s_bDisplayDirty) return;
        s_bDisplayDirty = false;
        RefreshMaxWidthPixel();
    }

    static void RefreshMaxWidthPixel() {
        int screen = Screen.DisplayWidth, old = maxWidthPixel;
        // With a display narrower than the least width the old limit stays in force.
        if (screen < minWidthPixel) {
            GS_Debug.LogWarning("[Resolution] RefreshMaxWidthPixel skip: screenWidth={0} < min={1}, keep maxWidthPixel={2}", screen, minWidthPixel, old);
            return;
        }
        // The multiple counts in two-hundredths: on a 2560 display 200 gives 2560 and 100 gives
        // 1280, while a 5120 display is held to 3840. The product is taken as long so that a large
        // multiple can't overflow it.
        maxWidthPixel = Math.Min(WidestPixel, Math.Max(minWidthPixel, (int)((long)screen * m_iMaxWidthMultiple / 200)));
        GS_Debug.Log("[Resolution] RefreshMaxWidthPixel: screenWidth={0} maxWidthPixel {1} -> {2}", screen, old, maxWidthPixel);
    }
}

using Client.Content;
using Client.Scripts;
using Client.Stage;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Scenes;
using Vexmoor;

namespace Client.Tools;

/// <summary>
/// The commands of game masters, which scripts call by their names. A command with "obj" gets a table and reads only the places that it needs;
/// what doesn't fit there is an error of the script that calls.
/// </summary>
public static partial class GMCallback {
    static int iCurPlatform = 2;
    static bool overdrawFlag = true, m_bIsShowGm, m_bIsShowGmCamera;
    static string? cl_version;

    // ---- picture and platform ----

    /// <summary>0: the picture doesn't wait for the screen; 1: for every refresh; 2: for every second one.</summary>
    public static void SetVSync(int vtype) => Gpu.VerticalSync = Math.Clamp(vtype, 0, 4);

    /// <summary>Shows how often each point is drawn, or the usual picture again.</summary>
    public static void OverDraw() {
        var world = LC_WorldManager.Instance;
        if (world.m_kMainCamera is not { } main || world.m_kUICamera is not { } ui) return;
        if (overdrawFlag && RenderPipeline.Current.Paths.Count < 3) Log.Warning("[GM] OverDraw: the present pipeline has no third path that would show it");
        (main.Path, ui.Path) = overdrawFlag ? (2, 2) : (0, 1);
        overdrawFlag = !overdrawFlag;
    }

    /// <summary>The number that scripts have saved.</summary>
    public static int GetCurPlatform() => iCurPlatform;
    public static void SaveCurPlatform(int platform) => iCurPlatform = platform;

    public static void SetCommonCanvasWidth(int iWidth) => Settings.SetInt("iCommonWidth", iWidth);
    public static void SetPCCanvasWidth(int iWidth) => Settings.SetInt("iPCWidth", iWidth);
    public static void SetWindowCanvasWidth(int iWidth) => Settings.SetInt("iWindowWidth", iWidth);
    public static int GetCommonCanvasWidth() => Settings.GetInt("iCommonWidth", 2560);
    public static int GetPCCanvasWidth() => Settings.GetInt("iPCWidth", 2560);
    public static int GetWindowCanvasWidth() => Settings.GetInt("iWindowWidth", 3840);
    public static int GetCanvasWidth(string kCanvasName) => Settings.GetInt("iCurrentWidth_" + kCanvasName);

    // ---- log and version ----

    /// <summary>Opens the log over the game, or closes it.</summary>
    public static void ShowLogPanel() {
        if (LC_WorldManager.Instance.m_kMainCamera == null) Log.Info("m_kMainCamera unfinde");
        Open(static () => ConsolePanel.Instance, static panel => panel.Switch(GMManager.Instance.Transform));
    }

    /// <summary>Writes what still waits into the log file.</summary>
    public static void OpenLogFile() {
        GS_Debug.WriteAllLog();
        GS_Debug.OpenFile();
    }

    /// <summary>Deletes the folder of the log.</summary>
    public static void DeleteAllLogFile() => GS_Debug.DeleteAllLogFiles();

    /// <summary>Closes the log file, so that it can be taken.</summary>
    public static void UploadLogFile() => GS_Debug.UploadLogFile();

    /// <summary>The version of program and protocol.</summary>
    public static string ShowCLVersion() {
        if (cl_version != null) return cl_version;
        cl_version = "";
        if (Asset.BuiltIn<TextAsset>("cl_version")?.Text.Trim() is not { } text) Log.Error("cl_version not found");
        else if (text.Length > 0) {
            Log.Info(text);
            string protocol = LA_LuaManager.Instance.GetLuaGlobalEnv() == null ? "" : $"{LA_LuaManager.Instance.GetLuaGlobalData("__ProtoVersion")}";
            cl_version = $"{text};protoVersion:{protocol}";
        }
        return cl_version;
    }

    // ---- the panels ----

    /// <summary>Does it with the panel that is there, and with the one that comes when there is none yet.</summary>
    static void Open<T>(Func<T> panel, Action<T> step) where T : UIPrefab {
        var present = panel();
        present.Init(() => step(panel()));              // the one from before only holds the template
        step(present);
    }

    /// <summary>Scripts begin anew, with their panel closed, their camera at rest and the usual picture.</summary>
    internal static void ForgetScripts() {
        if (!overdrawFlag) OverDraw();
        m_bIsShowGm = m_bIsShowGmCamera = false;
        cl_version = null;                              // it names the protocol of the scripts that have ended
    }

    /// <summary>Back to what a fresh program has.</summary>
    internal static void Reset() {
        (iCurPlatform, overdrawFlag) = (2, true);
        (m_bIsShowGm, m_bIsShowGmCamera) = (false, false);
        (cl_version, inspectorObj) = (null, null);
    }
}

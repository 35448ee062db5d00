/*
 * Fills its list of cameras when the component is created, from the first source that has one: the
 * script named after the active scene, the stored list, or a single default camera. For the
 * script, TryLoadFromLuaFile reads the file, ParseLuaContent finds the table in it, and
 * MiniMapInfoText cuts out and reads the entries. The other methods edit the same list by index,
 * or copy into it from another component or a live camera.
 */
using Engine;
using Engine.Graphics;
using Engine.Scenes;

namespace Client.Hud;

/// <summary>The cameras that took the pictures of a scene's maps: those of the scene's script, or else those stored here.</summary>
public sealed partial class MM_MiniMapInfo : Component {
    public const string CONFIGROOT = "Assets/Script/LuaScript/Config/Map/";

    [Stored] List<MiniMapCameraData>? m_kCameraDataArray = [];

    public int CameraDataCount => m_kCameraDataArray?.Count ?? 0;

    protected override void OnCreated() => InitializeMiniMapData();

    public void InitializeMiniMapData() {
        if (TryLoadFromLuaFile()) Log.Info("[MM_MiniMapInfo] 成功从Lua文件加载MiniMap数据");
        else if (CameraDataCount > 0) Log.Info($"[MM_MiniMapInfo] 使用Engine参数中的MiniMap数据，共{CameraDataCount}个相机");
        else {
            Log.Info("[MM_MiniMapInfo] 使用默认初始化逻辑");
            InitializeList();
        }
    }

    // ---- the script ----

    public bool TryLoadFromLuaFile() {
        try {
            // The name is put in lower case first, so that "_editor" is found however it is
            // written: "Town_Editor" leads to "town.lua".
            string path = CONFIGROOT + (Scene.Active?.Name ?? "").ToLowerInvariant().Replace("_editor", "") + ".lua";
            if (File.Exists(path)) return ParseLuaContent(File.ReadAllText(path));
            Log.Warning("[MM_MiniMapInfo] Lua文件不存在: " + path);
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException or ArgumentException) {
            Log.Error("[MM_MiniMapInfo] 读取Lua文件失败: " + e.Message);
        }
        return false;
    }

    /// <summary>Takes the cameras of a script's text in place of those it has; false when there are none.</summary>
    public bool ParseLuaContent(string text) {
        int start = text.IndexOf(MiniMapInfoText.Start, StringComparison.Ordinal);
        if (start < 0) {
            Log.Warning("[MM_MiniMapInfo] Lua文件中未找到MiniMapInfo");
            return false;
        }
        // The list starts afresh once the table is found, so when no entry can be read it stays
        // empty and InitializeMiniMapData goes on to the default camera.
        m_kCameraDataArray = [];
        ParseMiniMapData(MiniMapInfoText.Section(text, start));
        return m_kCameraDataArray.Count > 0;
    }

    public void ParseMiniMapData(string section) {
        // Cameras are numbered by their order in the text, not by the number in the script; an
        // entry that can't be read is left out and those after it move up by one.
        foreach (string entry in ExtractCameraBlocks(section)) if (ParseCameraData(entry) is { } data) AddCameraData(data);
    }

    public static List<string> ExtractCameraBlocks(string section) => MiniMapInfoText.Entries(section);

    /// <summary>One camera; none when a number of it can't be read.</summary>
    public static MiniMapCameraData? ParseCameraData(string entry) {
        // A number such as "1-2" fits the search pattern but raises FormatException when parsed,
        // and a pixel count beyond the range of int raises OverflowException. Either costs this
        // one camera, not the whole table.
        try { return MiniMapInfoText.Read(entry); } catch (Exception e) when (e is FormatException or OverflowException) {
            Log.Error("[MM_MiniMapInfo] 解析相机数据失败: " + e.Message);
            return null;
        }
    }

    // ---- its list ----

    public void InitializeList() {
        m_kCameraDataArray ??= [];
        if (m_kCameraDataArray.Count == 0) m_kCameraDataArray.Add(new());
    }

    public void AddCameraData(MiniMapCameraData data) => (m_kCameraDataArray ??= []).Add(data);

    public int AddNewCameraData() {
        AddCameraData(new());
        return CameraDataCount - 1;
    }

    /// <summary>The camera of a number from 0 on, or none.</summary>
    public MiniMapCameraData? GetCameraData(int i) => Has(i) ? m_kCameraDataArray![i] : null;

    /// <summary>
    /// The list holds the given object itself, and an index outside the list is ignored.
    /// </summary>
    public void SetCameraData(int i, MiniMapCameraData data) { if (Has(i)) m_kCameraDataArray![i] = data; }

    public bool RemoveCameraData(int i) {
        if (!Has(i)) return false;
        // Later cameras move down by one, so an index kept from before may now mean another
        // camera.
        m_kCameraDataArray!.RemoveAt(i);
        return true;
    }

    public void CopyFrom(MM_MiniMapInfo? other) {
        if (other?.m_kCameraDataArray == null) return;
        // Each camera is copied into a new object, so a change made here does not reach the other
        // component. When the other has no list, this one keeps its own.
        m_kCameraDataArray = other.m_kCameraDataArray.ConvertAll(static data => {
            var copy = new MiniMapCameraData();
            copy.CopyFrom(data);
            return copy;
        });
    }

    /// <summary>Takes over a live camera, and how large its picture is.</summary>
    public void CopyFromCamera(Camera? camera, int pixelWidth, int pixelHeight, int i) {
        // An index beyond the end makes the list grow with default cameras: with one camera and
        // index 3, three are added and the last of them is filled.
        if (!camera.Alive() || i < 0) return;
        while (CameraDataCount <= i) AddNewCameraData();
        var data = m_kCameraDataArray![i];
        data.m_iCamPixelWidth = pixelWidth;
        data.m_iCamPixelHeight = pixelHeight;
        data.m_kCameraPos = camera.Transform.Position;
        data.m_kCameraRotation = camera.Transform.Rotation;
        (data.m_P, data.m_fOrthographicSize, data.m_fAspect) = (camera.Projection, camera.HalfHeight, camera.Aspect);
    }

    /// <summary>
    /// A missing list counts as 0 cameras, so true also means that the list exists; the callers
    /// rely on that when they index it unchecked.
    /// </summary>
    bool Has(int i) => i >= 0 && i < CameraDataCount;
}

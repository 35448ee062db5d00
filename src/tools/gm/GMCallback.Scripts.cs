using Client.Base;
using Client.Scripts;
using Engine;
using GlobalEvent;

namespace Client.Tools;

public static partial class GMCallback {
    static LA_LuaManager Lua => LA_LuaManager.Instance;

    // ---- what the scripts of the game do themselves ----

    /// <summary>Opens or closes the scripts' own panel for game masters.</summary>
    public static void OpenBag() {
        m_bIsShowGm = !m_bIsShowGm;
        Lua.DoLuaFunc("GameLogic", "OpenOldGMCallBack", true, true, m_bIsShowGm ? 1 : 0);
    }

    /// <summary>Begins or ends the scripts' free camera.</summary>
    public static void DebugCamera() {
        m_bIsShowGmCamera = !m_bIsShowGmCamera;
        Lua.DoLuaFunc("GameLogic", "OpenGMCameraCallBack", true, true, m_bIsShowGmCamera ? 1 : 0);
    }

    public static void GMGlobalMock() => Lua.DoGlobalLuaFunc("GMGlobalMock");
    public static void CloseQualityFilter(object?[]? obj) => Lua.DoGlobalLuaFunc("CloseQualityFilter", GMArguments.At(obj, 0));
    public static void ControlTagerAvatarGM(object?[]? obj) => Lua.DoGlobalLuaFunc("ControlTagerAvatarGM", GMArguments.At(obj, 0));

    /// <summary>Somebody begins to talk.</summary>
    public static void TriggerDialog(object?[]? obj) {
        if (obj is { Length: > 0 }) Lua.DoLuaFunc("LC_NpcDialogHelper", "TriggerDialog", true, true, GMArguments.ParseInt(GMArguments.TextAt(obj, 0)));
    }

    /// <summary>Tells what the player is made of.</summary>
    public static void PrintPowerDetail() => Lua.DoLuaFunc("LC_BecomeStrongerHelper", "ShowPowerDetail", true, false);

    /// <summary>Connects to the game server anew.</summary>
    public static void DisconnectionTest() => LA_LuaBridge.DoLuaSingletonFunc("NW_NetworkManager", "SendReconnectReq");

    /// <summary>Programs that are built for players refuse it.</summary>
    public static void ExcuteLuaFunction(object?[]? obj) {
        string chunk = GMArguments.TextAt(obj, 0);
        Log.Error($"ExecuteLuaCode [ {chunk} ]");
        Lua.DoStringEditor(chunk);
    }

    /// <summary>Lets a debugger at this address look into the scripts.</summary>
    public static void DebugLuaStr(object?[]? obj) {
        if (obj is { Length: > 0 }) Lua.DoLuaFunc("mobdebug", "start", false, true, GMArguments.TextAt(obj, 0).TrimEnd());
    }

    /// <summary>Calls any function of the scripts: table, function, …, how, …, where, and three arguments.</summary>
    public static void LuaCallTest(object?[]? obj) {
        string table = GMArguments.TextAt(obj, 0), function = GMArguments.TextAt(obj, 1);
        object?[] arguments = [.. Enumerable.Range(6, 3).Select(place => GMArguments.FromText(GMArguments.At(obj, place)))];
        var results = table is "" or "0" ? Lua.DoGlobalLuaFunc(function, arguments)
            : Lua.DoLuaFunc(table, function, GMArguments.TextAt(obj, 5) == "全局(true)", GMArguments.TextAt(obj, 3) == "点调用(.)", arguments);
        if (results is not { Length: > 0 }) Log.Info("[LuaCallTest] 无返回值");
        else for (int i = 0; i < results.Length; i++) Log.Info($"[LuaCallTest][{i + 1}] {results[i]}");
    }

    // ---- language ----

    /// <summary>The second place has the language, as the menu calls it.</summary>
    public static void SwitchLanguage(object?[]? obj) {
        string? language = GMArguments.TextAt(obj, 1) switch { "英语" => "english", "韩语" => "korean", "泰语" => "thai", "台湾繁体" => "chinesetraditional", _ => null };
        if (language != null) LanguageMain.SetLanguage(language);
    }

    /// <summary>Texts show their keys.</summary>
    public static void ShowLanguageKey() => GlobalEventManager.DispatchEvent(GlobalEventType.GMShowLanguageKey);
    public static void HideLanguageKey() => GlobalEventManager.DispatchEvent(GlobalEventType.GMHideLanguageKey);
}

using Client.Content;
using Engine;
using Engine.Assets;
using Version;

namespace Client.Sdk;

/// <summary>The platform's own services. A desktop has none of them: most calls answer that there is nothing.</summary>
public static class QorvSDKUtil {
    /// <summary>Helps out where the usual way to a service fails.</summary>
    public static void RegisterEvents() {
        Uninit();
        MappingServerManager.Instance.OnBindMappingDataErrorEvent += HttpDnsUtil.ReqBodyAsync;
        HttpDnsRequest.SetGetTask(HttpDnsUtil.HttpGetTask);
        HttpDnsRequest.SetPostTask(HttpDnsUtil.HttpPostTask);
    }

    public static void Uninit() {
        MappingServerManager.Instance.OnBindMappingDataErrorEvent -= HttpDnsUtil.ReqBodyAsync;
        HttpDnsRequest.SetGetTask(null);
        HttpDnsRequest.SetPostTask(null);
    }

    public static bool IsMobile() => App.Device.IsPhone;

    /// <summary>0 to 1; -1 when nobody knows.</summary>
    public static float GetBatteryLevel() => -1;

    public static bool GetBatteryIsCharging() => false;

    /// <summary>Told at once; it never changes here.</summary>
    public static void RegisterBatteryStateCallback(Action<bool>? callback) => callback?.Invoke(GetBatteryIsCharging());

    public static void UnRegisterBatteryStateCallback() { }

    public static bool IsGlobalPackage() => false;

    /// <summary>Sends what happened to the makers' statistics, which a desktop has none of.</summary>
    public static void ReportCustomEventData(int reportTarget, string name, int id, string? key, string? value) { }

    /// <summary>Told after every change of the language.</summary>
    public static void UpdateLanguage() { }

    /// <summary>A file that came with the program; none when it isn't there or is empty.</summary>
    public static byte[]? ReadBytesFromNative(string fileName) {
        string file = Path.Join(Folders.Shipped, fileName);
        byte[]? bytes = File.Exists(file) ? File.ReadAllBytes(file) : Asset.BuiltIn<TextAsset>(Path.GetFileNameWithoutExtension(fileName))?.Bytes;
        return bytes is { Length: > 0 } ? bytes : null;
    }
}

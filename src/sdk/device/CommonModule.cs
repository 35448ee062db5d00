/*
 * Serves functions by name: the caller gives the name and the parameters as text, and the override
 * for the wanted kind of result picks the work. Names that an override doesn't know go on to
 * SDKModule. Call returns nothing; changes of battery and network and the result of a trace come
 * later through Answer, while the other overrides return their result directly. Device facts come
 * from DeviceFacts and App, kept texts from the Plain or the Secrets store.
 */
using System.Globalization;
using Engine;
using ZkNetProbe;

namespace Zk;

/// <summary>The module that every platform has: facts about the device, texts that are kept, pages, and news of battery and network.</summary>
sealed class CommonModule() : SDKModule("CommonSDK") {
    readonly DeviceMonitors monitors = new();

    public override void Call(string function, string parameters) {
        switch (function) {
            case "saveUserDefaults": Save(PreferenceStore.Plain, parameters); break;
            case "securitySaveUserDefaults": Save(PreferenceStore.Secrets, parameters); break;
            case "openWebview": DesktopSDKBridge.OpenPage(SdkJson.ReadTexts(parameters).GetValueOrDefault("url") ?? ""); break;
            // The name given to Answer has to match the one that DeviceExtension registers and
            // compares, or the news finds no handler there. The same goes for the network below.
            case "registerBatteryMonitor": monitors.WatchBattery(data => Answer("OnBatteryStateChanged", data)); break;
            case "unRegisterBatteryMonitor": monitors.WatchBattery(null); break;
            case "registerNetworkMonitor": monitors.WatchNetwork(data => Answer("OnNetworkStateChanged", data)); break;
            case "unRegisterNetworkMonitor": monitors.WatchNetwork(null); break;
            case "executeTraceRoute": TraceRoute(SdkJson.ReadTexts(parameters)["host"] ?? ""); break;
            // Listed here so that they end quietly and don't go on to the base class like an
            // unknown name.
            case "enableLog" or "checkClearData": break;            // it has no log and no events of its own
            default: base.Call(function, parameters); break;
        }
    }

    public override bool CallBool(string function, string parameters) =>
        function == "isNetworkConnected" ? App.Network != NetworkKind.None : base.CallBool(function, parameters);

    public override int CallInt(string function, string parameters) => function switch {
        "getVersionCode" => DeviceFacts.VersionCode,
        "getCPUNum" => App.Device.ProcessorCount,
        _ => base.CallInt(function, parameters)
    };

    /// <summary>
    /// Numbers are written in the invariant culture, so a battery level of one half is "0.5" in any
    /// language. The network's state is its enum name in small letters, such as "wifi", and empty
    /// when there is no network.
    /// </summary>
    public override string? CallString(string function, string parameters) => function switch {
        "getUserDefaults" => Read(PreferenceStore.Plain, parameters),
        "securityGetUserDefaults" => Read(PreferenceStore.Secrets, parameters),
        "getModel" => DeviceFacts.Model,
        "getDeviceBrand" => DeviceFacts.Brand,
        "getCountry" => App.Device.Country,
        "getLanguage" => DeviceFacts.Language,
        "getAndroidId" or "getDistinctId" => DeviceFacts.InstallationId,
        "getInstallTime" => DeviceFacts.InstallTime,
        "getNetworkState" => DeviceFacts.Network == NetworkState.Unavailable ? "" : DeviceFacts.Network.ToString().ToLowerInvariant(),
        "getVersionName" => App.Options.Version,
        "getDeviceUA" => DeviceFacts.UserAgent,
        "getAdChannel" => Client.Content.LauncherConfig.ChannelName,
        "getCPUName" => App.Device.ProcessorType,
        "getPhysicalMemory" => App.Device.MemoryMegabytes.ToString(CultureInfo.InvariantCulture),
        "getAvailableMemory" => DeviceFacts.MemoryFree,
        "getDiskSize" => DeviceFacts.DiskSize,
        "getAvailableDiskSize" => DeviceFacts.DiskFree,
        "getDeviceOS" => App.Device.OperatingSystem,
        "getSdkVersion" => DeviceTools.GetZkSDKVersion(),
        "getBatteryLevel" => App.Battery.Level.ToString(CultureInfo.InvariantCulture),
        "executeTraceRoute" => TraceRoute(SdkJson.ReadTexts(parameters)),
        // Numbers of hardware and neighbours of a network would follow the player from program to program.
        "getSerial" or "getMacAddress" or "getWifiMac" or "getWifiSsid" or "getOaid" or "getOperatorName" or "getGooglePayCountry" => "",
        _ => base.CallString(function, parameters)
    };

    /// <summary>
    /// The caller goes on while the trace runs and gets the whole result as an answer named
    /// "executeTraceRoute". Only the host is passed; hops and timeout are left to TraceAsync.
    /// </summary>
    async void TraceRoute(string host) => Answer("executeTraceRoute", SdkJson.Write(await new EngineNetworkProbe().TraceAsync(host)));

    // Whoever asks this way waits for it. The work goes on elsewhere, or on the main thread it would wait for itself.
    static string TraceRoute(Dictionary<string, string?> asked) {
        var trace = Task.Run(() =>
            new EngineNetworkProbe().TraceAsync(asked["host"] ?? "", int.Parse(asked["maxHops"] ?? ""), int.Parse(asked["timeout"] ?? "")));
        // Blocks until the trace is done. The parameters are read inside the task, so a missing
        // key or a "maxHops" that isn't a whole number fails there, and GetResult throws that very
        // exception here, not wrapped in an AggregateException.
        var found = trace.GetAwaiter().GetResult();
        // Hops are numbered one lower than the probe has them: its hop 1 goes out as 0. The answer
        // that comes through Call has no such shift.
        return SdkJson.Write(found.hops.Select(static hop => new { hop_number = hop.hop_number - 1, ip = hop.address, RTT = hop.round_trip_times }));
    }

    static void Save(PreferenceStore store, string parameters) {
        var pair = SdkJson.ReadTexts(parameters);
        // Both keys must be in the JSON, or the indexer throws. A key that is null counts as the
        // empty text, while a value of null reaches the store as it is.
        store.Save(pair["key"] ?? "", pair["value"]);
    }

    static string? Read(PreferenceStore store, string parameters) {
        var question = SdkJson.ReadTexts(parameters);
        // The default counts only when the store gives null: a kept empty text wins over it.
        // "defaultValue" is therefore looked up, and has to be there, only in that case.
        return store.Get(question["key"] ?? "") ?? question["defaultValue"];
    }
}

using System.Collections.Concurrent;
using System.Globalization;
using System.Text.Json;
using Engine;

namespace Client.Content;

/// <summary>
/// Switches of the build, looked up by name. Later layers replace earlier ones: built-in values, the settings file of this build, its service addresses,
/// beside the program those of its release and those that somebody has written, what the delivery network sends, single keys of the launcher. Written on
/// the main thread.
/// </summary>
public static class LauncherConfig {
    const int ContentPort = 8123;
    const string SettingsName = "Tq5BuildSetting", ServicesName = "SdkEnv";

    public static readonly string DefaultIMAppId = "", DefaultGMEAppId = "";

    static readonly PerRun<Layers> layers = new(static () => new());

    static Layers Current => layers.Value;

    /// <summary>The player goes on with the content that is there.</summary>
    public static bool SkipUpdate;

    // ---- named switches ----

    public static string GameName => GetBuildConfig("GameCode");
    public static string ChannelName => GetBuildConfig("Channel");
    public static string ZoneName => GetBuildConfig("ZoneCode");

    /// <summary>Signs requests to the operators' service. Only a deployment's own settings file has it.</summary>
    public static string Token => GetBuildConfig("token");

    public static string SdkEnv => GetBuildConfig(ServicesName);
    public static string CrashSight => GetBuildConfig("crashsight");
    public static string P4Branch => GetBuildConfig("p4_branch");
    public static string CiUrl => GetBuildConfig("ci_url");

    /// <summary>The newest version on the delivery network, as "engine.game.patch".</summary>
    public static string VersionStr => GetBuildConfig("latest_version");

    /// <summary>Names the folder in which lists of the delivery network are kept.</summary>
    public static string BranchName => $"{ZoneName}_{ChannelName}";

    /// <summary>Every package came with the program.</summary>
    public static bool FullAssets => GetBuildConfig("full_assets", false);

    public static bool EnableUpdate => !SkipUpdate && GetBuildConfig("enable_update", true);
    public static bool EnableLocalLuaHotfix => GetBuildConfig("enable_local_luahotfix", false);
    public static bool UseGpm => GetBuildConfig("use_gpm", false);

    public static bool UseHttpDns => GetBuildConfig("use_http_dns", false);
    public static string HttpDnsRegionKey => GetBuildConfig("httpdns_region_key", "DEFAULT");
    public static bool HttpDnsEnableCacheIp => GetBuildConfig("httpdns_enable_cache_ip", true);
    public static bool HttpDnsEnableExpiredIp => GetBuildConfig("httpdns_enable_expired_ip", false);
    public static bool HttpDnsPreResolve => GetBuildConfig("httpdns_preresolve", false);

    public static string IMAppId => GetBuildConfig("im_app_id", DefaultIMAppId);
    public static string IMGroupIdPolicy => GetBuildConfig("im_group_id_policy", "community");
    public static bool UsePublicImGroupIds => IMGroupIdPolicy.Equals("public", StringComparison.OrdinalIgnoreCase);
    public static string GMEAppId => GetBuildConfig("gme_app_id", DefaultGMEAppId);

    /// <summary>The operators' service.</summary>
    public static string GMTUrl => GetBuildConfig("gmt_url");

    /// <summary>Where the delivery network says what is new; empty without a network.</summary>
    public static string ClientConfigUrl => CdnUrlManager.Instance.BuildConfigUrl.FirstOrDefault("");

    /// <summary>
    /// Where patches come from, with blanks between several servers: beside the town, unless somebody says otherwise. Empty for a game that is alone.
    /// </summary>
    public static string ContentServers =>
        GetBuildConfig("content_server") is { Length: > 0 } told ? told
        : GetBuildConfig("town_server") is { Length: > 0 } town ? $"https://{Split(town).Host}:{ContentPort}" : "";

    /// <summary>The parts of host:port, where the port may be missing.</summary>
    public static (string Host, string? Port) Split(string address) =>
        address.EndsWith(']') ? (address, null)
        : address.LastIndexOf(':') is var colon && colon < 0 ? (address, null)
        : address[0] != '[' && address.IndexOf(':') != colon ? ($"[{address}]", null)           // IPv6 alone
        : (address[..colon], address[(colon + 1)..]);

    public static string[] BigAreaList {
        get {
            string text = GetBuildConfig("bigarea_list");
            if (text.Length == 0) return [];
            try { return JsonSerializer.Deserialize<string[]>(text) ?? []; } catch (JsonException e) {
                AssetLogger.ReleaseLogError($"BigAreaList parse error: {e}");
                return [];
            }
        }
    }

    // ---- look-ups ----

    /// <summary>The empty text when the key is missing.</summary>
    public static string GetBuildConfig(string key) => Current.Effective.GetValueOrDefault(key, "");

    /// <summary>The given value when the key is missing or empty, or its text doesn't fit.</summary>
    public static T GetBuildConfig<T>(string key, T missing) where T : IParsable<T> =>
        GetBuildConfig(key) is { Length: > 0 } text && T.TryParse(text, CultureInfo.InvariantCulture, out var value) ? value : missing;

    /// <summary>What the files beside the program say. The delivery network can't change it.</summary>
    public static string GetOwnBuildConfig(string key) => Current.Own(key);

    /// <summary>Why what somebody has written beside the program doesn't hold, or a part of it; none when all is well.</summary>
    public static string? SettingsFault => Current.Fault;

    public static void UpdateBuildConfig(string key, string value) => Current.Effective[key] = value;

    /// <summary>Later look-ups give nothing, or the value that was asked for.</summary>
    public static void Clear() => Current.Effective.Clear();

    // ---- layers ----

    /// <summary>Gives every local key its local value again. Keys that only the network has stay.</summary>
    public static void LoadDefaultBuildConfig() => Current.TakeLocal();

    /// <summary>Reads the settings file that lies in the content, if there is one, and what stands beside the program.</summary>
    public static void LoadLocalBuildConfig() => Current.ReadSettings();

    /// <summary>Reads the addresses of services that lie in the content, if there are any.</summary>
    public static void LoadLocalSdkEnv() => Current.ReadServices();

    /// <summary>Takes over what the delivery network sent; false, and nothing changes, when that can't be read.</summary>
    public static bool SetBuildConfig(string remote) {
        var values = new Dictionary<string, string>();
        if (!TryParseRemoteBuildConfig(remote, values)) return false;
        foreach (var (key, value) in values) UpdateBuildConfig(key, value);
        return true;
    }

    /// <summary>The members of "client_config" within "data".</summary>
    public static bool TryParseRemoteBuildConfig(string text, Dictionary<string, string> values) {
        var document = new Dictionary<string, JsonElement>();
        if (!TryParseJsonToDict(text, document) || !document.TryGetValue("data", out var data) || data.ValueKind != JsonValueKind.Object
            || !data.TryGetProperty("client_config", out var config) || config.ValueKind != JsonValueKind.Object) return false;
        try {
            foreach (var member in config.EnumerateObject()) values[member.Name] = TextOf(member.Value);
            return true;
        } catch (InvalidOperationException e) {         // half a letter, such as "\ud800"
            Log.Error("Json解析失败：" + e.Message);
            return false;
        }
    }

    /// <summary>
    /// The members of an object as text; the texts of a list are joined by ";". What can't be read is in the log, with the file if there is one.
    /// </summary>
    public static bool TryParseJsonToDict(string text, Dictionary<string, string> values, string? file = null) {
        var members = new Dictionary<string, JsonElement>();
        if (!TryParseJsonToDict(text, members, file)) return false;
        Take(members, values);
        return true;
    }

    static void Take(Dictionary<string, JsonElement> members, Dictionary<string, string> values) {
        foreach (var (name, value) in members)
            values[name] = value.ValueKind == JsonValueKind.Array ? string.Join(';', value.EnumerateArray().Select(TextOf)) : TextOf(value);
    }

    /// <summary>The members of an object as they are.</summary>
    public static bool TryParseJsonToDict(string text, Dictionary<string, JsonElement> values, string? file = null) {
        try {
            using var json = Json.Parse(text, file);
            if (json.RootElement.ValueKind != JsonValueKind.Object) return false;
            foreach (var member in json.RootElement.EnumerateObject()) values[member.Name] = member.Value.Clone();
            return true;
        } catch (JsonException e) {
            Log.Error("Json解析失败：" + e.Message);
            return false;
        }
    }

    static string TextOf(JsonElement value) => value.ValueKind switch {
        JsonValueKind.Null => "",
        JsonValueKind.True => "True",
        JsonValueKind.False => "False",
        JsonValueKind.String => value.GetString()!,
        JsonValueKind.Array or JsonValueKind.Object => JsonSerializer.Serialize(value),      // without white space
        _ => value.GetRawText()
    };

    /// <summary>The settings of one run.</summary>
    sealed class Layers {
        public readonly ConcurrentDictionary<string, string> Effective = [];
        readonly Dictionary<string, string> local = new() {
            ["GameCode"] = "tq5", ["Channel"] = "channel_official", ["ZoneCode"] = "ResPipTest_PC",
            ["sdk_version"] = "v0.0.1", ["sdk_env"] = "ready", ["client_config"] = "", ["client_config_v4"] = "",
            ["bigarea_list"] = "[]", ["token"] = "", ["enable_dots"] = "true"
        };

        public Layers() {
            ReadServices();
            ReadSettings();
            TakeLocal();
        }

        public string? Fault { get; private set; }

        public string Own(string key) => local.GetValueOrDefault(key, "");

        public void TakeLocal() { foreach (var (key, value) in local) Effective[key] = value; }

        public void ReadSettings() {
            if (TextBeside(SettingsName) is { } text) TryParseJsonToDict(text, local, SettingsName + ".json");
            try {
                Take(ProgramSettings.ReadShipped(), local);
                var own = ProgramSettings.Read(ProgramSettings.Folder);
                Fault = string.Join('\n', ProgramSettings.Slips(own.Keys));
                if (Fault.Length == 0) Fault = null; else Log.Warning(Fault);
                Take(own, local);
            } catch (FormatException e) { Log.Error($"None of these settings hold: {Fault = e.Message}"); }
        }

        public void ReadServices() {
            if (TextBeside(ServicesName) is not { } text) return;
            local[ServicesName] = text;
            var services = new Dictionary<string, string>();
            bool isRead = TryParseJsonToDict(text, services, ServicesName + ".json");
            if (isRead && services.GetValueOrDefault("clientApiHost") is { Length: > 0 } host) local["gmt_url"] = "https://" + host;
        }

        static string? TextBeside(string name) {
            if (Folders.Shipped.Length == 0) return null;           // the engine has not started yet
            string file = Path.Combine(Folders.Shipped, name + ".json");
            try { return File.Exists(file) ? File.ReadAllText(file) : null; } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
                Log.Error($"{file}: {e.Message}");
                return null;
            }
        }
    }
}

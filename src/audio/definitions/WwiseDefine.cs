using System.Text;
using System.Text.Json;
using Client.Content;
using Engine;
using Vexmoor;

namespace AK;

/// <summary>What the sound project has, by name and by id. A name that isn't here makes no sound.</summary>
public static class WwiseDefine {
    const string FileName = "wwisedefine.json";

    public static readonly Dictionary<uint, WwiseBankObject> dataBanks = [];
    public static readonly Dictionary<string, uint> dataRevBanks = [];
    public static readonly Dictionary<uint, WwiseObject> dataEvents = [], dataDialogueEvents = [], dataGameParameters = [], dataAuxBuses = [];
    public static readonly Dictionary<string, uint> dataRevEvents = [], dataRevDialogueEvents = [], dataRevGameParameters = [], dataRevAuxBuses = [];
    public static readonly Dictionary<uint, WemInfo> dataWems = [];

    /// <summary>Events that are posted along with another one.</summary>
    public static readonly Dictionary<uint, uint[]> dataAfterEvents = [];

    // How the name of an event begins, and what follows it.
    static readonly (string Prefix, string After)[] s_AfterEventRules = [("AMB_", "Play_Amb")];

    /// <summary>Nothing is known: the game is a silent one, and nobody needs to miss its banks.</summary>
    internal static bool IsEmpty => dataBanks.Count == 0;

    /// <summary>Reads the shipped file. Calls back also when there is none; a broken one throws where the file arrives.</summary>
    public static void LoadDefine(Action? onDone) => NewResourceManager.Instance.AsyncLoadAsset(FileName, handle => {
        if (handle.Asset is string text) {
            Log.Info($"[WwiseDefine] {FileName} 加载成功, length={text.Length}");
            LoadDefineData(Encoding.UTF8.GetBytes(text));
        } else if (AssetMetaMapper.Instance.GetAssetMeta(FileName, false) == null)
            Log.Info($"[WwiseDefine] The content has no {FileName}: the game makes no sounds");
        else Log.Error($"[WwiseDefine] {FileName} 加载失败, Asset={handle.Asset?.GetType().Name ?? "null"}");
        onDone.Tell();
    });

    /// <summary>Takes the place of all that was known. Throws at the first fault.</summary>
    public static void LoadDefineData(ReadOnlyMemory<byte> bytes) {
        using var file = JsonDocument.Parse(bytes);
        var root = file.RootElement;
        Read(root, "Banks", dataBanks, dataRevBanks, static bank => new(TextOf(bank, "Name"), TextOf(bank, "Guid"), IdOf(bank, "Bank"), WemsOf(bank)));
        Read(root, "Events", dataEvents, dataRevEvents, ObjectOf);
        BuildAfterEvents();
        Read(root, "DialogueEvents", dataDialogueEvents, dataRevDialogueEvents, ObjectOf);
        Read(root, "GameParameters", dataGameParameters, dataRevGameParameters, ObjectOf);
        Read(root, "AuxBuses", dataAuxBuses, dataRevAuxBuses, ObjectOf);
        Read(root, "Wems", dataWems, null, WemOf);
    }

    public static void BuildAfterEvents() {
        dataAfterEvents.Clear();
        if (s_AfterEventRules.Length == 0) return;
        var rules = new List<(string Prefix, uint After)>();
        foreach (var (prefix, after) in s_AfterEventRules)
            if (dataRevEvents.TryGetValue(after, out uint id)) rules.Add((prefix, id));
            else GS_Debug.LogError("[WwiseDefine] 伴随事件规则配错：后置事件不存在 {0}", after);
        foreach (var (name, id) in dataRevEvents) {
            if (Array.Exists(s_AfterEventRules, rule => rule.After == name)) continue;
            uint[] after = [.. rules.Where(rule => name.StartsWith(rule.Prefix, StringComparison.Ordinal)).Select(static rule => rule.After).Distinct()];
            if (after.Length > 0) dataAfterEvents.Add(id, after);
        }
        GS_Debug.LogFormat(LogKind.Info, false, "[WwiseDefine] 伴随事件展开完成：{0} 个主事件有后置", dataAfterEvents.Count);
    }

    /// <summary>The bank that must be loaded before the event plays.</summary>
    internal static WwiseBankObject? BankOf(uint eventId) => dataEvents.TryGetValue(eventId, out var found) ? dataBanks.GetValueOrDefault(found.Bank) : null;

    // ---- reading ----

    static void Read<T>(JsonElement root, string member, Dictionary<uint, T> byId, Dictionary<string, uint>? byName, Func<JsonElement, T> make) {
        byId.Clear();
        byName?.Clear();
        if (!root.TryGetProperty(member, out var list)) return;
        foreach (var item in list.EnumerateArray()) {
            uint id = IdOf(item, "Id");
            byId.Add(id, make(item));
            byName?.Add(TextOf(item, "Name"), id);
        }
    }

    static WwiseObject ObjectOf(JsonElement item) => new(TextOf(item, "Name"), TextOf(item, "Guid"), IdOf(item, "Bank"));

    static WemInfo WemOf(JsonElement item) => new(IdOf(item, "Id"), TextOf(item, "Language"), TextOf(item, "ShortName"), TextOf(item, "Path"));

    static List<WemInfo>? WemsOf(JsonElement bank) =>
        bank.TryGetProperty("Media", out var media) && media.GetArrayLength() > 0 ? [.. media.EnumerateArray().Select(WemOf)] : null;

    static uint IdOf(JsonElement item, string key) => unchecked((uint)item.GetProperty(key).GetInt64());

    static string TextOf(JsonElement item, string key) => item.GetProperty(key).GetString() ?? throw new InvalidDataException($"{key} is null");
}

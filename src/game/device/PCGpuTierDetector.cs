/*
 * Gives a PC's graphics processor a tier that is computed once and then kept. Initialize reads the
 * table of name patterns and should run before DetectTier, which otherwise rates by figures and
 * keeps that result. DetectTier looks the name up, falls back on a score from memory, cores and
 * texture size when no pattern fits, and lets the rest of the machine lower the outcome.
 * ResetCache drops the kept tier but not the table.
 */
using System.Text.Json;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Vexmoor;

namespace Client.Game;

/// <summary>A known graphics processor, or a family of them.</summary>
public readonly record struct GpuEntry(string Vendor, string Pattern, int Tier, int ExpectedVram);

/// <summary>Rates the graphics processor of a PC, by a table of names or by its figures.</summary>
public static class PCGpuTierDetector {
    /// <summary>
    /// NotFound marks both a failed lookup and an empty cache, since 0 is a real tier.
    /// </summary>
    const int TIER_MIN = 2, TIER_MAX = 4, INTEGRATED_GPU_VRAM_MAX = 512, NotFound = -1;
    const float VRAM_VALIDATE_RATIO = 0.5f;
    const string DATABASE_FILENAME = "PCGPUInfoData.json";

    static List<GpuEntry>? s_tDatabase;
    static int s_iCachedTier = NotFound;
    static bool s_bInitialized;

    /// <summary>Reads the table. Phones are not rated.</summary>
    public static void Initialize() {
        if (s_bInitialized || App.Device.IsPhone) return;
        // Set before loading, so a missing or broken table is not tried again.
        s_bInitialized = true;
        _loadDatabase();
    }

    /// <summary>0 for a phone and for a processor that draws without a graphics chip, else 2 to 4.</summary>
    public static int DetectTier() {
        var device = App.Device;
        // Comes before the cache and is not stored in it, so these conditions are looked at on
        // every call.
        if (device.IsPhone || !Gpu.IsPresent || Gpu.SaveWork) return 0;
        if (s_iCachedTier >= 0) return s_iCachedTier;
        int vram = device.GraphicsMegabytes, cores = device.ProcessorCount, ram = device.MemoryMegabytes;
        int tier = _databaseLookup(device.GraphicsName, vram);
        // The last argument is 4 only when textures may be larger than 16384, which earns one more
        // point in the score.
        if (tier == NotFound) tier = _heuristicScore(vram, cores, ram, Gpu.Limit(GpuLimit.TextureSize) > 16384 ? 4 : 3);
        // The limits apply to a tier from the table as well as to a scored one.
        return s_iCachedTier = _applyConstraints(tier, device.GraphicsName, vram, cores, ram);
    }

    public static void ResetCache() => s_iCachedTier = NotFound;

    public static string GetTierName(int iTier) => iTier switch {
        0 => "Poor",
        1 => "Low",
        2 => "Normal",
        3 => "High",
        4 => "Extreme",
        _ => $"Unknown({iTier})"
    };

    // ---- the table ----

    static void _loadDatabase() {
        // Built-in assets are asked for by name without extension. If there is none, the table
        // stays null and every lookup fails.
        if (Asset.BuiltIn<TextAsset>(Path.GetFileNameWithoutExtension(DATABASE_FILENAME)) is { } file) _parseDatabase(file.Text);
        else GS_Debug.LogWarning("[PCGpuTierDetector] Database file not found: {0}", DATABASE_FILENAME);
    }

    /// <summary>
    /// Starts a new list, so a second call replaces the table. Bad input is logged, not thrown: an
    /// entry that is not an object ends the reading, but those read before it remain.
    /// </summary>
    internal static void _parseDatabase(string kJsonStr) {
        s_tDatabase = [];
        try {
            using var json = Json.Parse(kJsonStr, DATABASE_FILENAME);
            if (!json.RootElement.TryGetProperty("PCGPUInfo", out var entries))
                GS_Debug.LogError("[PCGpuTierDetector] Invalid database format: missing PCGPUInfo key");
            else if (entries.ValueKind != JsonValueKind.Array) GS_Debug.LogError("[PCGpuTierDetector] Invalid database format: missing array bracket");
            else foreach (var entry in entries.EnumerateArray()) if (_parseEntry(entry) is { } known) s_tDatabase.Add(known);
        } catch (Exception e) when (e is JsonException or InvalidOperationException) {
            GS_Debug.LogError("[PCGpuTierDetector] Invalid database format: {0}", e.Message);
        }
    }

    /// <summary>
    /// An entry without a pattern or a tier is dropped. A missing vendor is accepted, and a missing
    /// memory size becomes -1, which turns off the memory check in the lookup.
    /// </summary>
    static GpuEntry? _parseEntry(JsonElement entry) {
        var known = new GpuEntry(Text("Vendor"), Text("Pattern"), Number("Tier"), Number("VRAM_MB"));
        return known.Tier < 0 || known.Pattern.Length == 0 ? null : known;

        string Text(string key) => entry.TryGetProperty(key, out var value) && value.ValueKind == JsonValueKind.String ? value.GetString()! : "";
        // Fractions are cut off, so 2.9 gives 2; a number written as a string counts as missing.
        int Number(string key) => entry.TryGetProperty(key, out var value) && value.ValueKind == JsonValueKind.Number ? (int)value.GetDouble() : -1;
    }

    /// <summary>The longest pattern that the name contains decides; -1 without one.</summary>
    internal static int _databaseLookup(string kGpuName, int iActualVram) {
        if (kGpuName.Length == 0 || s_tDatabase == null) return NotFound;
        // A longer pattern is the more specific one: the name "X 10 S" fits both "X 10" and "X 10
        // S", and the second wins wherever it stands. Of two with equal length the earlier stays,
        // because only a longer one replaces it.
        GpuEntry? best = null;
        foreach (var entry in s_tDatabase)
            if (kGpuName.Contains(entry.Pattern, StringComparison.OrdinalIgnoreCase) && entry.Pattern.Length > (best?.Pattern.Length ?? 0)) best = entry;
        if (best is not { } match) return NotFound;
        int tier = match.Tier;
        // Less than half the expected memory suggests a weaker variant under the same name: 3000
        // of 8000 MB is 0.375, so tier 4 becomes 3. Exactly half passes, and an unknown size on
        // either side skips the check.
        if (iActualVram > 0 && match.ExpectedVram > 0 && (float)iActualVram / match.ExpectedVram is var ratio and < VRAM_VALIDATE_RATIO) {
            tier = Math.Max(match.Tier - 1, TIER_MIN);
            GS_Debug.Log("[PCGpuTierDetector] VRAM validation: actual={0}mb expected={1}mb ratio={2:P0} < threshold, downgrade tier {3}->{4}",
                iActualVram, match.ExpectedVram, ratio, match.Tier, tier);
        }
        GS_Debug.Log("[PCGpuTierDetector] DB Match: pattern=\"{0}\" tier={1} (vram validated)", match.Pattern, tier);
        return tier;
    }

    // ---- figures ----

    internal static int _heuristicScore(int iVramMB, int iCpuCores, int iRamMB, int iEngineTier) {
        // At most 6 points. Two points raise the tier by one: 0 or 1 gives 2, 2 or 3 gives 3, and
        // 4 or more gives 4. For example, 8192 MB of graphics memory, 12 cores and 16384 MB of RAM
        // make 3 points, hence tier 3.
        int score = (iVramMB >= 16384 ? 3 : iVramMB >= 8192 ? 1 : 0) + (iCpuCores >= 12 ? 1 : 0) + (iRamMB >= 16384 ? 1 : 0) + (iEngineTier > 3 ? 1 : 0);
        int tier = Math.Min(TIER_MIN + score / 2, TIER_MAX);
        GS_Debug.Log("[PCGpuTierDetector] Heuristic: vram={0} cpu={1} ram={2} engineTier={3} score={4} -> tier={5}",
            iVramMB, iCpuCores, iRamMB, iEngineTier, score, tier);
        return tier;
    }

    /// <summary>What the rest of the machine allows.</summary>
    internal static int _applyConstraints(int iTier, string kGpuName, int iVramMB, int iCpuCores, int iRamMB) {
        // Each cap can only lower the tier, so the strictest one decides. Tier 4 with 12000 MB of
        // RAM falls to 3, and with 3000 MB of graphics memory on to 2. Graphics memory of 0 counts
        // as unknown and caps nothing.
        bool isIntegrated = _isIntegratedGpu(kGpuName, iVramMB);
        if (isIntegrated) Cap(TIER_MIN, "integrated GPU cap tier {0}->{1}");
        else if (iRamMB < 8192) Cap(TIER_MIN, $"RAM {iRamMB}MB < 8GB cap tier {{0}}->{{1}}");
        else if (iRamMB < 16384) Cap(3, $"RAM {iRamMB}MB < 16GB cap tier {{0}}->{{1}}");
        if (iCpuCores < 4) Cap(TIER_MIN, $"CPU {iCpuCores}cores < 4 cap tier {{0}}->{{1}}");
        else if (iCpuCores < 8) Cap(3, $"CPU {iCpuCores}cores < 8 cap tier {{0}}->{{1}}");
        if (!isIntegrated && iVramMB is > 0 and < 4096) Cap(TIER_MIN, $"VRAM {iVramMB}MB < 4GB cap tier {{0}}->{{1}}");
        else if (!isIntegrated && iVramMB is > 0 and < 6144) Cap(3, $"VRAM {iVramMB}MB < 6GB cap tier {{0}}->{{1}}");
        return iTier;

        // The text is a format string for the logger, which is why the interpolated ones above
        // double their braces. It is logged before the assignment so that both the old and the new
        // tier appear.
        void Cap(int highest, string why) {
            if (iTier <= highest) return;
            GS_Debug.Log("[PCGpuTierDetector] Constraint: " + why, iTier, highest);
            iTier = highest;
        }
    }

    /// <summary>
    /// One matching name is enough, or a small amount of memory under any name. The two exclusions
    /// belong only to the test they follow, since &amp;&amp; binds tighter than ||. An empty name
    /// is never integrated, whatever its memory.
    /// </summary>
    internal static bool _isIntegratedGpu(string kGpuName, int iVramMB) {
        if (kGpuName.Length == 0) return false;
        bool Has(string part) => kGpuName.Contains(part, StringComparison.OrdinalIgnoreCase);
        return Has("UHD") || Has("IRIS") || Has("HD GRAPHICS") || Has("INTEL(R) GRAPHICS")
            || Has("RADEON GRAPHICS") && !Has("RX ") && !Has("RADEON R") || iVramMB is >= 1 and <= INTEGRATED_GPU_VRAM_MAX;
    }
}

/*
 * Keeps the latest status of each requested asset under its name, and a second map that leads from
 * a hash key back to that name. A request enters by AssetReqStart, may get its key from
 * SetAssetHashKey, and then changes status through UpdateAssetReqStatus, which accepts either the
 * name or the key. GetAssetRequestCount tallies the statuses, but only at some of its calls.
 */
using System.Collections.Concurrent;
using Engine;

namespace Client.Game;

/// <summary>Where a request for an asset stands.</summary>
public enum AssetQuestStatus { Start, Loading, Error, Finished }

/// <summary>Counts requests for assets by where they stand; any thread.</summary>
public static class AssetRequestStatistic {
    const int Sampling = 100;

    /// <summary>
    /// Leads from a hash key to the asset's name; until a key is set, the name stands as its own
    /// key.
    /// </summary>
    static readonly ConcurrentDictionary<string, string> _assetNameDic = new();
    static readonly ConcurrentDictionary<string, AssetQuestStatus> _assetStatusDic = new();
    static int frequency;

    public static void AssetReqStart(string assetName) {
        _assetStatusDic[assetName] = AssetQuestStatus.Start;
        _assetNameDic[assetName] = assetName;
    }

    public static void SetAssetHashKey(string assetName, string hashKey) {
        // The key goes in before the name's own entry goes out, so a lookup by one of the two
        // works at any moment. If both are equal, that single entry must stay.
        _assetNameDic[hashKey] = assetName;
        if (hashKey != assetName) _assetNameDic.TryRemove(assetName, out _);
    }

    public static void UpdateAssetReqStatus(AssetQuestStatus status, string? assetName, string? hashKey) {
        if (string.IsNullOrEmpty(assetName)) {
            if (string.IsNullOrEmpty(hashKey)) { Log.Error($"UpdateAssetReqStatus err: assetName={assetName}, hashKey={hashKey}, status={status}"); return; }
            if (!_assetNameDic.TryGetValue(hashKey, out assetName)) {
                Log.Error($"UpdateAssetReqStatus err: hashKey not found, hashKey={hashKey}, status={status}");
                return;
            }
        }
        _assetStatusDic[assetName] = status;
    }

    public static void AssetReqFinish(string assetName, string hashKey) { }

    /// <summary>Counts at every hundredth call; the others give zeros.</summary>
    public static void GetAssetRequestCount(out int start, out int loading, out int error, out int finish) {
        start = loading = error = finish = 0;
        if (Interlocked.Increment(ref frequency) < Sampling) return;
        Interlocked.Exchange(ref frequency, 0);
        foreach (var status in _assetStatusDic.Values)
            switch (status) {
                case AssetQuestStatus.Start: start++; break;
                case AssetQuestStatus.Loading: loading++; break;
                case AssetQuestStatus.Error: error++; break;
                case AssetQuestStatus.Finished: finish++; break;
            }
    }
}

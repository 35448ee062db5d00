using System.Text.Json;
using Zk.Fennix;

namespace Zk;

/// <summary>Asks the servers in which region the player is.</summary>
public static class RegionManager {
    const string TAG = "RegionManager";
    const int RetryCount = 3;

    static string? _regionCode;
    static int _reTryCount, _retryDelayTime;
    static bool _hasCheckNetWork;

    /// <summary>The first failure counts for nothing; later ones are tried again, a little later each time.</summary>
    public static void InitRegionCode() => HttpUtils.DoGet(Router.GetRegionCodeUrl, static answer => {
        if (answer.Code == ResultCode.SUCCESS) {
            try { _regionCode = SdkJson.ReadTexts(answer.Data ?? "")["data"]; } catch (Exception e) when (e is JsonException or KeyNotFoundException) {
                Log.I(TAG, "get region code error: " + e.Message);
                return;
            }
            Log.I(TAG, "_regionCode = " + _regionCode);
            return;
        }
        Log.I(TAG, $"InitRegionCode error _reTryCount: {_reTryCount}");
        if (_hasCheckNetWork) {
            if (_reTryCount > RetryCount) return;
            CoroutineRunner.RunOnMainThread(InitRegionCode, _retryDelayTime++);
        }
        _hasCheckNetWork = true;
        _reTryCount++;
    });
}

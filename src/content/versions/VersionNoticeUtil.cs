using Engine;

namespace Vexmoor;

/// <summary>Notices of the publisher. There is none without its servers.</summary>
public static class VersionNoticeUtil {
    /// <summary>The callback never comes.</summary>
    public static void ShowNoticeList(string language, int noticeType, Action<string>? callback) => Log.Info("[RecoveryOffline] Ignored unavailable publisher notice list.");
}

using Version;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Content;

/// <summary>The servers that content comes from, in the order they are tried. Main thread, or one download at a time.</summary>
public class CdnNetManager : Singleton<CdnNetManager> {
    public const int MaxRetry = 3;

    readonly List<string> m_CndURL = [];
    int m_urlIndex, m_retry;                            // the present one; finished rounds
    string? internalUrl, m_MainVerUrl, m_CurVerUrl, m_PlatformCdnUrl;

    /// <summary>Where to go when none of the list answers; a setting of the build.</summary>
    static string InternalCdn => LauncherConfig.GetBuildConfig("internal_cdn");

    /// <summary>Each gets the path of the zone.</summary>
    public void SetConnectCdnUrl(List<string>? urls) {
        m_CndURL.Clear();
        foreach (string url in urls ?? []) m_CndURL.Add($"{url}/{MappingServerManager.Instance.GetCdnMapPath()}");
        m_urlIndex = m_retry = 0;
        m_MainVerUrl = m_CurVerUrl = m_PlatformCdnUrl = null;
    }

    public string GetReachableCdnUrl() {
        if (m_urlIndex < m_CndURL.Count) return m_CndURL[m_urlIndex];
        if (m_CndURL.Count > 0 && InternalCdn.Length == 0) return m_CndURL[0];          // it may answer again
        if (internalUrl == null && MappingServerManager.Instance.GetCdnMapPath().Length == 0)
            GS_Debug.LogError("CdnNetManager GetReachableCdnUrl mapPath is null");
        return internalUrl ??= InternalCdn + "/seaTest";
    }

    public string GetPlatformCdnUrl() => m_PlatformCdnUrl ??= $"{GetReachableCdnUrl()}/{AppConst.OSPlatform}";
    public string GetMainVersionDownUrl() => m_MainVerUrl ??= $"{GetPlatformCdnUrl()}/{VersionManager.Instance.localAppVersion.GetMainVersion()}";
    public string GetCurVersionDownUrl() => m_CurVerUrl ??= $"{GetPlatformCdnUrl()}/{VersionManager.Instance.localAppVersion.GetShowVersion()}";

    /// <summary>The present server does not answer: the next one is tried. True when all have failed in every round.</summary>
    public bool OnNetUnReachable() {
        if (m_urlIndex < m_CndURL.Count) ReportEventUtil.OnCdnNetReachError(m_urlIndex, m_retry, m_CndURL[m_urlIndex]);
        m_urlIndex++;
        m_MainVerUrl = m_CurVerUrl = m_PlatformCdnUrl = null;
        if (m_urlIndex < m_CndURL.Count) return false;
        if (m_retry >= MaxRetry) {
            GS_Debug.LogError("CdnNetManager On all cdn change NetUnReachable");
            ReportEventUtil.OnCdnAllNetReachError();
            m_retry = 0;
            return true;
        }
        m_urlIndex = 0;
        m_retry++;
        return false;
    }

    public bool CheckCndUrlReachable() => true;
    public void CheckCdnBandwidth() { }
    public void CheckCdnUrlTs() { }
}

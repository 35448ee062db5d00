using System.Collections;
using System.Globalization;
using System.Text;

namespace Vexmoor.Tidecore;

/// <summary>Asks the delivery network which version there is, and where.</summary>
public sealed class TidecoreLoadClientConfigWork() : BaseTidecoreWork("LoadClientConfig") {
    public override IEnumerator Execute(TidecoreContext context) {
        LogInfo($"DownloadClientConfig: UseHttpDns={TidecoreRequestUtils.UseHttpDns}, "
            + $"delegateSet={TidecoreRequestUtils.HasHttpDnsDelegate}, via={TidecoreRequestUtils.PathName}");
        byte[]? body = null;
        yield return TidecoreRequestUtils.DownloadBytesCoroutine(HotUpdateConfig.BuildConfigUrl, (_, bytes) => body = bytes, 10_000, 3, null);
        if (body is not { Length: > 0 }) Fail("ClientConfig下载失败");
        else if (DecodeBase64Text(body) is not { } text) Fail("ClientConfig base64 解码失败");
        else if (!HotUpdateConfig.SetBuildConfig(text)) Fail("ClientConfig解析BuildConfig失败");
        else if ((context.HotUpdateUrl = HotUpdateConfig.GetBuildConfig("csharp_hotfix_url_list")).Length == 0)
            SetFailed(TidecoreErrorCode.ClientConfigParamError, TidecoreErrorHandler.RestartPipeline, "csharp_hotfix_url_list is empty");
        else {
            string version = HotUpdateConfig.GetBuildConfig("csharp_hotfix_ver");
            if (!uint.TryParse(version, NumberStyles.None, CultureInfo.InvariantCulture, out context.HotUpdateVersion))
                LogError($"Failed to parse csharp_hotfix_ver: {version}, will fallback to 0");
            LogInfo($"ClientConfig loaded: HotUpdateVersion={context.HotUpdateVersion}, sourceCount={context.GetHotUpdateUrls().Count}");
        }

        void Fail(string message) => SetFailed(TidecoreErrorCode.ClientConfigFetchFailed, TidecoreErrorHandler.RestartPipeline, message);
    }

    public static string? DecodeBase64Text(byte[] bytes) {
        try { return Encoding.UTF8.GetString(Convert.FromBase64String(Encoding.UTF8.GetString(bytes))); } catch (FormatException e) {
            TidecoreLogger.LogError("[TidecoreLoadHotUpdateWork] DecodeBase64Text error: " + e.Message);
            return null;
        }
    }
}

/*
 * Requests go out one at a time, in the order of the list, and a new round starts after a pause
 * when the whole list has failed. DownloadBytesCoroutine does this work, and the text variant only
 * passes its result through HttpDnsRequest.DecodeText on the way to the caller. Nothing happens,
 * not even the check for an empty list, until the returned enumerator is run.
 */
using System.Collections;
using System.Text;
using Engine;
using Engine.Net;

namespace Client.Content;

/// <summary>Asks a list of addresses in rounds, until one answers. The callback runs once, on the main thread.</summary>
public static class Tq5WebRequest {
    const string Tag = "[Tq5WebRequest]";

    /// <summary>The limit counts in whole seconds: below a thousand milliseconds there is none.</summary>
    public static IEnumerator DownloadBytesCoroutine(
        IReadOnlyList<string>? urls, Action<bool, byte[]?> onComplete, int timeout = HttpDnsRequest.DefaultTimeout, int retryCount = 3,
        Dictionary<string, string>? headers = null, Dictionary<string, string>? body = null, float pause = 0.3f) {
        if (urls is not { Count: > 0 }) {
            AssetLogger.ReleaseLogError($"{Tag} URL list is empty");
            onComplete(false, null);
            yield break;
        }
        byte[]? form = CreateUploadHandler(body);
        for (int round = 1; round <= retryCount; round++) {
            for (int i = 0; i < urls.Count; i++) {
                // Whole division drops the rest: 1999 gives 1 second. The request is disposed at
                // the end of each pass, on success only after the callback has returned.
                using var request = new WebRequest(urls[i]) { Body = form, TimeoutSeconds = timeout / 1000 };
                if (form != null) request.SetHeader("Content-Type", "application/x-www-form-urlencoded");
                foreach (var (name, value) in headers ?? []) request.SetHeader(name, value);
                request.Send();
                yield return request;
                if (request.Succeeded) {
                    // A success without a body becomes an empty array, so null comes only with
                    // failure.
                    onComplete(true, request.Bytes ?? []);
                    yield break;
                }
                AssetLogger.ReleaseLogWarning($"{Tag} URL[{i}] path:{HttpDnsRequest.PathOf(urls[i])} failed: {request.Error}, trying next URL");
            }
            // No pause follows the last round: three rounds wait twice, 0.6 seconds by default.
            // With a retryCount of 0 nothing is sent and failure is reported at once.
            if (round == retryCount) break;
            AssetLogger.ReleaseLogWarning($"{Tag} All {urls.Count} URLs failed in round {round}, waiting {pause * 1000:0}ms before retry");
            yield return Wait.RealSeconds(pause);
        }
        AssetLogger.ReleaseLogError($"{Tag} All {urls.Count} URLs failed after {retryCount} retry rounds");
        onComplete(false, null);
    }

    public static IEnumerator DownloadTextCoroutine(
        IReadOnlyList<string>? urls, Action<bool, string?> onComplete, int timeout = HttpDnsRequest.DefaultTimeout, int retryCount = 3,
        Dictionary<string, string>? headers = null, Dictionary<string, string>? body = null) =>
        DownloadBytesCoroutine(urls, (success, data) => HttpDnsRequest.DecodeText(Tag, success, data, onComplete), timeout, retryCount, headers, body);

    /// <summary>The fields of a form; none when there are none.</summary>
    public static byte[]? CreateUploadHandler(Dictionary<string, string>? body) =>
        body is not { Count: > 0 } ? null :
            Encoding.ASCII.GetBytes(string.Join('&', body.Select(static field => $"{Encoded(field.Key)}={Encoded(field.Value)}")));

    /// <summary>
    /// Escaping leaves only ASCII, so the ASCII bytes above lose nothing. A plus in the text is
    /// already %2B before spaces are turned into plus signs: "a b+c" becomes "a+b%2Bc".
    /// </summary>
    static string Encoded(string text) => Uri.EscapeDataString(text).Replace("%20", "+", StringComparison.Ordinal);
}

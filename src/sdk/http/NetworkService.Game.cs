using System.Text;
using Client.Base;
using Engine;

namespace Zk;

// Requests of the game itself: they say nothing of the player, have no second attempt, and tell how long they took.
public sealed partial class NetworkService {
    public void GetFromGame(string url, Action<GameHttpAsyncResult>? callback,
        Dictionary<string, string>? additionalHeader = null, bool isNeedHttpDns = false, HttpRequestMessage? httpRequestMessage = null) =>
        SendFromGame(new(url, new(additionalHeader ?? [])), callback, isNeedHttpDns,
            (host, address, header) => HttpDnsClient.GetWithIpAsync(host, address, header, false, httpRequestMessage));

    /// <summary>Sends a form, as it is given.</summary>
    public void PostFromGame(string url, Action<GameHttpAsyncResult>? callback, Dictionary<string, string>? body,
        Dictionary<string, string>? additionalHeader = null, bool isNeedHttpDns = false, HttpRequestMessage? httpRequestMessage = null) =>
        SendFromGame(new(url, new(additionalHeader ?? []), FormText(body ?? [], static value => value)),
            callback, isNeedHttpDns,
            (host, address, header) => HttpDnsClient.PostWithIpAsync(host, address, body ?? [], header, false, httpRequestMessage));

    /// <summary>Only by the look-up of names; none where that is not in use. The answer is the callback's to read and to release.</summary>
    public void GetFromGameWithHttpDns(string url, Action<HttpResponseMessage?>? callback,
        Dictionary<string, string>? additionalHeader = null, HttpRequestMessage? httpRequestMessage = null, CancellationToken cancellationToken = default) =>
        SendFromGame(url, callback,
            (host, address) => HttpDnsClient.GetHttpResponseMessageWithIpAsync(host, address, additionalHeader, false, httpRequestMessage, cancellationToken));

    /// <summary>The same for a form.</summary>
    public void PostFromGameWithHttpDns(string url, Action<HttpResponseMessage?>? callback,
        Dictionary<string, string>? body, Dictionary<string, string>? additionalHeader = null,
        HttpRequestMessage? httpRequestMessage = null, CancellationToken cancellationToken = default) =>
        SendFromGame(url, callback, (host, address) =>
            HttpDnsClient.PostHttpResponseMessageWithIpAsync(host, address, body ?? [], additionalHeader, false, httpRequestMessage, cancellationToken));

    static void SendFromGame(Question question, Action<GameHttpAsyncResult>? callback, bool isNeedHttpDns,
        Func<string, string, Dictionary<string, string>, Task<AsyncResult>> byAddress) {
        long startTime = DateTool.CurrentMilliSeconds();
        if (!question.CanBeSent || isNeedHttpDns && IsRefused()) callback.Answer(new());
        else if (isNeedHttpDns) WithAddress(question.Url, async (host, address) => {
            var answer = await byAddress(host, address, question.Header);
            ReportHttpStatus(startTime, question.Url, answer, dataSource: GameHttpAsyncResult.Source);
            Deliver(answer, answer.Code, answer.Code == ResultCode.ERROR ? 0 : Encoding.UTF8.GetByteCount(answer.Data ?? ""));
        });
        else SendByUrl(question, (request, isOk) => {
            var answer = isOk ? new(request.Status, question.Body == null ? "success" : "", request.Text) : Failure(request);
            Deliver(answer, request.Status, isOk ? request.Bytes?.Length ?? 0 : 0);
        }, GameHttpAsyncResult.Source);

        void Deliver(AsyncResult result, long code, long size) => callback.Tell(new() {
            Result = result, Code = code, Size = size, Url = CutUrlParam(question.Url),
            DataSource = GameHttpAsyncResult.Source, DataType = "http",
            CostTime = DateTool.CurrentMilliSeconds() - startTime
        });
    }

    static void SendFromGame(string url, Action<HttpResponseMessage?>? callback, Func<string, string, Task<HttpResponseMessage?>> send) {
        if (!IsWebAddress(url) || IsRefused()) callback.Answer(null);
        else WithAddress(url, async (host, address) => {
            long startTime = DateTool.CurrentMilliSeconds();
            var answer = await send(host, address);
            ReportHttpStatus(startTime, url, answer, dataSource: GameHttpAsyncResult.Source);
            if (callback == null) answer?.Dispose(); else callback.Tell(answer);
        });
    }
}

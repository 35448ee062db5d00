using System.Collections;
using System.Security.Cryptography;
using System.Text;
using Engine.Scenes;
using Vexmoor.Base;

namespace Client.Net;

/// <summary>Asks a server by an address of its own choice; none when it can't.</summary>
public delegate Task<HttpResponseMessage?> HttpdnsGetTaskDelegate(string url, HttpRequestMessage request, CancellationToken cancel);

/// <summary>The same for what is sent.</summary>
public delegate Task<HttpResponseMessage?> HttpdnsPostTaskDelegate(string url, HttpRequestMessage request, CancellationToken cancel);

/// <summary>
/// The game's own web requests: list of servers, notices, pictures, login ticket. Of those that get and of those that post, one
/// runs at a time, in the order they came. Main thread.
/// </summary>
public sealed partial class HttpNetworkManager : SingletonBehaviour<HttpNetworkManager> {
    /// <summary>Kinds of requests.</summary>
    public enum RequestType { GET = 1, POST = 2 }

    public int DefaultTimeout = 10, DefaultHttpDnsTimeout = 10000, DefaultReadContentTimeout = 10000, retryCount = 3;

    readonly Dictionary<string, Action<HttpData>> kCallBackMap = [];
    readonly Queue<HttpData> m_queHttpGet = new(), m_queHttpPost = new();
    HttpdnsGetTaskDelegate? _httpdnsGetTask;
    HttpdnsPostTaskDelegate? _httpdnsPostTask;
    bool _bEnableHttpDns;
    Routine? HttpGetCoroutine, HttpPostCoroutine;

    public void Init(bool bEnableHttpDns, HttpdnsGetTaskDelegate? httpDnsGetTask, HttpdnsPostTaskDelegate? httpDnsPostTask) =>
        (_bEnableHttpDns, _httpdnsGetTask, _httpdnsPostTask) = (bEnableHttpDns, httpDnsGetTask, httpDnsPostTask);

    public void SetHttpdnsGetTask(HttpdnsGetTaskDelegate? d) => _httpdnsGetTask = d;
    public void SetHttpdnsPostTask(HttpdnsPostTaskDelegate? d) => _httpdnsPostTask = d;
    public void EnableHttpDns(bool b) => _bEnableHttpDns = b;

    internal bool UsesHttpDns => _bEnableHttpDns;

    /// <summary>Who is called for answers to requests with this key. Requests that wait already keep theirs, unless there is none any more.</summary>
    public void SetAction(Action<HttpData>? callBack, string sCallbackKey) {
        if (callBack != null) kCallBackMap[sCallbackKey] = callBack;
        else if (kCallBackMap.Remove(sCallbackKey))
            foreach (var data in callbacks.Keys.Where(d => d.CallBackKey == sCallbackKey).ToList()) callbacks[data] = static _ => { };
    }

    public void Get(string path, string funcID, string callbackKey) => QueueGet(path, null, null, funcID, callbackKey, false);

    public void GetWithParams(string path, Dictionary<string, string>? addtionHeader, Dictionary<string, string>? body, string funcID, string callbackKey) =>
        QueueGet(path, addtionHeader, body, funcID, callbackKey, false);

    public void GetBytes(string path, Dictionary<string, string>? addtionHeader, Dictionary<string, string>? body, string funcID, string callbackKey) =>
        QueueGet(path, addtionHeader, body, funcID, callbackKey, true);

    public void Post(string path, Dictionary<string, string>? addtionHeader, string? data, string funcID, string callbackKey) {
        if (Queue(m_queHttpPost, new(funcID, m_queHttpPost.Count, path, callbackKey, data, addtionHeader, null, false)))
            ActionHttpPost(path, addtionHeader, data);
    }

    void QueueGet(string path, Dictionary<string, string>? header, Dictionary<string, string>? body, string funcID, string callbackKey, bool isBytes) {
        if (Queue(m_queHttpGet, new(funcID, m_queHttpGet.Count, path, callbackKey, "", header, body, isBytes))) ActionHttpGet(path, header, body, isBytes);
    }

    /// <summary>Serves the first request that gets something.</summary>
    public void ActionHttpGet(string path, Dictionary<string, string>? addtionHeader, Dictionary<string, string>? body, bool isBytes) {
        if (RecoveryServerListAdapter.TryGetResponse(path, out string? answer)) {
            HttpGetCoroutine = StartRoutine(CompleteRecoveryGet(path, isBytes, true, answer));
            return;
        }
        HttpGetCoroutine?.Stop();
        HttpGetCoroutine = StartRoutine(Guarded(Begin, Refuse));

        IEnumerator Begin() => !RecoveryServerListAdapter.IsAllowedNetworkGet(path, isBytes) ? Refuse()
            : RegionalBootstrap.WrapLogin(GetHttp(path, addtionHeader, body, isBytes));
        IEnumerator Refuse() => CompleteRecoveryGet(path, isBytes, false, null);
    }

    /// <summary>Serves the first request that posts something. None goes to the network.</summary>
    public void ActionHttpPost(string path, Dictionary<string, string>? addtionHeader, string? data) {
        HttpPostCoroutine?.Stop();
        HttpPostCoroutine = StartRoutine(CompleteRecoveryPost(path, RecoveryServerListAdapter.TryGetResponse(path, out string? answer), answer));
    }

    /// <summary>MD5 of a text, in upper-case hexadecimal.</summary>
    public static string GetSign(string s) => Convert.ToHexString(MD5.HashData(Encoding.UTF8.GetBytes(s)));

    /// <summary>The address with these names and values behind it.</summary>
    public static string FormatGetUrl(string url, Dictionary<string, string>? queryParams) =>
        queryParams is not { Count: > 0 } ? url
            : $"{url}?{string.Join('&', queryParams.Select(static p => $"{Uri.EscapeDataString(p.Key)}={Uri.EscapeDataString(p.Value)}"))}";

    protected override void OnDestroyed() {
        (_httpdnsGetTask, _httpdnsPostTask, HttpGetCoroutine, HttpPostCoroutine) = (null, null, null, null);
        m_queHttpGet.Clear();
        m_queHttpPost.Clear();
        kCallBackMap.Clear();
        callbacks.Clear();
        base.OnDestroyed();
    }
}

/*
 * Keeps waiting GETs and POSTs in two queues and answers each queue from its head. A request stays
 * at the head while it runs; Complete takes it off, fills in the answer and calls back, and GoOn
 * then starts the next. Whoever answers must read the queue's count before Complete and hand it to
 * GoOn. Guarded fails a GET that breaks off, and the two CompleteRecovery coroutines give an
 * answer that is already known.
 */
using System.Collections;
using System.Text;
using Engine;
using Vexmoor;

namespace Client.Net;

// One request after the other, each answered once.
public sealed partial class HttpNetworkManager {
    // Of each request, the callback that stood under its key when it was queued: another request may use the key again.
    readonly Dictionary<HttpData, Action<HttpData>> callbacks = [];

    // True when it is its turn at once.
    bool Queue(Queue<HttpData> queue, HttpData data) {
        if (kCallBackMap.TryGetValue(data.CallBackKey, out var callback)) callbacks[data] = callback;
        queue.Enqueue(data);
        // The new one is counted too, so 1 means that nothing ran before it and the caller must
        // start it.
        return queue.Count == 1;
    }

    void InvokeGetCallback(string path, bool success, string? text) => Complete(m_queHttpGet, "GetHttp", path, success, data => data.SetJsonData(text));

    void InvokeGetBytesCallback(string path, bool success, byte[]? bytes) => Complete(m_queHttpGet, "GetHttp", path, success, data => data.SetBytesData(bytes));

    void InvokePostCallback(string path, bool success, string? text) => Complete(m_queHttpPost, "PostHttp", path, success, data => data.SetJsonData(text));

    /// <summary>
    /// The answer goes to the head of the queue; the path serves only the log. The request leaves
    /// the queue before its callback runs, so a callback that queues into an emptied queue starts
    /// its request at once.
    /// </summary>
    void Complete(Queue<HttpData> queue, string step, string path, bool success, Action<HttpData> answer) {
        if (!queue.TryDequeue(out var data)) {
            GS_Debug.LogError($"HttpNetworkManager.{step}: Queue empty when processing success for path={path}");
            return;
        }
        answer(data);
        data.result = success ? 0 : 1;
        try {
            // The callback kept at queueing comes first; the map helps when the key had none then
            // but has one now. An exception from it is only logged, so the caller still reaches
            // GoOn.
            if (callbacks.Remove(data, out var callback) || kCallBackMap.TryGetValue(data.CallBackKey, out callback)) callback(data);
            else GS_Debug.LogError($"Nobody waits for the answer of {data.Path}: there is no callback \"{data.CallBackKey}\"");
        } catch (Exception e) { GS_Debug.LogError(e.Message); }
    }

    // The next one begins, unless a callback has queued it into an empty queue: then it has begun already.
    void GoOn(Queue<HttpData> queue, int before) {
        // The count includes the answered request: with 3, two are left and the next one starts.
        if (before == 1 || !queue.TryPeek(out var next)) return;
        if (queue == m_queHttpGet) ActionHttpGet(next.Path, next.AddtionHeader, next.Body, next.IsBytes);
        else ActionHttpPost(next.Path, next.AddtionHeader, next.JsonData);
    }

    // An error before the answer fails this request, and the others still get their turn.
    IEnumerator Guarded(Func<IEnumerator> begin, Func<IEnumerator> fail) {
        m_queHttpGet.TryPeek(out var head);
        IEnumerator? steps = null;
        bool isBroken = false;
        try {
            while (true) {
                // Carries the value out of the inner try, as C# allows no yield return in a try
                // that has a catch.
                object? wait = null;
                try {
                    if (!(steps ??= begin()).MoveNext()) break;
                    wait = steps.Current;
                } catch (Exception e) {
                    Log.Exception(e, this);
                    isBroken = true;
                    break;
                }
                yield return wait;
            }
        } finally { (steps as IDisposable)?.Dispose(); }
        // With another request at the head, this one was answered before the error, and failing
        // now would hit the wrong one.
        if (isBroken && m_queHttpGet.TryPeek(out var now) && now == head) yield return fail();
    }

    IEnumerator CompleteRecoveryGet(string path, bool isBytes, bool success, string? data) {
        // Puts the callback off to a later step, so it doesn't run in the coroutine's first one.
        yield return null;
        Log.Info($"[RecoveryOffline][HTTP GET callback] path={path} success={success} bytes={isBytes} length={data?.Length ?? 0}");
        int before = m_queHttpGet.Count;
        if (isBytes) InvokeGetBytesCallback(path, success, data == null ? null : Encoding.UTF8.GetBytes(data)); else InvokeGetCallback(path, success, data);
        GoOn(m_queHttpGet, before);
    }

    IEnumerator CompleteRecoveryPost(string path, bool success, string? data) {
        yield return null;
        int before = m_queHttpPost.Count;
        if (before == 0) {
            Log.Warning($"[RecoveryOffline][HTTP POST ignored; queue empty] path={path}");
            yield break;
        }
        InvokePostCallback(path, success, data);
        // ActionHttpPost stops the routine in this field, which is still this one when GoOn starts
        // the next post. With a count of 1 the field may already hold a post that the callback
        // began, so it is left alone.
        if (before > 1) HttpPostCoroutine = null;
        GoOn(m_queHttpPost, before);
    }
}

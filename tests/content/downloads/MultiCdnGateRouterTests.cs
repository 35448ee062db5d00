/*
 * Checks how MultiCdnGateRouter spreads requests over its gates, holds them back when a gate is
 * full and repeats certain failures. Router gives it Gate handlers in place of the network; they
 * write to the shared requests list, which the tests compare afterwards, so two routers in one
 * test count on in the same list. The last test runs the shared instance against a local TCP
 * listener.
 */
using System.Net;
using System.Net.Http.Headers;
using System.Net.Sockets;
using System.Text;
using ZkAsset;

namespace Base.Tests;

public class MultiCdnGateRouterTests {
    // Answers each request as the test says; notes the gate that took it and the ranges it asked for.
    sealed class Gate(int number, List<(int Gate, string? Range)> requests, Func<int, Task<HttpResponseMessage>> answer) : HttpMessageHandler {
        protected override Task<HttpResponseMessage> SendAsync(HttpRequestMessage request, CancellationToken ct) {
            int count;
            // Adding and counting under one lock gives the request its own number, starting at 1,
            // by which the answer function can choose a reply.
            lock (requests) {
                requests.Add((number, request.Headers.Range?.ToString()));
                count = requests.Count;
            }
            // The answer's task knows nothing of the token, so WaitAsync is what lets a cancelled
            // caller leave a reply that never comes.
            return answer(count).WaitAsync(ct);
        }
    }

    readonly List<(int Gate, string? Range)> requests = [];

    MultiCdnGateRouter Router(int gates, int permits, Func<int, Task<HttpResponseMessage>> answer) =>
        new(gates, permits, gate => new Gate(gate, requests, answer));

    static Task<HttpResponseMessage> Ok(int request) => Task.FromResult(new HttpResponseMessage());

    [Fact]
    public async Task Gates_take_turns() {
        // Each call is awaited before the next, so the list shows the turns: gate 1 first, gate 0
        // on the fourth call, and the multi-range call goes on in the same sequence.
        var router = Router(4, 28, Ok);
        for (int i = 0; i < 5; i++) await router.ReqDataAsync("http://host/", null, default);
        await router.ReqMultiRangeAsync("http://host/", [new(0, 99), new(200, 299)], default);
        Assert.Equal([(1, null), (2, null), (3, null), (0, null), (1, null), (2, "bytes=0-99, 200-299")], requests);
    }

    [Fact]
    public async Task A_full_gate_waits_for_headers() {
        var first = new TaskCompletionSource<HttpResponseMessage>();
        var router = Router(1, 2, request => request == 1 ? first.Task : Ok(request));
        var slow = router.ReqDataAsync("http://host/", null, default);
        await router.ReqDataAsync("http://host/", null, default);
        using var cancel = new CancellationTokenSource();
        // The first router's lambda has already handed the old source to request 1. Nobody
        // completes that one, so slow stays open while the new source serves the second router.
        first = new();
        var blocked = Router(1, 1, _ => first.Task);
        var holder = blocked.ReqDataAsync("http://host/", null, default);
        var cancelled = blocked.ReqDataAsync("http://host/", null, cancel.Token);
        var waiting = blocked.ReqDataAsync("http://host/", null, default);
        cancel.Cancel();
        await Assert.ThrowsAnyAsync<OperationCanceledException>(() => cancelled);
        Assert.Equal(3, requests.Count);
        // The failure gives the only permit back, so waiting goes out as request 4 and meets the
        // same failed task. A retry of either would push the count past 4.
        first.SetException(new IOException("broken"));
        await Assert.ThrowsAsync<IOException>(() => holder);
        await Assert.ThrowsAsync<IOException>(() => waiting);           // had its turn after the failure
        Assert.Equal(4, requests.Count);
        Assert.False(slow.IsCompleted);
    }

    /// <summary>
    /// The two cases differ only in the inner exception's text, so that text decides whether there
    /// is a second try.
    /// </summary>
    [Theory]
    [InlineData("server sent goaway", 2), InlineData("connection refused", 1)]
    public async Task Passing_faults_are_tried_once_more(string message, int tries) {
        var router = Router(1, 1, _ => Task.FromException<HttpResponseMessage>(new HttpRequestException("send failed", new IOException(message))));
        await Assert.ThrowsAsync<HttpRequestException>(() => router.ReqDataAsync("http://host/", null, default));
        Assert.Equal(tries, requests.Count);
    }

    [Fact]
    public async Task Fetches_a_range_from_a_real_server() {
        // Port 0 lets the system pick a free port, which LocalEndpoint then supplies for the
        // request's address.
        using var listener = new TcpListener(IPAddress.Loopback, 0);
        listener.Start();
        var server = Task.Run(async () => {
            using var client = await listener.AcceptTcpClientAsync();
            var stream = client.GetStream();
            byte[] buffer = new byte[4096];
            string head = Encoding.ASCII.GetString(buffer, 0, await stream.ReadAsync(buffer));
            await stream.WriteAsync("HTTP/1.1 404 Not Found\r\nContent-Length: 5\r\n\r\n"u8.ToArray());
            await stream.WriteAsync("gone!"u8.ToArray());
            return head;
        });
        using var answer = await MultiCdnGateRouter.SharedInstance.ReqDataAsync($"http://{listener.LocalEndpoint}/file", new RangeHeaderValue(3, 7), default)
            .WaitAsync(Waiting.Longest);
        Assert.Equal(HttpStatusCode.NotFound, answer.StatusCode);       // the caller decides what that means
        Assert.Equal("gone!", await answer.Content.ReadAsStringAsync());
        Assert.Contains("Range: bytes=3-7\r\n", await server);
    }
}

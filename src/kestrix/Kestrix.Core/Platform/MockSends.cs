using System.Diagnostics;
using Kestrix.Base;

namespace Kestrix.Core.Platform;

/// <summary>Delays, swaps or cuts a TCP connection's sends as <see cref="KestrixMockConfig"/> says. Only for tests.</summary>
sealed class MockSends {
    readonly string _ip;
    readonly int _port;
    readonly Func<TcpConnection.SendItem, bool> send;
    readonly Queue<(TcpConnection.SendItem Item, long Time)> _mockSendList = new();
    (TcpConnection.SendItem Item, long Time)? _mockLastSendData;
    volatile bool isOver;

    public MockSends(string ip, int port, Func<TcpConnection.SendItem, bool> send, Action disconnect) {
        (_ip, _port, this.send) = (ip, port, send);
        IOManager.Instance.ExecuteAsync(() => TimerManager.Instance.AddRepeatTimer(TimeSpan.FromMilliseconds(1), timer => {
            if (isOver) TimerManager.Instance.RemoveTimer(timer);
            else if (KestrixMockConfig.NeedDisconnect(ip, port)) disconnect();
        }));
    }

    /// <summary>The connection has ended.</summary>
    public void End() => isOver = true;

    public void Send(TcpConnection.SendItem item) {
        lock (_mockSendList) {
            (TcpConnection.SendItem, long) sent = (item, Stopwatch.GetTimestamp());
            if (KestrixMockConfig.IsInOrder(_ip, _port)) {
                _mockSendList.Enqueue(sent);
            } else if (_mockLastSendData is { } held) {
                _mockSendList.Enqueue(sent);
                _mockSendList.Enqueue(held);
                _mockLastSendData = null;
            } else {
                _mockLastSendData = sent;
            }
        }
        SendDue();
    }

    void SendDue() {
        lock (_mockSendList) {
            var delay = TimeSpan.FromMilliseconds(KestrixMockConfig.IsDelay(_ip, _port));
            while (_mockSendList.TryPeek(out (TcpConnection.SendItem Item, long Time) head)) {
                TimeSpan left = delay - Stopwatch.GetElapsedTime(head.Time);
                if (left > TimeSpan.Zero) {
                    IOManager.Instance.ExecuteAsync(() => TimerManager.Instance.AddTimer(left, _ => SendDue()));
                    return;
                }
                if (!send(_mockSendList.Dequeue().Item)) throw new InvalidOperationException("unknow exception in channel sendqueue writing");
            }
        }
    }
}

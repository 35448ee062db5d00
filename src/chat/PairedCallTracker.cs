using System.Diagnostics;
using Engine;
using Vexmoor;

namespace Client.Chat;

/// <summary>
/// Counts calls that come in pairs, such as entering and leaving a room, and logs where a pair is broken. It never changes what its callers do.
/// </summary>
public static class PairedCallTracker {
    const string m_sLogPrefix = "[PairedCallTracker]";

    // A game that ends without leaving anything owes the next one in this process nothing.
    static readonly PerRun<Dictionary<string, int>> counters = new(static () => []);
    static readonly PerRun<int> mainThread = new(static () => -1);

    static Dictionary<string, int> m_kCounters => counters.Value;
    static int m_iMainThreadId { get => mainThread.Value; set => mainThread.Value = value; }

    /// <summary>From the first call on, calls from other threads are logged.</summary>
    public static void CaptureMainThread() {
        if (m_iMainThreadId == -1) m_iMainThreadId = Environment.CurrentManagedThreadId;
    }

    /// <summary>Opens a pair. An exclusive one may only be open once.</summary>
    public static void Enter(string name, bool exclusive) {
        AssertMainThread(name, "Enter");
        int count = m_kCounters[name] = GetCount(name) + 1;
        if (count > 1 && exclusive) Report(name, "重入/重复调用（互斥型计数 > 1）", count);
    }

    /// <summary>Closes a pair.</summary>
    public static void Leave(string name) {
        AssertMainThread(name, "Leave");
        int count = m_kCounters[name] = GetCount(name) - 1;
        if (count < 0) Report(name, "反注册多于注册（计数 < 0）", count);
    }

    /// <summary>How often it is open.</summary>
    public static int GetCount(string name) => m_kCounters.GetValueOrDefault(name);

    /// <summary>For tests, of which each has a main thread of its own.</summary>
    internal static void Forget() {
        m_kCounters.Clear();
        m_iMainThreadId = -1;
    }

    static void AssertMainThread(string name, string op) {
        int thread = Environment.CurrentManagedThreadId;
        if (m_iMainThreadId == -1 || m_iMainThreadId == thread) return;
        GS_Debug.LogFormat(LogKind.Error, true, "{0} 非主线程调用: item={1} op={2} thread={3}(main={4})\n{5}",
            m_sLogPrefix, name, op, thread, m_iMainThreadId, new StackTrace(true));
    }

    static void Report(string name, string reason, int count) =>
        GS_Debug.LogFormat(LogKind.Error, true, "{0} 配对违规: item={1} reason={2} count={3}\n{4}", m_sLogPrefix, name, reason, count, new StackTrace(true));
}

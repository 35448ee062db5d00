using System.Buffers.Binary;
using Client.Scripts;
using Engine;
using Vexmoor;

namespace Client.Net;

/// <summary>
/// Messages on their way to the scripts. They wait here until a frame has time for them, and go over in groups: numbers in a table that the
/// scripts share with the program, and one call for all of them. Nothing is allocated for a message.
/// </summary>
sealed class MessageDispatch {
    const int HeadBytes = 8, SlotsPerMessage = 4;
    const float GroupsWorthStaying = 2.5f;

    // The first queue always goes first: single messages overtake those that came in batches.
    readonly Queue<MessageInfoCache> m_kTopLevelQueue = new(1024), m_kCacheCircularQueue = new(1024);
    readonly Dictionary<uint, PrioritySetting> m_kPrioritySettings = new(16);
    readonly HashSet<uint> m_kProtoPolicyIndexList = new(64);               // replaceable kinds in the newest batch
    readonly ReceivedBodies bodies = new();
    Action? m_kServerRequestCallbackList;
    LuaArrAccess? m_kServerSessionArray;
    int newestBatch, m_iMaxOncCallArrayCount;
    float m_fMessageDropTimeOut, m_fMessageReplaceTimeOut, m_fNextFrameTimeOut;

    public int m_iOneCallArrayCount;

    public MessageDispatch() => ForgetSettings();

    // ---- how

    public void Open(Action? callback, int groupSize, LuaArrAccess array) {
        if (array.IsValid() && array.GetArrayCapacity() < SlotsPerMessage)
            throw new ArgumentException($"the shared array needs {SlotsPerMessage} places for each message of a group");
        (m_kServerRequestCallbackList, m_iOneCallArrayCount, m_kServerSessionArray) = (callback, groupSize, array);
    }

    /// <summary>The next scripts set their own.</summary>
    public void ForgetSettings() {
        m_kPrioritySettings.Clear();
        (m_iOneCallArrayCount, m_iMaxOncCallArrayCount) = (20, 1024);
        (m_fMessageDropTimeOut, m_fMessageReplaceTimeOut, m_fNextFrameTimeOut) = (0.16499999f, 0.099f, 0.001f);
    }

    public void SetPriorities(LuaArrAccess table) {
        m_kPrioritySettings.Clear();
        for (int i = 2, last = table.GetInt(1); i <= last; i += 2) m_kPrioritySettings.Add((uint)table.GetInt(i), (PrioritySetting)table.GetInt(i + 1));
    }

    public void Configure(LuaArrAccess settings) {
        (m_iOneCallArrayCount, m_iMaxOncCallArrayCount) = (settings.GetInt(1), settings.GetInt(2));
        m_fMessageDropTimeOut = (float)settings.GetDouble(3);
        m_fMessageReplaceTimeOut = (float)settings.GetDouble(4);
        m_fNextFrameTimeOut = (float)settings.GetDouble(5);
    }

    // ---- in

    /// <summary>Takes a message in, or all those of a batch. A batch that isn't whole ends with an error; what came before it counts.</summary>
    public void Add(uint id, ReadOnlySpan<byte> body, double now) {
        if (m_kServerSessionArray == null) throw new InvalidOperationException($"no script takes messages yet, so {id} is lost");
        int block = bodies.Add(body, out long address);
        if (id != EnprotoType.MulitMessage) {
            bodies.Hold(block);
            m_kTopLevelQueue.Enqueue(new() { m_kCacheRefIndex = block, m_iCount = body.Length, m_uMessageId = id, m_fReciveTime = now, m_kAddress = address });
            return;
        }
        newestBatch++;
        m_kProtoPolicyIndexList.Clear();
        for (int at = 0; at < body.Length;) {
            var rest = body[at..];
            uint length = rest.Length < HeadBytes ? uint.MaxValue : BinaryPrimitives.ReadUInt32BigEndian(rest);
            if (length > rest.Length - HeadBytes) throw new InvalidDataException($"a batch of {body.Length} bytes ends within the message that begins at {at}");
            uint kind = BinaryPrimitives.ReadUInt32BigEndian(rest[4..]);
            var priority = m_kPrioritySettings.GetValueOrDefault(kind);
            if (priority == PrioritySetting.Replaceable) m_kProtoPolicyIndexList.Add(kind);
            at += HeadBytes;
            bodies.Hold(block);
            m_kCacheCircularQueue.Enqueue(new() {
                m_ePrioritySetting = priority, m_uMessageId = kind, m_fReciveTime = now, Batch = newestBatch,
                m_kCacheRefIndex = block, m_kAddress = address + at, m_iCount = (int)length,
            });
            at += (int)length;
        }
    }

    /// <summary>Hands a message over once more. If its body came with one, it stays until then.</summary>
    public void Repeat(MessageInfoCache message) {
        (message.m_kCacheRefIndex, message.Batch) = (bodies.Find(message.m_kAddress, message.m_iCount), newestBatch);
        bodies.Hold(message.m_kCacheRefIndex);
        m_kCacheCircularQueue.Enqueue(message);
    }

    public void Clear() {
        while (TryTake(out _)) { }
    }

    // ---- out

    /// <summary>One frame's share, for a frame that began so and so. Without time left it goes on only while many wait.</summary>
    public void HandOver(double start, double now) {
        if (bodies.AreRead) return;                     // a script polls from inside a group
        bodies.AreRead = true;
        try {
            for (int left = m_iMaxOncCallArrayCount; ;) {
                int most = GroupSize, count = Fill(most, ref left, now);
                if (count == 0) return;
                m_kServerSessionArray!.SetInt(1, count);
                Call();
                if (count < most) return;               // those were the last: what a script has queued again waits for the next frame
                if (Time.Real - start > m_fNextFrameTimeOut && GroupsWorthStaying * count > m_kCacheCircularQueue.Count) return;
            }
        } finally { bodies.AreRead = false; }
    }

    /// <summary>Writes the next group into the shared table; 0 when there is none.</summary>
    int Fill(int most, ref int left, double now) {
        int count = 0;
        for (; count < most && left > 0 && TryTake(out var message); left--) {
            if (IsStale(message, now)) continue;
            int slot = SlotsPerMessage * count++ + 2;
            m_kServerSessionArray!.SetLong(slot, message.m_uMessageId);
            m_kServerSessionArray.SetInt(slot + 1, message.m_iCount);
            m_kServerSessionArray.SetLong(slot + 2, message.m_kAddress);
        }
        return count;
    }

    /// <summary>Never more than the table has room for.</summary>
    int GroupSize => Math.Max(1, m_kServerSessionArray?.IsValid() != true ? m_iOneCallArrayCount
        : Math.Min(m_iOneCallArrayCount, (int)m_kServerSessionArray.GetArrayCapacity() / SlotsPerMessage));

    bool TryTake(out MessageInfoCache message) {
        if (!m_kTopLevelQueue.TryDequeue(out message) && !m_kCacheCircularQueue.TryDequeue(out message)) return false;
        bodies.Release(message.m_kCacheRefIndex);
        return true;
    }

    bool IsStale(in MessageInfoCache message, double now) => message.m_ePrioritySetting switch {
        PrioritySetting.Discardable => now - message.m_fReciveTime > m_fMessageDropTimeOut,
        PrioritySetting.Replaceable =>
            now - message.m_fReciveTime > m_fMessageReplaceTimeOut && message.Batch != newestBatch && m_kProtoPolicyIndexList.Contains(message.m_uMessageId),
        _ => false,
    };

    /// <summary>A script that fails loses the rest of its own group at most.</summary>
    void Call() {
        if (m_kServerRequestCallbackList == null) {
            GS_Debug.LogError("ServerSessionLuaCallback has not set");
            return;
        }
        m_kServerRequestCallbackList.Tell();
    }

    /// <summary>Whether scripts may read there.</summary>
    public bool Holds(long address, int length) => bodies.AreRead && bodies.Holds(address, length);
}

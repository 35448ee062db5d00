namespace TQ5.ClientTiming;

/// <summary>The one measurement of heartbeats in this program. A fault in it never disturbs a message.</summary>
public static class HeartbeatTiming {
    static readonly HeartbeatCore core = new(new StopwatchClock());

    /// <summary>The body to send in place of this one.</summary>
    public static ReadOnlyMemory<byte> Prepare(object? owner, uint id, ReadOnlyMemory<byte> body) {
        try { return core.Prepare(owner, id, body); } catch (Exception e) { Engine.Log.Exception(e); return body; }
    }

    /// <summary>Each encoded gate message, on the worker that sends it.</summary>
    public static void HandoffEncoded(uint methodIndex, byte[]? buffer, int offset, int count) {
        try { core.HandoffEncoded(methodIndex, buffer, offset, count); } catch (Exception e) { Engine.Log.Exception(e); }
    }

    public static void Handoff(ReadOnlyMemory<byte> parameters) {
        try { core.Handoff(parameters.Span); } catch (Exception e) { Engine.Log.Exception(e); }
    }

    /// <summary>True when the message answers a heartbeat that could be measured.</summary>
    public static bool Receive(object? owner, uint id, ReadOnlyMemory<byte> body, double queueWaitMs, out float milliseconds) {
        milliseconds = 0;
        try { return core.Receive(owner, id, body, queueWaitMs, out milliseconds); } catch (Exception e) { Engine.Log.Exception(e); return false; }
    }

    public static void Reset(object? owner) {
        try { core.Reset(owner); } catch (Exception e) { Engine.Log.Exception(e); }
    }
}

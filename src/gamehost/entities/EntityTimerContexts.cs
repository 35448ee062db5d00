using Kestrix.Core;
using Kestrix.Logging;
using MessagePack;

namespace Kestrix.GameHost;

/// <summary>Timers with data, which move to another server together with their entity.</summary>
public partial class ServerEntity {
    ulong _timerContextId;
    Dictionary<ulong, BaseTimerContext>? _timerContexts;

    private protected IEnumerable<BaseTimerContext> TimerContexts => _timerContexts?.Values ?? Enumerable.Empty<BaseTimerContext>();

    /// <summary>Fires once. <see cref="OnHandleTimerContext"/> gets the context back then.</summary>
    public ulong AddTimerContext(TimeSpan time, BaseTimerContext timerCtx) => Register(time, timerCtx, false);

    /// <summary>Fires again and again, each time so much later than the time before.</summary>
    public ulong AddRepeatTimerContext(TimeSpan time, BaseTimerContext timerCtx) => Register(time, timerCtx, true);

    ulong Register(TimeSpan time, BaseTimerContext context, bool repeat) {
        if (_timerContexts?.GetValueOrDefault(context.ContextId) == context) RemoveTimerContext(context.ContextId);          // it waits anew
        context.ContextId = ++_timerContextId;
        context.NextTime = DateTime.UtcNow + time;
        context.Repeat = repeat;
        context.Delay = (ulong)Math.Max(0, time.TotalMilliseconds);
        (_timerContexts ??= []).Add(context.ContextId, context);
        SetupTimerContext(context);
        return context.ContextId;
    }

    public void SetupTimerContext(BaseTimerContext timerContext) {
        ulong id = timerContext.ContextId;
        double wait = Math.Max(1, (timerContext.NextTime - DateTime.UtcNow).TotalMilliseconds);
        timerContext.TimerId = AddTimer(TimeSpan.FromMilliseconds(wait), _ => Fire(id));
    }

    void Fire(ulong contextId) {
        if (_timerContexts == null || !_timerContexts.TryGetValue(contextId, out BaseTimerContext? context)) return;
        if (context.Repeat) {
            context.NextTime = DateTime.UtcNow + TimeSpan.FromMilliseconds(context.Delay);
            SetupTimerContext(context);
        } else {
            RemoveTimerContext(contextId);
        }
        OnHandlerTimerContextInternal(context);
    }

    public void RemoveTimerContext(ulong timerContextId) {
        if (_timerContexts == null || !_timerContexts.Remove(timerContextId, out BaseTimerContext? context)) {
            Log.Error($"remove timer context, but no context with id: {timerContextId} found");
            return;
        }
        RemoveTimer(context.TimerId);
        if (_timerContexts.Count == 0) _timerContexts = null;
    }

    /// <summary>A kind of entity may keep some contexts to itself.</summary>
    public virtual void OnHandlerTimerContextInternal(BaseTimerContext timerCtx) => Guard(() => OnHandleTimerContext(timerCtx));

    /// <summary>The context is due. One that doesn't repeat is forgotten already.</summary>
    public virtual void OnHandleTimerContext(BaseTimerContext timerCtx) { }

    /// <summary>
    /// For <see cref="RestoreTimers"/> elsewhere: the last id, then of each context its id, class name, whether it repeats, its delay, when it
    /// is due, and its data. One that can't write that stays behind: the entity itself must not.
    /// </summary>
    public byte[] BackupTimers() {
        // Contexts write their data before the thread's one writer is in use: they may need it themselves.
        List<(BaseTimerContext Context, byte[]? Data)> contexts = [];
        foreach (BaseTimerContext context in TimerContexts.ToArray()) {
            try {
                contexts.Add((context, context.Serialize()));
            } catch (Exception e) {
                Log.Exception(e, $"{this} goes without its timer {context.GetType().Name}: ");
            }
        }
        MessagePackWriter writer = GlobalMessagePackWriter.BuildGlobalMessagePackWriter();
        writer.WriteUInt64(_timerContextId);
        foreach ((BaseTimerContext context, byte[]? data) in contexts) {
            writer.Write(context.ContextId);
            writer.Write(context.GetType().Name);
            writer.Write(context.Repeat);
            writer.Write(context.Delay);
            writer.WriteInt64((context.NextTime - BaseTimerContext.UnixEpoch).Ticks / TimeSpan.TicksPerMillisecond);
            writer.Write(data);
        }
        return GlobalMessagePackWriter.GetGlobalMessagePackWriterSpan(ref writer).ToArray();
    }

    /// <summary>Sets them up as they were; what has become due on the way fires at once. One that isn't known here, or can't be read, is left out.</summary>
    public void RestoreTimers(byte[]? data) {
        if (data is not { Length: > 0 }) {
            Log.Error("restore timers, but no data found, should not failed");
            return;
        }
        List<BaseTimerContext> restored = [];
        var reader = new MessagePackReader(data);
        _timerContextId = Math.Max(_timerContextId, reader.ReadUInt64());
        while (!reader.End) {
            ulong id = reader.ReadUInt64();
            string type = reader.ReadString() ?? "";
            (bool repeat, ulong delay, long due) = (reader.ReadBoolean(), reader.ReadUInt64(), reader.ReadInt64());
            byte[]? own = MessagePackBytes.Read(ref reader);
            BaseTimerContext context;
            try {
                context = GameServer.CreateTimerContext(type) ?? throw new InvalidOperationException("there is no such kind here");
                (context.ContextId, context.Repeat, context.Delay, context.NextTime) = (id, repeat, delay, BaseTimerContext.UnixEpoch.AddMilliseconds(due));
                context.Deserialize(own);
            } catch (Exception e) {
                Log.Exception(e, $"failed to create timer context, type: {type}, it is left out: ");
                continue;
            }
            if (_timerContexts?.ContainsKey(id) == true) RemoveTimerContext(id);
            (_timerContexts ??= []).Add(id, context);
            restored.Add(context);
        }
        foreach (BaseTimerContext context in restored) SetupTimerContext(context);
    }
}

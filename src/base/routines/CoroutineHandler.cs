using System.Collections;
using Engine.Scenes;

namespace Vexmoor.Base;

/// <summary>One routine that the <see cref="CoroutineManager"/> looks after.</summary>
public sealed class CoroutineHandler {
    public readonly long id;
    public IEnumerator? it;
    /// <summary>What the engine runs; none until the routine has a place.</summary>
    public Routine? self;
    /// <summary>Called when the routine has ended or was stopped.</summary>
    public Action<CoroutineHandler>? Finish;
    public bool isFinish;

    readonly CoroutineManager? manager;

    CoroutineHandler(IEnumerator refused) {
        (refused as IDisposable)?.Dispose();
        isFinish = true;
    }

    internal CoroutineHandler(CoroutineManager manager, long id, IEnumerator it) {
        this.manager = manager;
        this.id = id;
        this.it = it;
    }

    /// <summary>Of a routine that may not begin any more.</summary>
    internal static CoroutineHandler Refused(IEnumerator steps) => new(steps);

    internal void Start() => self = manager!.StartRoutine(Drive(it!));

    public void Dispose() {
        self?.Stop();
        manager?.KillCoroutine(id);
        Finish = null;
        it = null;
        self = null;
    }

    /// <summary>The first step has been taken, so its wait comes first. However this ends, the place becomes free.</summary>
    IEnumerator Drive(IEnumerator steps) {
        try {
            do yield return steps.Current;
            while (steps.MoveNext());
        } finally {
            manager!.KillCoroutine(id);
            (steps as IDisposable)?.Dispose();
        }
    }
}

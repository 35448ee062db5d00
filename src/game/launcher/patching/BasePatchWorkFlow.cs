using System.Collections;

namespace Client.Game;

/// <summary>One work of a patch pipeline, and the link to the next. This one does nothing.</summary>
public class BasePatchWorkFlow(string name) {
    Func<BasePatchWorkFlow>? _onError;

    public BasePatchWorkFlow() : this(nameof(BasePatchWorkFlow)) { }

    public string Name => name;
    public BasePatchWorkFlow? NextWork;

    /// <summary>A failure is shown to the player.</summary>
    public bool AllowShowError { get; private set; } = true;

    /// <summary>Puts a work behind this one, and gives it back.</summary>
    public BasePatchWorkFlow Distributed(BasePatchWorkFlow next) => NextWork = next;

    /// <summary>The chain to go on with when this work fails.</summary>
    public BasePatchWorkFlow SetOnError(Func<BasePatchWorkFlow>? onError, bool showError) {
        (_onError, AllowShowError) = (onError, showError);
        return this;
    }

    internal BasePatchWorkFlow? OnError() => _onError?.Invoke();

    public virtual IEnumerator StartWorkInternal(PatchPipeline? pipeline) { yield break; }
}

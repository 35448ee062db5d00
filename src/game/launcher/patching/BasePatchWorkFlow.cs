using System.Collections;
using Client.Content;
using Engine;

namespace Client.Game;

/// <summary>One work of a patch pipeline, and the link to the next. This one does nothing.</summary>
public class BasePatchWorkFlow(string name) {
    Func<BasePatchWorkFlow>? _onError;

    public BasePatchWorkFlow() : this(nameof(BasePatchWorkFlow)) { }

    public string Name => name;
    public BasePatchWorkFlow? NextWork;

    /// <summary>A retry goes on with another chain.</summary>
    public bool ExistErrorAction => _onError != null;

    /// <summary>A failure is shown to the player.</summary>
    public bool AllowShowError { get; private set; } = true;

    /// <summary>Puts a work behind this one, and gives it back.</summary>
    public BasePatchWorkFlow Distributed(BasePatchWorkFlow next) => NextWork = next;

    /// <summary>What makes the chain that a retry of this work goes on with.</summary>
    public BasePatchWorkFlow SetOnError(Func<BasePatchWorkFlow>? onError, bool showError) {
        (_onError, AllowShowError) = (onError, showError);
        return this;
    }

    /// <summary>Puts the other chain behind this work.</summary>
    public void OnError() => NextWork = _onError.Ask(null);

    /// <summary>Does the work, unless the update has ended early.</summary>
    public IEnumerator StartWork(PatchPipeline pipeline) {
        AssetLogger.ReleaseLog("start patch work:" + Name);
        if (!pipeline.IsPipelineAbort()) yield return StartWorkInternal(pipeline);
    }

    /// <summary>The work itself. It fails by telling the pipeline an error.</summary>
    public virtual IEnumerator StartWorkInternal(PatchPipeline? pipeline) { yield break; }
}

using Engine;
using Engine.Scenes;

namespace Client.UI;

/// <summary>Stands on a window, and decides which animations its elements may play. What is to play once plays once each time that the window opens.</summary>
public sealed partial class UIAnimationEnableController : Component {
    readonly HashSet<string> playedAnims = [], playedAnimsStage = [];       // the stage: while the window was closed
    bool isEnable;

    /// <summary>False: what is to play once always plays.</summary>
    [Stored] public bool isControlEnableOnce = true;
    /// <summary>These play too when an element has come into the window.</summary>
    [Stored] public List<CommonTriggerType> typeExtraController = [];
    /// <summary>These never play.</summary>
    [Stored] public List<CommonTriggerType> typeDisableController = [];

    /// <summary>Whether the element of this name may play what plays once. It then has.</summary>
    public bool TryPlayAnim(string name) => !isControlEnableOnce || (isEnable ? playedAnims : playedAnimsStage).Add(name);

    /// <inheritdoc/>
    protected override void OnEnabled() {
        isEnable = true;
        playedAnims.Clear();
        playedAnims.UnionWith(playedAnimsStage);
        playedAnimsStage.Clear();
    }

    /// <inheritdoc/>
    protected override void OnDisabled() => isEnable = false;
}

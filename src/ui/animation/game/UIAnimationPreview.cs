using Engine;
using Engine.Scenes;

namespace Client.UI;

/// <summary>What tools play to show the animations of a panel. The game doesn't read it.</summary>
public sealed partial class UIAnimationPreview : Component {
    [Stored] public List<UIAnimationPreviewItem> previewItems = [];
}

/// <summary>One animation of a preview.</summary>
[Stored] public sealed partial class UIAnimationPreviewItem {
    public UIAnimationCommonTrigger? commonTrigger;
    public CommonTriggerType triggerType;
    public float delay;
    public bool resetOnPlay = true;
    public string description = "";
}

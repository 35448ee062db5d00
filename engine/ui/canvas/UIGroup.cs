using Engine.Scenes;

namespace Engine.UI;

/// <summary>Opacity and answers to the pointer, for everything from its object down.</summary>
public sealed partial class UIGroup : Component {
    float alpha = 1;
    bool interactable = true, ignoresParents;

    /// <summary>Multiplies down the tree.</summary>
    [Stored] public float Alpha { get => alpha; set { if (alpha != value) { alpha = value; Follow(); } } }

    /// <summary>False: all controls from here down look and act disabled.</summary>
    [Stored] public bool Interactable { get => interactable; set { if (interactable != value) { interactable = value; Selectable.Follow(Transform); } } }

    /// <summary>False: the pointer goes through.</summary>
    [Stored] public bool BlocksPointer { get; set; } = true;

    /// <summary>Groups above don't count here.</summary>
    [Stored] public bool IgnoresParents {
        get => ignoresParents;
        set {
            if (ignoresParents == value) return;
            ignoresParents = value;
            Follow();
            Selectable.Follow(Transform);
        }
    }

    internal override void AfterAdd() => UIRect.Of(SceneObject);

    /// <inheritdoc/>
    protected override void OnEnabled() { Follow(); if (!interactable || ignoresParents) Selectable.Follow(Transform); }

    /// <inheritdoc/>
    protected override void OnDisabled() => OnEnabled();

    void Follow() { if (SceneObject.IsLive) CanvasTree.Mark(Transform); }
}

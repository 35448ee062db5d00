using Engine;
using Engine.Motion;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>A cell of a carousel that moves as the state "scroll" of its animator says, from the left edge of the view to the right one.</summary>
public partial class ScrollViewCell : Component, ICarouselCell {
    static readonly int scroll = Animator.IdOf("scroll");

    Animator? animator;
    float currentPosition;

    /// <summary>Shows the cell at a place across the view, 0 to 1.</summary>
    public void UpdatePosition(float position) {
        currentPosition = position;
        if (!animator.Alive()) return;
        if (animator.EnabledInTree) animator.Play(scroll, -1, position);
        animator.Speed = 0;
    }

    /// <inheritdoc/>
    public void OnPosition(float position) => UpdatePosition(position);

    /// <inheritdoc/>
    protected override void OnCreated() => animator = SceneObject.Get<Animator>();

    /// <inheritdoc/>
    protected override void OnEnabled() => UpdatePosition(currentPosition);
}

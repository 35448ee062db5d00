using Engine.Scenes;

namespace Engine.UI;

/// <summary>Can be clicked.</summary>
public partial class Button : Selectable, IPointerClick {
    /// <summary>It was clicked with a button that it takes.</summary>
    [Stored] public UIEvent Clicked { get; } = new();
    /// <summary>A mark for the game: the click also means what lies behind.</summary>
    [Stored] public bool PassesClickOn { get; set; }
    /// <summary>The left button clicks it.</summary>
    [Stored] public bool TakesLeft { get; set; } = true;
    /// <summary>The right button clicks it.</summary>
    [Stored] public bool TakesRight { get; set; }
    /// <summary>The middle button clicks it.</summary>
    [Stored] public bool TakesMiddle { get; set; }

    /// <summary>Whether a button of the mouse clicks it.</summary>
    public bool Takes(PointerButton button) => button switch { PointerButton.Right => TakesRight, PointerButton.Middle => TakesMiddle, _ => TakesLeft };

    /// <inheritdoc/>
    public virtual void OnPointerClick(PointerEvent e) { if (Takes(e.Button) && CanInteract) Clicked.Raise(); }

    private protected override bool Answers(PointerButton button) => Takes(button);
}

using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>After each click its button rests for a while.</summary>
public partial class UIButtonTool : Component {
    /// <summary>Seconds of game time.</summary>
    [Stored] public float cooldownTime = 1;

    Button? button;
    Action? click;
    double end;
    bool isClicked;

    /// <summary>The button rests.</summary>
    public bool isCooldown { get; private set; }
    /// <summary>How much of the rest is still to come, 1 to 0.</summary>
    public float RestShare => isCooldown && cooldownTime > 0 ? (float)Math.Clamp((end - Time.Game) / cooldownTime, 0, 1) : 0;

    protected override void OnEnabled() {
        button = SceneObject.Get<Button>();
        button?.Clicked.Add(click ??= Rest);
    }

    protected override void OnDisabled() {
        if (button.Alive()) button.Clicked.Remove(click!);
        isClicked = false;
        Wake();
    }

    protected override void OnUpdate() { if (isCooldown && Time.Game >= end) Wake(); }

    void Rest() => isClicked = !isCooldown;

    // After all who hear of the click: what one of them has locked for good isn't for us to unlock.
    protected override void OnLateUpdate() {
        if (!isClicked) return;
        isClicked = false;
        if (button is { Interactable: true } && button.Alive()) (isCooldown, end, button.Interactable) = (true, Time.Game + cooldownTime, false);
    }

    // Who has locked the button otherwise, keeps it locked.
    void Wake() {
        if (!isCooldown) return;
        isCooldown = false;
        if (button.Alive()) button.Interactable = true;
    }
}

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

    // After all who hear of the click.
    protected override void OnLateUpdate() {
        if (!isClicked) return;
        isClicked = false;
        if (button.Alive()) (isCooldown, end, button.Rests) = (true, Time.Game + cooldownTime, true);
    }

    void Wake() {
        isCooldown = false;
        if (button.Alive()) button.Rests = false;
    }
}

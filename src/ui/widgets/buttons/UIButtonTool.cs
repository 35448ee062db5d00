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
        Wake();
    }

    protected override void OnUpdate() { if (isCooldown && Time.Game >= end) Wake(); }

    void Rest() {
        if (isCooldown || !EnabledInTree) return;
        (isCooldown, end, button!.Interactable) = (true, Time.Game + cooldownTime, false);
    }

    // Who has locked the button otherwise, keeps it locked.
    void Wake() {
        if (!isCooldown) return;
        isCooldown = false;
        if (button.Alive()) button.Interactable = true;
    }
}

using System.Numerics;
using Engine;
using Engine.Inputs;
using Engine.Motion;
using Engine.Scenes;
using Engine.UI;

namespace Client.Showcase;

/// <summary>A shadow theatre: a paper dragon flies before the moon and roars now and then, or when the space bar is pressed.</summary>
public sealed partial class PuppetsShowcase : Component {
    const float RoarSeconds = 5;

    Vector2 place;
    float sinceRoar = RoarSeconds - 2;

    /// <summary>The dragon.</summary>
    [Stored] public PuppetGraphic? Dragon { get; set; }

    protected override void OnStart() { if (Dragon.Alive()) place = Dragon.Rect.AnchoredPosition; }

    protected override void OnUpdate() {
        if (!Dragon.Alive()) return;
        float time = (float)(Time.Game % 3600);
        Dragon.Rect.AnchoredPosition = place + new Vector2(90 * MathF.Sin(time * 0.31f), 34 * MathF.Sin(time * 0.47f));
        sinceRoar += Time.Delta;
        if (sinceRoar < RoarSeconds && !Input.WentDown(Key.Space)) {
            if (Dragon.GetEntry(1) is { } roar && roar.Time > roar.End) Dragon.Clear(1);
            return;
        }
        sinceRoar = 0;
        Dragon.Play(1, "roar", false);
    }
}

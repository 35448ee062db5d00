/*
 * Fades a panel in and grows it from 0.97 to full size within 0.15 seconds of real time, anew at
 * each enabling.
 */
using System.Numerics;
using Engine;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client;

/// <summary>Lets a panel open softly whenever it is switched on.</summary>
public sealed class Appear : Component {
    const float Seconds = 0.15f, StartSize = 0.97f;

    UIGroup? group;
    float time;

    protected override void OnCreated() => group = SceneObject.Get<UIGroup>() ?? SceneObject.Add<UIGroup>();

    protected override void OnEnabled() => Show(time = 0);

    protected override void OnUpdate() {
        if (time >= 1) return;
        time = Math.Min(1, time + Time.RealDelta / Seconds);
        // Fast at first, then slowing: half the time gives 1 - 0.125 = 0.875 of the way.
        Show(1 - (1 - time) * (1 - time) * (1 - time));
    }

    void Show(float part) {
        group!.Alpha = part;
        Transform.LocalScale = new Vector3(Calc.Lerp(StartSize, 1, part));
    }
}

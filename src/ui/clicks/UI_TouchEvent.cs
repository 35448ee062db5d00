using Client.Base;
using Engine;
using Engine.Inputs;
using Engine.Scenes;

namespace Client.UI;

/// <summary>Tells scripts what the first two fingers do, wherever they are. What gestures mean is with <see cref="Engine.UI.Gestures"/>.</summary>
public sealed class UI_TouchEvent : Component {
    /// <summary>Hears of one finger.</summary>
    public delegate void onOneFingerChange(UITouchEventData kEventData);
    /// <summary>Hears of two.</summary>
    public delegate void onTwoFingerChange(UITouchEventData kEventDataA, UITouchEventData kEventDataB);

    const int Most = 9;

    /// <summary>The first finger is down; is there, in every frame; and no finger is left.</summary>
    public onOneFingerChange? m_onOneFingerDonw, m_onOneFingerPress, m_onOneFingerUp;
    /// <summary>The second finger is down; two are there, in every frame; and only one is left or none.</summary>
    public onTwoFingerChange? m_onTwoFingerDown, m_onTwoFingerPress, m_onTwoFingerUp;

    readonly UITouchEventData[] kFingerTimeList = new UITouchEventData[Most + 1];   // from 1 on
    int iLastFingerCount;

    protected override void OnEnabled() => Array.Clear(kFingerTimeList);

    protected override void OnUpdate() {
        int before = iLastFingerCount;
        iLastFingerCount = Input.Touches.Count;
        for (int i = 0; i < Math.Min(iLastFingerCount, Most); i++) {
            var touch = Input.Touches[i];
            var last = touch.Position - touch.Movement;
            kFingerTimeList[i + 1] = new(Floor(touch.Position.X), Floor(touch.Position.Y), Floor(last.X), Floor(last.Y));
        }
        if (iLastFingerCount > 0) {
            if (before == 0) Tell(m_onOneFingerDonw);
            Tell(m_onOneFingerPress);
        }
        if (iLastFingerCount > 1) {
            if (before <= 1) Tell(m_onTwoFingerDown);
            Tell(m_onTwoFingerPress);
        }
        if (iLastFingerCount == 0 && before > 0) Tell(m_onOneFingerUp);
        if (iLastFingerCount < 2 && before > 1) Tell(m_onTwoFingerUp);
    }

    // Who is told may switch the component off.
    void Tell(onOneFingerChange? listener) {
        if (EnabledInTree) listener.Each(kFingerTimeList, static (one, fingers) => one(fingers[1]), this);
    }

    void Tell(onTwoFingerChange? listener) {
        if (EnabledInTree) listener.Each(kFingerTimeList, static (one, fingers) => one(fingers[1], fingers[2]), this);
    }

    static int Floor(float pixels) => (int)MathF.Floor(pixels);
}

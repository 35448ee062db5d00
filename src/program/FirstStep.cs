using System.Numerics;
using Engine;
using Engine.Inputs;
using Engine.Scenes;
using Engine.UI;

namespace Client;

/// <summary>Goes ashore from the title screen and makes one step, as fast as a player could.</summary>
sealed class FirstStep {
    const float Far = 0.02f;
    const int BetweenClicks = 20;

    // Where players have accounts, there are notices and an agreement before the quay.
    static readonly string[] onward = ["Go ashore", "上岸", "Go on", "继续", "I agree", "同意", "Read on", "继续阅读", "Close", "关闭"];

    readonly Action made;
    Vector3 from;
    Transform? hero;
    bool isWalking;
    int next;

    public FirstStep(Action made) {
        this.made = made;
        FrameLoop.Add(FrameStage.EndOfFrame, Watch);
    }

    void Watch() {
        hero ??= Scene.FindObject("Hero")?.Transform;
        if (hero == null || !hero.Alive()) {
            End();
            return;
        }
        if (!isWalking) {
            (isWalking, from) = (true, hero.Position);
            SimulatedInput.Press(Key.W);
        } else if (Vector3.Distance(hero.Position, from) > Far) {
            SimulatedInput.Release(Key.W);
            End();
            return;
        }
        if (Time.Frame < next || Scene.FindAll<Label>().Find(static label => onward.Contains(label.Text)) is not { } way) return;
        next = Time.Frame + BetweenClicks;
        var at = way.Transform.ToWorld(new(way.Rect.Area.Centre, 0)).AsVector2();
        SimulatedInput.Click(at.X, at.Y);
    }

    void End() {
        FrameLoop.Remove(FrameStage.EndOfFrame, Watch);
        made();
    }
}

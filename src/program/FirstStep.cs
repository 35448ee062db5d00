using System.Numerics;
using Engine;
using Engine.Inputs;
using Engine.Scenes;
using Engine.UI;

namespace Client;

/// <summary>Goes ashore from the title screen and makes one step, as fast as a player could.</summary>
sealed class FirstStep {
    const float Far = 0.02f;

    readonly Action made;
    Vector3 from;
    Transform? hero;

    public FirstStep(Action made) {
        this.made = made;
        FrameLoop.Add(FrameStage.EndOfFrame, Watch);
    }

    void Watch() {
        if (hero == null) {
            hero = Scene.FindObject("Hero")?.Transform;
            if (hero == null || Tour.PlaceOf("Go ashore", "上岸") is not { } start) {
                End();
                return;
            }
            from = hero.Position;
            SimulatedInput.Click(start.X, start.Y);
            SimulatedInput.Press(Key.W);
        } else if (Scene.FindAll<Label>().Exists(static label => label.Text is "I agree" or "同意") && Tour.PlaceOf("I agree", "同意") is { } agree) {
            SimulatedInput.Click(agree.X, agree.Y);     // where players have accounts
        } else if (!hero.Alive() || Vector3.Distance(hero.Position, from) > Far) {
            SimulatedInput.Release(Key.W);
            End();
        }
    }

    void End() {
        FrameLoop.Remove(FrameStage.EndOfFrame, Watch);
        made();
    }
}

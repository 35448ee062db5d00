/*
 * Plays a demonstration script by simulated touches and key presses while the user is idle.
 * OnUpdate counts the seconds without input in rest, and IsInTheWay turns them into the verdict
 * that Play, Drag and Move consult. Play runs the script, whose steps can be the routines Tap,
 * Press and Drag. These share place and isDown, from which OnUpdate draws the dot.
 */
using System.Collections;
using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.Showcase;

/// <summary>A finger that shows what can be done, as soon as nobody touches anything. It goes the way of every real one, from the device on.</summary>
public sealed class DemoFinger : Component {
    const float IdleSeconds = 3, AfterMouseSeconds = 10, TravelSeconds = 0.55f;

    Image dot = null!;
    Vector2 place;
    /// <summary>
    /// Starts at 7, so the first demonstration waits 3 seconds; input sets it to 0, after which the
    /// full 10 must pass.
    /// </summary>
    float rest = AfterMouseSeconds - IdleSeconds;
    bool isDown, isTyping;

    /// <summary>What it does, again and again.</summary>
    public Func<DemoFinger, IEnumerator>? Script { get; set; }

    protected override void OnCreated() {
        var canvas = new SceneObject("Finger", Transform).Add<Canvas>();
        (canvas.OwnOrder, canvas.SortingOrder) = (true, 31000);
        canvas.Rect().Fill();
        // No pointer target, so that the dot doesn't catch the touches made beneath it.
        dot = new SceneObject("Dot", canvas.Transform).Add<Image>();
        (dot.Sprite, dot.PointerTarget, dot.Rect.Size) = (Asset.BuiltIn<Sprite>("UI/Round"), false, new(56));
        dot.Enabled = false;
        place = new(Screen.Width * 0.5f, Screen.Height * 0.4f);
    }

    protected override void OnStart() => StartRoutine(Play());

    protected override void OnUpdate() {
        // Mouse movement counts only while there is no touch, and strokes only while Press isn't
        // typing; otherwise the demonstration would take its own keys for a user's and stop.
        bool isUsed = Input.Touches.Count == 0 && Input.MouseMovement != default || TextInput.Strokes.Count > 0 && !isTyping;
        rest = isUsed ? 0 : rest + Time.RealDelta;
        dot.Colour = Pieces.Paper with { A = isDown ? 0.55f : 0.25f };
        dot.Transform.Position = new(place, 0);
        dot.Transform.LocalScale = new Vector3(isDown ? 0.8f : 1);
    }

    protected override void OnDisabled() => Lift();

    // Somebody uses the page, or chooses another one.
    bool IsInTheWay => rest < AfterMouseSeconds || ShowcaseList.IsOpen;

    IEnumerator Play() {
        while (true) {
            while (IsInTheWay || Script == null) yield return null;
            // Each round asks for a new run, which begins at the first step. If somebody steps in,
            // the run is dropped midway, and Lift ends a touch that it left down.
            var steps = Script(this);
            while (!IsInTheWay && steps.MoveNext()) yield return steps.Current;
            Lift();
            dot.Enabled = false;
            yield return Wait.RealSeconds(1);
        }
    }

    /// <summary>Goes to a control and taps it.</summary>
    public IEnumerator Tap(UIRect on, float x = 0.5f, float y = 0.5f) {
        yield return Drag(on, new(x, y), new(x, y), 0.12f);
        yield return Wait.RealSeconds(0.5f);
    }

    /// <summary>Holds keys for a while.</summary>
    public IEnumerator Press(float seconds, params Key[] keys) {
        isTyping = true;
        dot.Enabled = false;
        foreach (var key in keys) SimulatedInput.Press(key);
        yield return Wait.RealSeconds(seconds);
        foreach (var key in keys) SimulatedInput.Release(key);
        isTyping = false;
        yield return Wait.RealSeconds(0.4f);
    }

    /// <summary>Presses at one place of a control and pulls to another one; fractions from its lower left.</summary>
    public IEnumerator Drag(UIRect on, Vector2 from, Vector2 to, float seconds) {
        dot.Enabled = true;
        yield return Move(PointOf(on, from), TravelSeconds);
        if (IsInTheWay) yield break;
        isDown = true;
        SimulatedInput.Touch(0, place.X, place.Y);
        // One frame at the starting point, before Move pulls the touch away.
        yield return null;
        yield return Move(PointOf(on, to), seconds);
        Lift();
    }

    IEnumerator Move(Vector2 to, float seconds) {
        var from = place;
        for (float time = 0; time < seconds && !IsInTheWay;) {
            // Added before the step, so that the last one reaches a part of 1 and lands exactly on
            // the target.
            time += Time.RealDelta;
            float part = Calc.Clamp(time / seconds, 0, 1);
            // Even while pressed, otherwise eased at both ends: a quarter of the time gives 0.0625
            // * 2.5, about 0.16 of the way.
            place = Vector2.Lerp(from, to, isDown ? part : part * part * (3 - 2 * part));
            if (isDown) SimulatedInput.Touch(0, place.X, place.Y);
            yield return null;
        }
    }

    /// <summary>
    /// Does nothing without a touch, so Drag, Play and OnDisabled can each call it.
    /// </summary>
    void Lift() {
        if (isDown) SimulatedInput.Lift(0);
        isDown = false;
    }

    static Vector2 PointOf(UIRect rect, Vector2 part) {
        var at = rect.ToWorld(new(rect.Area.Position + rect.Area.Size * part, 0));
        return new(at.X, at.Y);
    }
}

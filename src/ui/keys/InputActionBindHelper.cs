/*
 * Connects an input action, chosen by two indexes, to the ClickEvent or Button on the same object.
 * OnStart finds both and registers callbacks by ConfigWay: OnButton alone, or OnStarted,
 * OnPerformed and OnCanceled, which turn the phases of a press into click events. Between them,
 * isDown marks a press whose Up is still owed, and isStart one that OnUpdate may still report as
 * long.
 */
using Engine;
using Engine.Inputs;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>How an action works its control.</summary>
public enum InputConfigWay { AutoBindClickEvent, AutoBindButton, Manual }

/// <summary>Binds its control to an action of a scene's own, whose way of pressing makes clicks, double clicks and long presses.</summary>
public sealed partial class InputActionBindHelper : Component {
    /// <summary>The map, by its place.</summary>
    [Stored] public int selectedMapIndex;
    /// <summary>The action in it, by its place.</summary>
    [Stored] public int selectedActionIndex;
    [Stored] public InputConfigWay ConfigWay = InputConfigWay.Manual;
    /// <summary>Seconds until a press is a long one.</summary>
    [Stored] public float PressTime = 0.2f;

    MyInputSystemManager? manager;
    string map = "", action = "";
    ClickEvent? clickEvent;
    Button? button;
    bool isStart, hasPressEvent, isDown;
    double currentPressTime;

    protected override void OnStart() {
        (clickEvent, button) = (SceneObject.Get<ClickEvent>(), SceneObject.Get<Button>());
        if (ConfigWay == InputConfigWay.Manual) return;
        manager = MyInputSystemManager.Instance;
        var maps = manager.GetAllMapName();
        // As uint, an index of -1 becomes 4294967295 and fails the range check. A bad map gives an
        // empty list, so the check below catches it too.
        var actions = (uint)selectedMapIndex < (uint)maps.Count ? manager.GetAllActionName(maps[selectedMapIndex])! : [];
        if ((uint)selectedActionIndex >= (uint)actions.Count) {
            Log.Error($"There is no action {selectedActionIndex} in a map {selectedMapIndex}", this);
            return;
        }
        (map, action) = (maps[selectedMapIndex], actions[selectedActionIndex]);
        if (ConfigWay == InputConfigWay.AutoBindButton) {
            manager.AddCallbackToAction(map, action, TqInputActionEvent.performed, OnButton);
            return;
        }
        manager.AddCallbackToAction(map, action, TqInputActionEvent.start, OnStarted);
        manager.AddCallbackToAction(map, action, TqInputActionEvent.performed, OnPerformed);
        manager.AddCallbackToAction(map, action, TqInputActionEvent.canceled, OnCanceled);
    }

    protected override void OnUpdate() {
        // Once more than PressTime has passed, LongPress is told in each frame until isStart is
        // cleared.
        if (isStart && hasPressEvent && clickEvent.Alive() && Input.Time - currentPressTime > PressTime) Tell(ClickEventType.LongPress);
    }

    protected override void OnDisabled() {
        isStart = false;
        // A press cut short by disabling still gets its Up here.
        OnActionUp();
    }

    protected override void OnDestroyed() {
        if (!manager.Alive()) return;
        foreach (var listener in new[] { OnButton, OnStarted, OnPerformed, OnCanceled }) manager.RemoveCallback(map, action, listener);
    }

    void OnButton(ActionEvent e) { if (e.Interaction == Interaction.None && button is { EnabledInTree: true }) button.Clicked.Raise(); }

    void OnStarted(ActionEvent e) {
        // Callbacks stay registered while the control is off. A press begun then leaves isDown
        // false, so its later phases tell nothing.
        if (!EnabledInTree) return;
        (isStart, isDown, currentPressTime) = (true, true, Input.Time);
        Tell(ClickEventType.Down);
        // Other interactions, such as DoubleTap, give no LongPress however long they are held.
        hasPressEvent = e.Interaction is Interaction.Release or Interaction.SlowTap or Interaction.Hold;
    }

    void OnPerformed(ActionEvent e) {
        if (!isDown) return;
        if (e.Interaction == Interaction.Release) Tell(ClickEventType.Click);
        if (e.Interaction == Interaction.DoubleTap) Tell(ClickEventType.DoubleClick);
        if (e.Interaction != Interaction.None) isStart = false;
        // An action still in progress keeps its Up for OnCanceled.
        if (!e.Action.InProgress) OnActionUp();
    }

    void OnCanceled(ActionEvent e) {
        isStart = false;
        OnActionUp();
    }

    // Once for each press, however it ends.
    void OnActionUp() {
        if (!isDown) return;
        // Cleared before Tell, so a listener that disables this component causes no second Up.
        isDown = false;
        Tell(ClickEventType.Up);
    }

    void Tell(ClickEventType what) { if (clickEvent.Alive()) clickEvent.OnEvent(what, null); }
}

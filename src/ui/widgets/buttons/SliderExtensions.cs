using Engine;
using Engine.UI;

namespace Script.Utility;

/// <summary>Tells scripts when any slider is held. One that is made anew can be an <see cref="Client.UI.ExtendSlider"/>.</summary>
public static class SliderExtensions {
    /// <summary>Called while the slider can be used; the one before isn't called any more.</summary>
    public static void SetOnPointerDown(Slider? slider, Action? callback) => Set(slider, PointerEventKind.Down, callback);
    /// <summary>Called when a slider that can be used is let go; the one before isn't called any more.</summary>
    public static void SetOnPointerUp(Slider? slider, Action? callback) => Set(slider, PointerEventKind.Up, callback);
    /// <summary>Nobody is called any more.</summary>
    public static void RemoveOnPointerDown(Slider? slider) => Remove(slider, PointerEventKind.Down);
    /// <summary>Nobody is called any more.</summary>
    public static void RemoveOnPointerUp(Slider? slider) => Remove(slider, PointerEventKind.Up);

    /// <summary>Takes out the first entry of a kind.</summary>
    public static void RemoveExistingTrigger(PointerTrigger trigger, PointerEventKind kind) {
        int at = trigger.Entries.FindIndex(entry => entry.Kind == kind);
        if (at >= 0) trigger.Entries.RemoveAt(at);
    }

    static void Set(Slider? slider, PointerEventKind kind, Action? callback) {
        if (!slider.Alive() || callback == null) return;
        var trigger = slider.SceneObject.Get<PointerTrigger>() ?? slider.SceneObject.Add<PointerTrigger>();
        RemoveExistingTrigger(trigger, kind);
        var entry = new PointerTriggerEntry { Kind = kind };
        entry.Event.Add(Calls.For<PointerEvent>(callback, _ => { if (slider.EnabledInTree && slider.Interactable) callback(); }));
        trigger.Entries.Add(entry);
    }

    static void Remove(Slider? slider, PointerEventKind kind) {
        if (slider.Alive() && slider.SceneObject.Get<PointerTrigger>() is { } trigger) RemoveExistingTrigger(trigger, kind);
    }
}

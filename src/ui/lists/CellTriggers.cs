using Engine;
using Engine.Scenes;
using Vexmoor.Base;

namespace Client.UI;

/// <summary>The animations that a cell carries, its own and those below it.</summary>
static class CellTriggers {
    public static void PlayAll(SceneObject cell, CommonTriggerType type, bool includeInactive = false) =>
        Each(cell, type, includeInactive, static (trigger, type) => trigger.PlayAll(type));
    public static void ResetAll(SceneObject cell, CommonTriggerType type, bool includeInactive = false) =>
        Each(cell, type, includeInactive, static (trigger, type) => trigger.ResetAll(type));
    /// <summary>Also of a cell that is out of sight: it would be empty when it is shown again.</summary>
    public static void FinishAll(SceneObject cell, CommonTriggerType type) => Each(cell, type, true, static (trigger, type) => trigger.FinishAll(type));

    // An animation may start others, in the same list.
    static void Each(SceneObject cell, CommonTriggerType type, bool includeInactive, Action<UIAnimationCommonTrigger, CommonTriggerType> step) {
        var triggers = cell.GetAllBelow(includeInactive, ListPool<UIAnimationCommonTrigger>.Pop());
        foreach (var trigger in triggers) if (trigger.Alive()) step(trigger, type);
        ListPool<UIAnimationCommonTrigger>.Push(triggers);
    }
}

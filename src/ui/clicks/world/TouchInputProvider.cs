/*
 * Answers from the real touches while there are any, otherwise from a pair that stays, unchanged,
 * from SetSimulatedTouches until ClearSimulatedTouches.
 */
using System.Numerics;
using Engine.Inputs;

namespace Client.UI;

/// <summary>The fingers on the screen, or in their place two that are only played.</summary>
public static class TouchInputProvider {
    static Touch? s_simulatedTouch0, s_simulatedTouch1;
    static bool s_isSimulating;

    /// <summary>
    /// The two sources never add up: one real finger during a simulation gives 1, not 3.
    /// </summary>
    public static int touchCount => Input.Touches.Count > 0 ? Input.Touches.Count : s_simulatedTouch0 != null && s_simulatedTouch1 != null ? 2 : 0;

    /// <summary>An empty one when there is none.</summary>
    public static Touch GetTouch(int index) => Input.Touches.Count > 0 ? Input.Touches.ElementAtOrDefault(index)
        : (index switch { 0 => s_simulatedTouch0, 1 => s_simulatedTouch1, _ => null }) ?? default;

    public static void SetSimulatedTouches(Vector2 touch0Pos, Vector2 touch1Pos) {
        s_isSimulating = true;
        // Both only ever report Moved, so code that waits for another phase gets none from them.
        s_simulatedTouch0 = new(0, touch0Pos, default, TouchPhase.Moved);
        s_simulatedTouch1 = new(1, touch1Pos, default, TouchPhase.Moved);
    }

    public static void ClearSimulatedTouches() => (s_isSimulating, s_simulatedTouch0, s_simulatedTouch1) = (false, null, null);

    /// <summary>
    /// Stays true while real fingers hide the pair.
    /// </summary>
    public static bool IsSimulating() => s_isSimulating;
}

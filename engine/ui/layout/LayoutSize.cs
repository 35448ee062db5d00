/*
 * Tells layouts the minimum, preferred and flexible size of a rectangle, each through one walk
 * over its enabled components in Ask.
 */
namespace Engine.UI;

/// <summary>What an object wants, by its layout element, else by the largest wish of its other components.</summary>
static class LayoutSize {
    public static float Min(UIRect rect, int axis) => Ask(rect, axis, 0);
    /// <summary>
    /// Never below the minimum: a minimum of 50 with a preferred 30 gives 50.
    /// </summary>
    public static float Preferred(UIRect rect, int axis) => Math.Max(Ask(rect, axis, 0), Ask(rect, axis, 1));
    public static float Flexible(UIRect rect, int axis) => Ask(rect, axis, 2);

    static float Ask(UIRect rect, int axis, int what) {
        float most = 0;
        foreach (var c in rect.SceneObject.Components) {
            if (!c.EnabledInTree) continue;
            if (c is LayoutElement element) {
                var given = what == 0 ? element.MinSize : what == 1 ? element.PreferredSize : element.FlexibleSize;
                // A set value, even 0, ends the walk and overrides what other components wished; a
                // negative one leaves the answer to them.
                if (given[axis] >= 0) return given[axis];
            } else if (c is ILayoutInput input) {
                float wanted = what == 0 ? input.MinSize(axis) : what == 1 ? input.PreferredSize(axis) : input.FlexibleSize(axis);
                most = Math.Max(most, wanted);
            }
        }
        return most;
    }
}

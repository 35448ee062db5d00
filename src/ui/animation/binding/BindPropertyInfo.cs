/*
 * Supplies one number for a binder's formula, read afresh at each call of GetProperty. The
 * propertyType picks the source: a member of a component, which ReflectionCache finds by its
 * names, or a value around the element, such as the size of its canvas or the place of the
 * pointer. The binder sets sceneNode and awakeTime in its OnCreated and enableTime in its
 * OnEnabled, and the extra values about canvas, parent and those times depend on that. A source
 * that is absent counts as 0.
 */
using Engine;
using Engine.Inputs;
using Engine.Scenes;
using Engine.UI;

namespace UIAnimation;

public sealed partial class UIAnimationTriggerBinder {
    /// <summary>Where a number comes from.</summary>
    public enum PropertyType {
        /// <summary>A member of a component.</summary>
        Common,
        /// <summary>Something around the element.</summary>
        Extra
    }

    /// <summary>What there is around the element.</summary>
    public enum ExtraPropertyType {
        None = 0, CanvasSizeX = 10, CanvasSizeY = 11, CurrentTime = 20, EnableTime = 21, AwakeTime = 22,
        ParentPositionX = 30, ParentPositionY = 31, ParentSizeX = 32, ParentSizeY = 33,
        MousePositionX = 40, MousePositionY = 41, MouseDownTime = 42, MouseUpTime = 43, MouseClickTime = 44, MouseIsDown = 45
    }

    /// <summary>One number of a formula.</summary>
    [Stored] public sealed partial class BindPropertyInfo {
        /// <summary>
        /// Looked up on first use, and again only once it is no longer alive.
        /// </summary>
        Canvas? _rootCanvas;

        public PropertyType propertyType;
        public Component? bindObj;
        /// <summary>The names that lead to it, such as "localPosition", "x".</summary>
        public List<string> propertyNames = [];
        public ExtraPropertyType extraProperty;

        /// <summary>
        /// Null until the binder has set it; till then the canvas and the parent can't be found,
        /// and their values are 0.
        /// </summary>
        internal SceneObject? sceneNode;
        internal float enableTime, awakeTime;

        /// <summary>The outermost canvas above the element.</summary>
        public Canvas? rootCanvas =>
            _rootCanvas.Alive() ? _rootCanvas : _rootCanvas = sceneNode?.Transform.Parent?.SceneObject.GetAbove<Canvas>(includeInactive: true)?.Root;

        /// <summary>The number as it is now.</summary>
        public float GetProperty() => propertyType switch { PropertyType.Common => GetCommonProperty(), PropertyType.Extra => GetExtraProperty(), _ => 0 };

        /// <summary>
        /// ReflectionCache throws on a null object or an empty list of names, so an unbound
        /// property has to end here with 0.
        /// </summary>
        public float GetCommonProperty() => bindObj.Alive() && propertyNames is { Count: > 0 } ? ReflectionCache.GetPropertyValue(bindObj, propertyNames) : 0;

        /// <summary>
        /// Sizes need a UIRect; a parent with a plain Transform has a position but the size 0.
        /// MouseIsDown gives 1 or 0, so a formula can multiply by it.
        /// </summary>
        public float GetExtraProperty() => extraProperty switch {
            ExtraPropertyType.CanvasSizeX => (rootCanvas?.Transform as UIRect)?.SizeDelta.X ?? 0,
            ExtraPropertyType.CanvasSizeY => (rootCanvas?.Transform as UIRect)?.SizeDelta.Y ?? 0,
            ExtraPropertyType.CurrentTime => (float)Time.Game,
            ExtraPropertyType.EnableTime => enableTime,
            ExtraPropertyType.AwakeTime => awakeTime,
            ExtraPropertyType.ParentPositionX => Parent?.Position.X ?? 0,
            ExtraPropertyType.ParentPositionY => Parent?.Position.Y ?? 0,
            ExtraPropertyType.ParentSizeX => (Parent as UIRect)?.SizeDelta.X ?? 0,
            ExtraPropertyType.ParentSizeY => (Parent as UIRect)?.SizeDelta.Y ?? 0,
            ExtraPropertyType.MousePositionX => Input.MousePosition.X,
            ExtraPropertyType.MousePositionY => Input.MousePosition.Y,
            ExtraPropertyType.MouseIsDown => Input.IsDown(Key.MouseLeft) ? 1 : 0,
            _ => 0                                      // nobody notes the times of the mouse
        };

        Transform? Parent => sceneNode?.Transform.Parent;
    }
}

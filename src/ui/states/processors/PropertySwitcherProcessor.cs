using System.Numerics;
using Engine;
using Engine.Maths;

namespace Client.UI;

/// <summary>Keeps a property that is simply read and written. A component that isn't there changes nothing, nor does a missing record.</summary>
/// <param name="find">Whose property it is.</param>
/// <param name="get">Reads it.</param>
/// <param name="set">Writes it, when it is another one.</param>
/// <param name="missing">Stands for it where there is no such component.</param>
abstract class PropertySwitcherProcessor<TTarget, T>(
    Func<UIGraphicSwitch, TTarget?> find, Func<TTarget, T> get, Action<TTarget, T> set, T? missing = default)
    : SwitcherProcessor<T> where TTarget : EngineObject {
    const float Unseen = 9.99999944e-11f;               // the square of a distance

    protected override void SwitchInternal(int index, UIGraphicSwitch context) {
        if (find(context) is { } target && GetValue(index) is { } value && !Shows(target, value)) set(target, value);
    }

    public override object? GetCurrentValue(UIGraphicSwitch context) => find(context) is { } target ? get(target) : missing ?? Activator.CreateInstance<T>();

    // Records are written member by member, and these compare.
    bool Shows(TTarget target, T value) => typeof(T).IsValueType && AreSame(get(target), value);

    static bool AreSame(T a, T b) {
        if (a is Vector2 a2 && b is Vector2 b2) return Vector2.DistanceSquared(a2, b2) < Unseen;
        if (a is Vector3 a3 && b is Vector3 b3) return Vector3.DistanceSquared(a3, b3) < Unseen;
        if (a is Colour ac && b is Colour bc) return Vector4.DistanceSquared(ac, bc) < Unseen;
        return EqualityComparer<T>.Default.Equals(a, b);
    }
}

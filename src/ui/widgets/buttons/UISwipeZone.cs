using System.Numerics;
using Engine;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>Adds up how far a pointer swipes over it, within limits, and tells of whole steps.</summary>
public sealed partial class UISwipeZone : Component, IPointerPress, IPointerDrag, IRenewed {
    /// <summary>How far it went so far, right and up.</summary>
    public event Action<float, float>? onSwipeEvent;
    /// <summary>The number of steps is another one.</summary>
    public event Action<int>? onSwipeXMultiple, onSwipeYMultiple;

    /// <summary>Pixels of a step; -1: there are none.</summary>
    [Stored] public float swipeXMultiple = -1, swipeYMultiple = -1;
    /// <summary>These limits count.</summary>
    [Stored] public bool limitLeft, limitRight, limitUp, limitDown;
    [Stored] public float leftLimit = -500, rightLimit = 500, upLimit = 500, downLimit = -500;

    int lastNotifiedX, lastNotifiedY;
    Vector2 startPointerPosition, accumulatedSwipeOffset;
    PointerEvent? drag;                                 // that swipes; others don't count meanwhile

    /// <summary>Nobody is told any more.</summary>
    public void RemoveAllListeners() => (onSwipeEvent, onSwipeXMultiple, onSwipeYMultiple, lastNotifiedX, lastNotifiedY) = (null, null, null, 0, 0);

    /// <summary>Begins to count anew.</summary>
    public void ClearRotate() => (accumulatedSwipeOffset, lastNotifiedX, lastNotifiedY) = (default, 0, 0);

    // A press stops here.
    /// <inheritdoc/>
    public void OnPointerDown(PointerEvent e) { }
    /// <inheritdoc/>
    public void OnPointerUp(PointerEvent e) { }

    /// <inheritdoc/>
    public void OnBeginDrag(PointerEvent e) { if (drag == null) (drag, startPointerPosition) = (e, e.PressPosition); }
    /// <inheritdoc/>
    public void OnEndDrag(PointerEvent e) { if (drag == e) drag = null; }

    /// <inheritdoc/>
    public void OnDrag(PointerEvent e) {
        if (drag != e) return;
        var way = accumulatedSwipeOffset + e.Position - startPointerPosition;
        startPointerPosition = e.Position;
        if (limitLeft) way.X = Math.Max(way.X, leftLimit);
        if (limitRight) way.X = Math.Min(way.X, rightLimit);
        if (limitDown) way.Y = Math.Max(way.Y, downLimit);
        if (limitUp) way.Y = Math.Min(way.Y, upLimit);
        accumulatedSwipeOffset = way;
        if (HasStepped(way.X, swipeXMultiple, ref lastNotifiedX)) onSwipeXMultiple.Tell(lastNotifiedX, this);
        if (HasStepped(way.Y, swipeYMultiple, ref lastNotifiedY)) onSwipeYMultiple.Tell(lastNotifiedY, this);
        onSwipeEvent.Tell(way.X, way.Y, this);
    }

    protected override void OnDisabled() => drag = null;

    void IRenewed.Renew() => ClearRotate();

    static bool HasStepped(float way, float step, ref int last) {
        if (step <= 0 || MathF.Abs(step * last - way) <= step) return false;
        last = (int)MathF.Round(way / step);
        return true;
    }
}

/*
 * Keeps several scroll views at the same normalized position. A Moved event only records which
 * view moved; OnLateUpdate then passes that view's position to MoveAll, which writes it to the
 * others. While MoveAll writes, isUpdatingScroll keeps OnMoved from taking a follower for a new
 * source. Enabling registers the stored lists and disabling drops all, so a list added by script
 * must be added again afterwards.
 */
using System.Numerics;
using Engine;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>Several lists scroll together, whichever of them the player moves.</summary>
public partial class LoopListScrollHelper : Component {
    /// <summary>The lists that exist from the start.</summary>
    [Stored] public List<LoopList> additionalLists = [];
    /// <summary>They do so; to the sides; up and down.</summary>
    [Stored] public bool enableSyncScroll = true, syncHorizontal = true, syncVertical = true;

    readonly List<(ScrollView Scroll, Action<Vector2> Moved)> lists = [];
    bool isUpdatingScroll;
    ScrollView? currentFrameSourceScrollRect;           // moved first in this frame

    /// <summary>Follows the lists as they are active now.</summary>
    public void InitializeScrollSync() {
        StopListening();
        foreach (var list in additionalLists) AddListToSync(list);
    }

    /// <summary>Switches it on and off.</summary>
    public void SetSyncEnabled(bool enable) => enableSyncScroll = enable;

    /// <summary>One more list, until this component is disabled.</summary>
    public void AddListToSync(LoopList? newList) {
        // A list whose scroll view is inactive at this moment is passed over, not remembered.
        if (!newList.Alive() || newList.SceneObject.Get<ScrollView>() is not { EnabledInTree: true } scroll) return;
        if (lists.Exists(one => one.Scroll == scroll)) return;
        // Kept beside its view, because Remove needs this same delegate; a new lambda would not
        // match it.
        Action<Vector2> moved = value => OnMoved(scroll, value);
        scroll.Moved.Add(moved);
        lists.Add((scroll, moved));
    }

    /// <summary>A list scrolls alone again.</summary>
    public void RemoveListFromSync(LoopList? listToRemove) {
        if (!listToRemove.Alive()) return;
        int at = lists.FindIndex(one => one.Scroll.Alive() && one.Scroll.SceneObject == listToRemove.SceneObject);
        if (at < 0) return;
        lists[at].Scroll.Moved.Remove(lists[at].Moved);
        lists.RemoveAt(at);
    }

    /// <summary>All go to one position.</summary>
    public void SyncAllToPosition(Vector2 normalizedPosition) { if (enableSyncScroll) MoveAll(normalizedPosition, null); }

    void OnMoved(ScrollView source, Vector2 value) {
        // The first mover holds the frame: if A and then B move, B is set to A's position.
        if (enableSyncScroll && !isUpdatingScroll && currentFrameSourceScrollRect == null && IsFinite(value)) currentFrameSourceScrollRect = source;
    }

    /// <inheritdoc/>
    protected override void OnLateUpdate() {
        var source = currentFrameSourceScrollRect;
        // Cleared even when nothing is synced, else OnMoved would accept no further source.
        currentFrameSourceScrollRect = null;
        if (enableSyncScroll && source.Alive() && source.EnabledInTree) MoveAll(source.Position, source);
    }

    void MoveAll(Vector2 to, ScrollView? source) {
        if (!IsFinite(to)) return;
        // A position of 1.08 becomes 1, so the others stop at their ends.
        to = Vector2.Clamp(to, Vector2.Zero, Vector2.One);
        isUpdatingScroll = true;
        for (int i = 0; i < lists.Count; i++) {
            var scroll = lists[i].Scroll;
            if (!scroll.Alive() || !scroll.EnabledInTree || scroll == source) continue;
            Vector2 old = scroll.Position, next = old;
            // Each axis is compared alone: 0.50005 against 0.5 is left as it is, and an axis
            // switched off keeps its own value.
            if (syncHorizontal && MathF.Abs(old.X - to.X) > 1e-4f) next.X = to.X;
            if (syncVertical && MathF.Abs(old.Y - to.Y) > 1e-4f) next.Y = to.Y;
            if (next != old) scroll.Position = next;
        }
        isUpdatingScroll = false;
    }

    static bool IsFinite(Vector2 value) => float.IsFinite(value.X) && float.IsFinite(value.Y);

    /// <inheritdoc/>
    protected override void OnEnabled() => InitializeScrollSync();

    /// <inheritdoc/>
    protected override void OnDisabled() => StopListening();

    void StopListening() {
        foreach (var (scroll, moved) in lists) if (scroll.Alive()) scroll.Moved.Remove(moved);
        lists.Clear();
        // A source recorded before disabling must not lead the lists after enabling.
        currentFrameSourceScrollRect = null;
    }
}

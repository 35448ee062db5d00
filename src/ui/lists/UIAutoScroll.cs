using System.Numerics;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>Lets items cross the screen one after another. Scripts make them and get them back.</summary>
public partial class UIAutoScroll : Component, IRenewed {
    /// <summary>The way the items go.</summary>
    public enum AutoScrollDirection {
        /// <summary>To the left.</summary>
        Left,
        /// <summary>To the right.</summary>
        Right,
        /// <summary>Up.</summary>
        Up,
        /// <summary>Down.</summary>
        Down
    }

    struct ItemInfo { public int childIndex; public UIRect? Rect; }

    /// <summary>Makes one item and gives it to <see cref="SetChild"/>.</summary>
    public GenerateItemFunc? generateFunc;
    /// <summary>The item with this number has left.</summary>
    public ReturnItemFunc? returnFunc;
    /// <summary>Units a second.</summary>
    [Stored] public float moveSpeed = 10;
    /// <summary>The way the items go.</summary>
    [Stored] public AutoScrollDirection moveDirection;
    /// <summary>From one item to the next; and how far beyond the screen they begin and end.</summary>
    [Stored] public float padding = 10, offset = 20;
    /// <summary>So many wait at most; more are asked for when others have left.</summary>
    [Stored] public int MAX_QUEUE_LEN = 5;

    readonly List<UIRect?> children = [];
    readonly List<ItemInfo> waiting = [], moving = [];
    int BlockLen;
    UIRect? latestItem;                                 // the next one waits until it has come in

    /// <summary>One more item is wanted.</summary>
    public void AddOneData() { if (waiting.Count < MAX_QUEUE_LEN) Generate(); else BlockLen++; }

    /// <summary>How many are still to come.</summary>
    public int GetWaitingLen() => waiting.Count + BlockLen;

    /// <summary>A new place for an item.</summary>
    public void AddChild() => children.Add(null);

    /// <summary>The item in a place, which waits for its turn from now on.</summary>
    public void SetChild(int luaChildListLen, SceneObject? widget) {
        if ((uint)luaChildListLen >= (uint)children.Count || !widget.Alive()) {
            Log.Error($"[UIAutoScroll] No item {luaChildListLen} of {children.Count} can be {widget?.Name ?? "nothing"}", this);
            return;
        }
        widget.Transform.SetParent(Transform, keepWorldPose: false);
        var rect = children[luaChildListLen] = widget.Transform as UIRect ?? widget.Add<UIRect>();
        rect.SetAnchors(new(0.5f), new(0.5f));
        PutOutside(rect);
        waiting.Add(new() { childIndex = luaChildListLen, Rect = rect });
    }

    /// <summary>Units a second.</summary>
    public void SetMoveSpeed(float speed) => moveSpeed = speed;
    /// <summary>From one item to the next.</summary>
    public void SetPadding(float pad) => padding = pad;
    /// <summary>So many wait at most.</summary>
    public void SetMaxQueue(int maxQ) => MAX_QUEUE_LEN = maxQ;

    /// <summary>Whether an edge lies beyond the side where items leave to the left or down.</summary>
    public bool IsCannotView(float edge) => offset + edge < Half * Sign;

    /// <summary>Forgets all items; they belong to the scripts.</summary>
    public void Clear() {
        waiting.Clear();
        moving.Clear();
        children.Clear();
        (latestItem, BlockLen) = (null, 0);
    }

    void IRenewed.Renew() => Clear();

    // ---- the way, from -Half at the edge where they come in to Half ----

    int Axis => moveDirection is AutoScrollDirection.Left or AutoScrollDirection.Right ? 0 : 1;
    int Sign => moveDirection is AutoScrollDirection.Left or AutoScrollDirection.Down ? -1 : 1;

    /// <summary>Half of the screen, in units of the canvas.</summary>
    float Half => (SceneObject.GetAbove<Canvas>(true)?.Root.Transform as UIRect ?? (UIRect)Transform).Size[Axis] / 2;

    float CentreOf(UIRect rect) => (rect.AnchoredPosition[Axis] + rect.Size[Axis] * (0.5f - rect.Pivot[Axis])) * Sign;

    /// <summary>The edge that comes last.</summary>
    float TailOf(UIRect rect) => CentreOf(rect) - rect.Size[Axis] / 2;

    void Put(UIRect rect, float centre) {
        var at = rect.Size * (rect.Pivot - new Vector2(0.5f));
        at[Axis] += centre * Sign;
        rect.AnchoredPosition = at;
    }

    void PutOutside(UIRect rect) => Put(rect, -Half - offset - rect.Size[Axis] / 2);

    /// <inheritdoc/>
    protected override void OnUpdate() {
        foreach (var item in waiting) if (item.Rect.Alive()) PutOutside(item.Rect);        // the screen may have another size now
        if (waiting.Count > 0 && (!latestItem.Alive() || TailOf(latestItem) - padding > -Half)) {
            latestItem = waiting[0].Rect;
            moving.Add(waiting[0]);
            waiting.RemoveAt(0);
        }
        float step = moveSpeed * Time.Delta, end = Half + offset;
        foreach (var item in moving) if (item.Rect.Alive()) Put(item.Rect, CentreOf(item.Rect) + step);
        for (int i = moving.Count - 1; i >= 0; i = Math.Min(i, moving.Count) - 1) {
            var item = moving[i];
            bool isGone = !item.Rect.Alive();
            if (!isGone && (returnFunc == null || TailOf(item.Rect!) <= end)) continue;
            moving.RemoveAt(i);                         // before scripts hear of it: they may clear everything, or send it anew
            if (latestItem == item.Rect) latestItem = null;
            if (!isGone) returnFunc.Each(item.childIndex, static (one, child) => one(child), this);
            if (BlockLen == 0) continue;
            BlockLen--;
            Generate();
        }
    }

    void Generate() => generateFunc.Each(one => one(), this);
}

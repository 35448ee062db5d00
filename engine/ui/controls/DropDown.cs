using Engine.Scenes;

namespace Engine.UI;

/// <summary>Shows one of several texts. A click opens the list of all; a press beside it closes it.</summary>
public partial class DropDown : Selectable, IPointerClick {
    const int ListOrder = 30000;

    int value;
    SceneObject? open, cover;

    /// <summary>What can be chosen.</summary>
    [Stored] public List<string> Options { get; private set; } = [];

    /// <summary>Replaces all texts. The value stays if it can.</summary>
    public void SetOptions(IEnumerable<string> texts) {
        var all = texts.ToArray();                      // they may come out of the old ones
        Options.Clear();
        Options.AddRange(all);
        Close();
        Value = value;
        ShowCaption();
    }

    /// <summary>The number of the chosen text.</summary>
    [Stored] public int Value {
        get => value;
        set {
            value = Math.Clamp(value, 0, Math.Max(0, Options.Count - 1));
            if (this.value == value) return;
            this.value = value;
            ShowCaption();
            if (IsInScene) Changed.Raise(value);
        }
    }

    /// <summary>The new value.</summary>
    [Stored] public UIEvent<int> Changed { get; } = new();
    /// <summary>Shows the chosen text.</summary>
    [Stored] public Label? Caption { get; set { field = value; ShowCaption(); } }
    /// <summary>Switched off. It holds one toggle with a label, which is copied for each text.</summary>
    [Stored] public UIRect? List { get; set; }

    /// <inheritdoc/>
    public virtual void OnPointerClick(PointerEvent e) {
        if (e.Button != PointerButton.Left || !CanInteract) return;
        if (open.Alive()) Close(); else Open();
    }

    /// <inheritdoc/>
    protected override void OnEnabled() {
        base.OnEnabled();
        ShowCaption();
    }

    /// <inheritdoc/>
    protected override void OnDisabled() {
        base.OnDisabled();
        Close();
    }

    void ShowCaption() { if (Caption.Alive() && (uint)value < (uint)Options.Count) Caption.Text = Options[value]; }

    void Open() {
        if (!List.Alive() || Options.Count == 0 || Canvas.Above(Transform)?.Root is not { } root) return;
        open = List.SceneObject.Copy(List.Parent, startInactive: true);
        if (open.GetBelow<Toggle>(includeInactive: true) is not { } template) {
            Log.Warning($"The list of \"{Transform.Path}\" has no toggle to copy", this);
            open.DestroyNow();
            return;
        }
        // Also over the panel that it belongs to, however high that lies.
        var panel = Canvas.Above(Transform)!;
        while (!panel.OwnOrder && panel != root) panel = Canvas.Above(panel.Transform.Parent!)!;
        int order = Math.Max(ListOrder, panel.SortingOrder + 2);
        AddCover(root, panel.SortingLayer, order - 1);
        Place(open.Add<Canvas>(), panel.SortingLayer, order);
        var list = (UIRect)open.Transform;
        float chosen = Fill(list, template);
        open.Active = true;
        list.LayoutNow();
        TurnUpIfNeeded(list, root);
        if (open.GetBelow<ScrollView>() is { } scroll) scroll.Position = new(0, 1 - chosen);
    }

    /// <summary>Whether its list is seen.</summary>
    public bool IsOpen => open.Alive();

    /// <summary>The list goes, and nothing is chosen.</summary>
    public void Close() {
        open.Destroy();
        cover.Destroy();
        (open, cover) = (null, null);
    }

    static void Place(Canvas canvas, int layer, int order) => (canvas.OwnOrder, canvas.SortingLayer, canvas.SortingOrder) = (true, layer, order);

    // Lies over everything but the list, and takes the press beside it.
    void AddCover(Canvas root, int layer, int order) {
        cover = new SceneObject("Beside the list", root.Transform) { Layer = SceneObject.Layer };
        Place(cover.Add<Canvas>(), layer, order);
        cover.Add<Image>().Alpha = 0;
        ((UIRect)cover.Transform).Fill();
        cover.Add<PointerTrigger>().On(PointerEventKind.Down).Add(_ => Close());
    }

    // One toggle for each text. Gives where the chosen one stands, 0 to 1.
    float Fill(UIRect list, Toggle template) {
        var item = (UIRect)template.Transform;
        var content = (UIRect)item.Parent!;
        float height = item.Size.Y, start = item.AnchoredPosition.Y;
        bool isPlaced = content.SceneObject.Get<LayoutGroup>() != null;
        for (int i = 0; i < Options.Count; i++) {
            int number = i;
            var copy = item.SceneObject.Copy(content);
            copy.Name = Options[i];
            copy.Active = true;
            if (!isPlaced) ((UIRect)copy.Transform).AnchoredPosition = new(item.AnchoredPosition.X, start - i * height);
            if (copy.GetBelow<Label>(true) is { } label) label.Text = Options[i];
            var toggle = copy.Get<Toggle>()!;
            toggle.IsOn = i == value;
            toggle.Changed.Add(_ => { Value = number; Close(); });
        }
        item.SceneObject.DestroyNow();
        float all = height * Options.Count;
        if (!isPlaced && content != list) content.Size = content.Size with { Y = all };
        // A short list needs less room.
        float seen = content == list ? list.Size.Y : ((UIRect)content.Parent!).Size.Y;
        if (all < seen) list.Size -= new Vector2(0, seen - all);
        return Options.Count > 1 ? value / (Options.Count - 1f) : 0;
    }

    // No room below, but above.
    static void TurnUpIfNeeded(UIRect list, Canvas root) {
        var screen = root.Rect.Area;
        float low = HeightOf(list, list.Area.Y), top = HeightOf((UIRect)list.Parent!, ((UIRect)list.Parent!).Area.YMax);
        if (low >= screen.Y || top + HeightOf(list, list.Area.YMax) - low > screen.YMax) return;
        var position = list.AnchoredPosition;
        list.SetAnchors(new(list.AnchorMin.X, 1 - list.AnchorMax.Y), new(list.AnchorMax.X, 1 - list.AnchorMin.Y));
        list.Pivot = list.Pivot with { Y = 1 - list.Pivot.Y };
        list.AnchoredPosition = position with { Y = -position.Y };

        float HeightOf(UIRect rect, float y) => root.Rect.ToLocal(rect.ToWorld(new(0, y, 0))).Y;
    }
}

using Engine.Graphics;
using Engine.Scenes;

namespace Engine.UI;

/// <summary>Something that a canvas shows: it fills a small mesh whenever it is marked.</summary>
public abstract partial class Graphic : Component {
    static readonly List<Graphic> marked = [], later = [];
    static Material? defaultMaterial;

    readonly UIMesh filled = new();
    Colour colour = Colour.White, tint = Colour.White;
    Material? material, drawnMaterial;
    bool pointerTarget = true, maskable = true, isListed, isFilling, isGeometryOld = true, isMaterialOld = true;
    float colourfulness = 1, exposure = 1;

    /// <summary>Multiplies what it shows.</summary>
    [Stored] public Colour Colour { get => colour; set { if (colour != value) { colour = value; MarkGeometry(); } } }

    /// <summary>The opacity of <see cref="Colour"/>.</summary>
    public float Alpha { get => colour.A; set => Colour = colour with { A = value }; }

    /// <summary>None: <see cref="DefaultMaterial"/>, for a label that of its font.</summary>
    [Stored] public Material? Material { get => material; set { if (material != value) { material = value; MarkMaterial(); } } }

    /// <summary>Pointers meet it; else they go through.</summary>
    [Stored] public bool PointerTarget { get => pointerTarget; set => pointerTarget = value; }

    /// <summary>Masks above cut it.</summary>
    [Stored] public bool Maskable { get => maskable; set { if (maskable != value) { maskable = value; CanvasTree.Mark(Transform); } } }

    /// <summary>1 is full colour, 0 grey.</summary>
    [Stored] public float m_ColorFulness { get => colourfulness; set { if (colourfulness != value) { colourfulness = value; MarkGeometry(); } } }

    /// <summary>1 is full brightness, 0 black. Texts keep it, but don't show it.</summary>
    [Stored] public float m_iExposureValue { get => exposure; set { if (exposure != value) { exposure = value; MarkGeometry(); } } }

    /// <summary>It becomes grey together with what it belongs to. Asked by whoever sets a whole subtree.</summary>
    [Stored] public bool m_IsOpenColorFulness { get; set; } = true;

    /// <summary>It becomes brighter or darker together with what it belongs to. Asked by whoever sets a whole subtree.</summary>
    [Stored] public bool m_IsUseExposure { get; set; } = true;

    /// <summary>From 1, full colour, to 0, grey.</summary>
    public void SetColorFulness(float value) => m_ColorFulness = value;
    /// <summary>From 1, full brightness, to 0, black.</summary>
    public void SetExposureValue(float value) => m_iExposureValue = value;
    /// <summary>Whether it becomes grey together with what it belongs to.</summary>
    public void SetIsOpenFulness(bool on) => m_IsOpenColorFulness = on;
    /// <summary>Whether it becomes brighter or darker together with what it belongs to.</summary>
    public void SetIsUseExposure(bool on) => m_IsUseExposure = on;

    /// <summary>"Default UI Material", with the shader "UI/Default" or <see cref="UIDefaultExShader"/>.</summary>
    public static Material DefaultMaterial => defaultMaterial.Alive() ? defaultMaterial : defaultMaterial = new(OwnShader) { Name = "Default UI Material" };

    /// <summary>The shader of a game for images without a material; none: "UI/Default".</summary>
    public static Shader? UIDefaultExShader {
        get;
        set {
            field = value;
            DefaultMaterial.Shader = OwnShader;
        }
    }

    static Shader OwnShader => UIDefaultExShader is { } shader && shader.Alive() ? shader : Shader.Find("UI/Default")!;

    /// <summary>What it is drawn with, after the modifiers.</summary>
    public Material DrawnMaterial {
        get {
            if (!isMaterialOld && drawnMaterial.Alive()) return drawnMaterial;
            isMaterialOld = false;
            drawnMaterial = material.Alive() ? material : OwnMaterial;
            var components = SceneObject.Components;
            for (int i = 0; i < components.Count; i++)
                if (components[i] is IMaterialModifier modifier && components[i].Enabled) drawnMaterial = modifier.Modify(drawnMaterial);
            return drawnMaterial;
        }
    }

    /// <summary>None: white, or what its material has.</summary>
    public virtual Texture? MainTexture => null;

    /// <summary>The rectangle of its object.</summary>
    public UIRect Rect => UIRect.Of(SceneObject);

    /// <summary>The nearest one above, which shows it.</summary>
    public Canvas? Canvas => Canvas.Above(Transform);

    /// <summary>The nearest clip rectangle above that cuts it.</summary>
    public RectMask? ClippedBy => maskable ? RectMask.Above(this) : null;

    /// <summary>It lies wholly outside of what clips it.</summary>
    public bool IsCulled {
        get {
            for (var mask = ClippedBy; mask != null; mask = RectMask.Above(mask)) if (!mask.Meets(this)) return true;
            return false;
        }
    }

    /// <summary>What it shows, in its own space; brought up to date by the call.</summary>
    public UIMesh Mesh {
        get {
            if (isGeometryOld) Refill();
            return filled;
        }
    }

    /// <summary>Its mesh is filled anew before this frame is drawn.</summary>
    public void MarkGeometry() {
        isGeometryOld = true;
        Enqueue();
    }

    /// <summary>Its material is asked for anew before this frame is drawn.</summary>
    public void MarkMaterial() {
        isMaterialOld = true;
        Enqueue();
    }

    /// <summary>Geometry, material, and the layout that it stands in.</summary>
    public void MarkAll() {
        MarkGeometry();
        MarkMaterial();
        if (Transform is UIRect rect) rect.MarkLayout();
    }

    /// <summary>Fills the empty mesh: here the plain rectangle. Runs when the geometry is marked.</summary>
    protected virtual void FillMesh(UIMesh mesh) {
        var area = Rect.Area;
        Colour32 c = colour;
        Vector4 uv1 = new(0, 0, 0, exposure);
        int first = mesh.Add(new(area.X, area.Y, 0), c, new(0, 0, 0, colourfulness), uv1);
        mesh.Add(new(area.X, area.YMax, 0), c, new(0, 1, 0, colourfulness), uv1);
        mesh.Add(new(area.XMax, area.YMax, 0), c, new(1, 1, 0, colourfulness), uv1);
        mesh.Add(new(area.XMax, area.Y, 0), c, new(1, 0, 0, colourfulness), uv1);
        mesh.AddTriangle(first, first + 1, first + 2);
        mesh.AddTriangle(first + 2, first + 3, first);
    }

    // ---- for other parts of the UI ----

    /// <summary>Used while no material is set.</summary>
    private protected virtual Material OwnMaterial => DefaultMaterial;

    /// <summary>Multiplies its colour in the picture, not in its mesh: the look of controls.</summary>
    internal Colour Tint { get => tint; set { if (tint != value) { tint = value; Shower?.MarkContent(this); } } }

    /// <summary>The canvas that has it in its list.</summary>
    internal Canvas? Shower;

    /// <summary>Its number there.</summary>
    internal int ShownAs;

    /// <summary>Corners and indices that its canvas keeps free for it, since it was once too large for its place.</summary>
    internal (int Vertices, int Indices) Room;

    /// <summary>How many meshes were filled so far, for figures.</summary>
    internal static int FilledCount { get; private set; }

    /// <summary>Fills all marked meshes, after the layout.</summary>
    internal static void RefillMarked() {
        for (int i = 0; i < marked.Count; i++) {        // filling may mark others
            var graphic = marked[i];
            graphic.isListed = false;
            if (!graphic.EnabledInTree) continue;
            if (graphic.isGeometryOld) graphic.Refill();
            graphic.Shower?.MarkContent(graphic);
        }
        marked.Clear();
        foreach (var graphic in later) graphic.Enqueue();
        later.Clear();
    }

    /// <summary>Its mesh as it was last filled.</summary>
    internal UIMesh FilledMesh => filled;

    internal static void Forget() {
        marked.Clear();
        later.Clear();
        defaultMaterial = null;
    }

    internal override void AfterAdd() => UIRect.Of(SceneObject);

    /// <inheritdoc/>
    protected override void OnEnabled() {
        MarkGeometry();
        MarkMaterial();
        CanvasTree.Mark(Transform);
    }

    /// <inheritdoc/>
    protected override void OnDisabled() {
        CanvasTree.Mark(Transform);
        Shower = null;
    }

    void Enqueue() {
        if (isFilling) { if (!later.Contains(this)) later.Add(this); return; }          // it changes every frame
        if (isListed || !EnabledInTree) return;
        isListed = true;
        marked.Add(this);
    }

    void Refill() {
        isGeometryOld = false;
        FilledCount++;
        filled.Clear();
        (filled.Area, filled.Colourfulness, filled.Exposure) = (Rect.Area, colourfulness, exposure);
        isFilling = true;
        try { FillMesh(filled); } catch (Exception e) { Log.Exception(e, this); filled.Clear(); }
        isFilling = false;
        filled.Finish(this);
    }
}

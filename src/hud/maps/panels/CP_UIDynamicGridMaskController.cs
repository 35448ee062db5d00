using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.Hud;

/// <summary>A grid over a map whose cells have one of three colours each: what is known, and what is not. Row 0 is the top one.</summary>
public sealed partial class CP_UIDynamicGridMaskController : Component, IRenewed {
    static readonly ValueName MaskTexture = "_MaskTex", Columns = "_GridCols", Rows = "_GridRows";

    [Stored] int m_Cols = 20, m_Rows = 18;
    [Stored] Colour m_Level1 = Colour.Clear, m_Level2 = Colour.Clear, m_Level3 = Colour.Clear;
    int[,] m_Grid = new int[0, 0];
    Texture2D? m_MaskTex;
    Material? m_Mat;
    Image? m_Img;
    bool isPrepared;

    /// <summary>For scripts, which call it; all is ready before.</summary>
    public void Init() { }

    /// <summary>The colour of a cell, from 0 to 2. It is seen after <see cref="Apply"/>.</summary>
    public void SetVisible(int col, int row, int level) {
        Prepare();
        if ((uint)col < (uint)m_Grid.GetLength(0) && (uint)row < (uint)m_Grid.GetLength(1)) m_Grid[col, row] = level;
    }

    /// <summary>Shows the cells as they are now.</summary>
    public void Apply() {
        Prepare();
        if (m_MaskTex == null) return;
        for (int col = 0; col < m_Grid.GetLength(0); col++)
            for (int row = 0; row < m_Grid.GetLength(1); row++)
                if (m_Grid[col, row] is >= 0 and <= 2 and var level)
                    m_MaskTex.SetPixel(col, m_Grid.GetLength(1) - 1 - row, level == 0 ? m_Level1 : level == 1 ? m_Level2 : m_Level3);
        m_MaskTex.Upload();
    }

    /// <summary>Gives all cells one colour.</summary>
    public void ClearAll(int level) {
        Prepare();
        for (int col = 0; col < m_Grid.GetLength(0); col++) for (int row = 0; row < m_Grid.GetLength(1); row++) m_Grid[col, row] = level;
        Apply();
    }

    // Scripts may fill it before its window was ever open.
    void Prepare() {
        if (isPrepared) return;
        isPrepared = true;
        if (m_Cols is < 1 or > 4096 || m_Rows is < 1 or > 4096) {
            Log.Error($"A grid of {m_Cols} x {m_Rows} cells: expected 1 to 4,096 each way", this);
            return;
        }
        m_Grid = new int[m_Cols, m_Rows];
        m_MaskTex = new(m_Cols, m_Rows) { Filter = TextureFilter.Point, Wrap = TextureWrap.Clamp };
    }

    protected override void OnCreated() {
        Prepare();
        m_Img = SceneObject.Get<Image>();
        if (m_Img == null || m_MaskTex == null) return;
        m_Img.Material = m_Mat = (m_Img.Material ?? Graphic.DefaultMaterial).Copy();
        m_Mat.SetTexture(MaskTexture, m_MaskTex);
        m_Mat.SetFloat(Columns, m_Cols);
        m_Mat.SetFloat(Rows, m_Rows);
    }

    // For the next user the image is as in its template.
    protected override void OnEnabled() { if (m_Mat != null && m_Img.Alive()) m_Img.Material = m_Mat; }

    void IRenewed.Renew() {
        Array.Clear(m_Grid);
        m_MaskTex?.Pixels.Span.Clear();
        m_MaskTex?.Upload();
    }

    protected override void OnDestroyed() {
        m_Mat.Destroy();
        m_MaskTex.Destroy();
    }
}

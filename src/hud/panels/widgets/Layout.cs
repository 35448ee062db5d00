/*
 * Sets children one after another along one axis and, if m_bAdjustSize is set, takes its own size
 * from them. RebuildSize works from below, so that the sizes are known when RebuildLayout, from
 * above, writes positions that depend on them. Panel runs both in this order and then has
 * UpdateNodePos turn the positions into places in the panel. Children that are switched off take
 * neither room nor spacing.
 */
using System.Numerics;
using Engine;

namespace HUDUber;

/// <summary>A row or a column of nodes.</summary>
public partial class Layout : Graphic {
    /// <summary>
    /// ChangeLayout casts a plain number to this, so the order counts: 1 makes a row, 2 a column.
    /// </summary>
    public enum LayoutType { None, Horizontal, Vertical }
    /// <summary>Where nodes of a row stand.</summary>
    public enum AlignType_Horizontal { None, Top, Bottom, Center }
    /// <summary>Where nodes of a column stand.</summary>
    public enum AlignType_Vertical { None, Left, Right, Center }

    [Stored] public LayoutType m_eLayoutType;
    [Stored] public AlignType_Horizontal m_eHorizontalAlign = AlignType_Horizontal.Center;
    [Stored] public AlignType_Vertical m_eVerticalAlign = AlignType_Vertical.Center;
    /// <summary>A row begins at the right, a column at the bottom.</summary>
    [Stored] public bool m_bReverseAlign;
    [Stored] public float m_fSpacing;
    /// <summary>It is as large as its row or column.</summary>
    [Stored] public bool m_bAdjustSize;

    public override partial void Renew();

    internal override void Copy(Graphic src) {
        base.Copy(src);
        var layout = (Layout)src;
        m_eLayoutType = layout.m_eLayoutType;
        m_eHorizontalAlign = layout.m_eHorizontalAlign;
        m_eVerticalAlign = layout.m_eVerticalAlign;
        m_bReverseAlign = layout.m_bReverseAlign;
        m_fSpacing = layout.m_fSpacing;
        m_bAdjustSize = layout.m_bAdjustSize;
    }

    internal override Graphic BuildNew(Panel panel) {
        var layout = (Layout)m_MeshUINodePoolInst.GetNode(GraphicType.Layout)!;
        layout.Copy(this);
        // Puts each new node at its number in m_kNodeList, which Panel has filled to its full
        // length before.
        layout.BuildChildren(this, panel);
        return layout;
    }

    public override bool ChangeLayout(int type) {
        if ((int)m_eLayoutType == type) return false;
        // A number outside the enum places nothing, just like None.
        m_eLayoutType = (LayoutType)type;
        RebuildLayout();
        return true;
    }

    internal override void RebuildSize() {
        base.RebuildSize();
        if (!m_bAdjustSize || m_eLayoutType == LayoutType.None) return;
        var (all, most, count) = (Vector2.Zero, Vector2.Zero, 0);
        foreach (var child in m_kChilds) {
            if (!child.m_bActive) continue;
            var size = child.GetUnscaledSize();
            (all, most, count) = (all + size, Vector2.Max(most, size), count + 1);
        }
        // Gaps lie only between children: widths of 40, 60 and 20 with a spacing of 5 make 130.
        // Without children, Max keeps the number of gaps from being -1.
        all += new Vector2(m_fSpacing * Math.Max(0, count - 1));
        (m_kRect.Width, m_kRect.Height) = m_eLayoutType == LayoutType.Horizontal ? (all.X, most.Y) : (most.X, all.Y);
    }

    internal override void RebuildLayout() {
        if (m_eLayoutType == LayoutType.Horizontal) RebuildHorizontalLayout();
        else if (m_eLayoutType == LayoutType.Vertical) RebuildVerticalLayout();
        base.RebuildLayout();
    }

    void RebuildHorizontalLayout() {
        // The edge where the next child begins. Reversed, in a width of 200 with a spacing of 5, a
        // first child 50 wide gets X 150, and the next one ends at 145.
        float at = m_bReverseAlign ? m_kRect.Width : 0;
        foreach (var child in m_kChilds) {
            if (!child.m_bActive) continue;
            var size = child.GetUnscaledSize();
            child.m_kRect.Y = m_eHorizontalAlign switch {
                AlignType_Horizontal.Center => (m_kRect.Height - size.Y) / 2,
                AlignType_Horizontal.Bottom => 0,
                AlignType_Horizontal.Top => m_kRect.Height - size.Y,
                _ => child.m_kRect.Y
            };
            // This is the child's left edge only if its pivot and anchor are 0, since
            // UpdateNodePos takes X as the way from anchor to pivot.
            child.m_kRect.X = m_bReverseAlign ? at - size.X : at;
            at += m_bReverseAlign ? -size.X - m_fSpacing : size.X + m_fSpacing;
        }
    }

    void RebuildVerticalLayout() {
        // Y grows upwards, so a column begins at the full height: at 100, a child 30 high gets Y
        // 70, and with a spacing of 5 the next has its top at 65.
        float at = m_bReverseAlign ? 0 : m_kRect.Height;
        foreach (var child in m_kChilds) {
            if (!child.m_bActive) continue;
            var size = child.GetUnscaledSize();
            child.m_kRect.X = m_eVerticalAlign switch {
                AlignType_Vertical.Center => (m_kRect.Width - size.X) / 2,
                AlignType_Vertical.Left => 0,
                AlignType_Vertical.Right => m_kRect.Width - size.X,
                _ => child.m_kRect.X
            };
            child.m_kRect.Y = m_bReverseAlign ? at : at - size.Y;
            at += m_bReverseAlign ? size.Y + m_fSpacing : -size.Y - m_fSpacing;
        }
    }
}

/*
 * Shows one mesh of a MapViewRenderer as a graphic of the interface. Each update looks the mesh up
 * by view number and mesh type, and a change moves the draw listener and the material over to the
 * new one. When the mesh reports a draw, OnDraw marks what has to be rebuilt, and FillMesh then
 * copies the vertices, scaled to the rectangle.
 */
using System.Numerics;
using System.Runtime.InteropServices;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.UI;

namespace Client.Hud;

/// <summary>Shows a mesh of a map view, as large as its rectangle.</summary>
public sealed partial class CP_UIMiniMapRawMesh : Graphic {
    static readonly ValueName Texture = "_MainTex", Tint = "_Color";

    [Stored] MiniMapMeshType m_kMiniMapMeshType = MiniMapMeshType.MiniMapPicture;
    [Stored] ulong m_iMapViewId;
    IMHUDMapMesh? m_kMapMesh;
    Material? m_kMaterial;
    Texture? m_kLastTexture;

    /// <summary>The number of the view.</summary>
    public ulong MapViewId {
        get => m_iMapViewId;
        set {
            m_iMapViewId = value;
            RefreshMapMesh();
        }
    }

    /// <inheritdoc/>
    public override Texture? MainTexture => m_kMaterial.Alive() ? m_kMaterial.GetTexture(Texture) : null;

    /// <summary>Looks for the mesh, which may come and go with its view.</summary>
    public void RefreshMapMesh() {
        var found = FindMesh();
        if (found == m_kMapMesh) return;
        // The old mesh is let go before the new one is taken, so that only one mesh calls OnDraw.
        m_kMapMesh?.RemoveOnDrawListener(OnDraw);
        // While disabled it takes no mesh; OnEnabled looks again.
        if (!EnabledInTree) return;
        m_kMapMesh = found;
        found?.AddOnDrawListener(OnDraw);
        Material = m_kMaterial = found?.GetMaterial();
        MarkGeometry();
    }

    IMHUDMapMesh? FindMesh() {
        // The number alone decides which view is meant: the mini and big kinds of picture or
        // sprite lead to the same mesh of that view.
        if (m_kMiniMapMeshType == MiniMapMeshType.None || MapObjMgr.singleton.GetMapView(m_iMapViewId)?.Renderer is not { } renderer) return null;
        return m_kMiniMapMeshType switch {
            MiniMapMeshType.MiniMapPicture or MiniMapMeshType.BigMapPicture => renderer.BgMesh,
            MiniMapMeshType.MiniMapSprite or MiniMapMeshType.BigMapSprite => renderer.SpriteMesh,
            MiniMapMeshType.BigMapDecorate => renderer.DecorateMesh,
            MiniMapMeshType.BigMapText => renderer.TxtMesh,
            _ => null
        };
    }

    /// <inheritdoc/>
    protected override void OnEnabled() {
        base.OnEnabled();
        RefreshMapMesh();
    }

    /// <inheritdoc/>
    protected override void OnUpdate() => RefreshMapMesh();

    /// <inheritdoc/>
    protected override void OnDisabled() {
        base.OnDisabled();
        // Without this the mesh would go on calling a disabled graphic. Clearing the field also
        // lets the next OnEnabled see the same mesh as new and listen to it again.
        m_kMapMesh?.RemoveOnDrawListener(OnDraw);
        (m_kMapMesh, m_kMaterial, m_kLastTexture) = (null, null, null);
        Material = null;
    }

    // The mesh has been made anew.
    void OnDraw() {
        if (MainTexture is var texture && texture != m_kLastTexture) {
            m_kLastTexture = texture;
            MarkMaterial();
        }
        // The vertices carry the colours of the mesh, so this graphic's own colour goes to the
        // material as a tint.
        if (m_kMaterial.Alive() && m_kMaterial.GetColour(Tint) != Colour) m_kMaterial.SetColour(Tint, Colour);
        MarkGeometry();
    }

    /// <inheritdoc/>
    protected override void FillMesh(UIMesh mesh) {
        if (m_kMapMesh == null || MapObjMgr.singleton.GetMapView(m_iMapViewId) is not { } view) return;
        var from = m_kMapMesh.GetMeshVertexData();
        var places = from.Vertices;
        var uvs = from.UVs;
        var colours = from.Colors;
        // Vertices are in pixels of the camera: in a rectangle 212 wide with a camera of 1024, x =
        // 512 becomes 106. The lower limit of 1 avoids a division by zero.
        var scale = Rect.Size / new Vector2(Math.Max(view.Config.CameraPixelWidth, 1), Math.Max(view.Config.CameraPixelHeight, 1));
        float fulness = m_kMiniMapMeshType == MiniMapMeshType.BigMapText ? 0 : m_ColorFulness;
        // Sets the length first so that the span can be written in place; the list must not change
        // its length while the span is in use. UVs and colours are read by the same index, so they
        // need at least as many elements as there are vertices.
        CollectionsMarshal.SetCount(mesh.Vertices, places.Length);
        var to = CollectionsMarshal.AsSpan(mesh.Vertices);
        for (int i = 0; i < to.Length; i++) {
            to[i] = new() {
                Position = new(places[i].X * scale.X, places[i].Y * scale.Y, places[i].Z), Colour = colours[i],
                UV0 = uvs[i] with { W = fulness }, UV1 = new(0, 0, 0, m_iExposureValue)
            };
        }
        // The indices fit unchanged because the vertices were written from 0 on.
        mesh.Triangles.AddRange(from.Triangles);
    }
}

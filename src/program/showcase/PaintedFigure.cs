/*
 * Shows a sprite on a flat mesh of two triangles, drawn with a material of its own on which one
 * Trick can be switched on. OnStart builds mesh and material and then calls Show once; after that
 * CheckDirtyUpdate carries the figure's fields over to the material. The mesh and the copied
 * material belong to this component, and OnDestroyed frees them.
 */
using System.Numerics;
using Client.Stage;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Game.Render;

namespace Client.Showcase;

/// <summary>Somebody painted on a board, who shows one of the things that can be done to such figures.</summary>
public sealed partial class PaintedFigure : RD_RenderBase {
    public enum Trick { None, Lines, ThroughWalls, Ghost, Dissolves }

    /// <summary>
    /// A sprite 192 pixels wide becomes 2 metres wide.
    /// </summary>
    const float PixelsPerMetre = 96;

    [Stored] public Trick Shows;

    /// <summary>
    /// Null until OnStart has got past its checks, which OnDestroyed uses as a sign that the
    /// material is a copy.
    /// </summary>
    Mesh? plane;

    protected override void OnStart() {
        if (m_kSprite?.Texture is not { } texture || !m_kMaterial.Alive()) return;
        m_kMeshRender = SceneObject.Get<MeshRenderer>() ?? SceneObject.Add<MeshRenderer>();
        // Copied, or the trick and the colours would show on whatever else shares the material.
        m_kMeshRender.Material = m_kMaterial = m_kMaterial.Copy();
        var (area, all) = (m_kSprite.Area, new Vector2(texture.Width, texture.Height));
        var half = new Vector3(area.Width, area.Height, 0) / PixelsPerMetre / 2;
        // The board is centred on the mesh offset: 192 by 96 pixels without offset reach from (-1,
        // -0.5) to (1, 0.5).
        Vector3 low = new Vector3(m_kMeshOffset, 0) - half, high = low + half * 2;
        m_kMeshRender.Mesh = plane = new() {
            Name = Name,
            Positions = [low, high with { Y = low.Y }, high, high with { X = low.X }],
            Uv = [new(0, 0), new(1, 0), new(1, 1), new(0, 1)],
            Indices = [0, 1, 2, 2, 3, 0]
        };
        m_kMaterial.SetTexture(ProName_MainTex, texture);
        // Lower and upper corner of the sprite as parts of the texture: 64 pixels from x = 64 in a
        // texture 256 wide give 0.25 to 0.5. The mesh itself can therefore keep plain coordinates
        // from 0 to 1.
        m_kMaterial.SetVector(ProName_SpriteUV, new(area.X / all.X, area.Y / all.Y, (area.X + area.Width) / all.X, (area.Y + area.Height) / all.Y));
        m_kMaterial.SetVector(ProName_MeshOffset, new(m_kMeshOffset, area.Width / PixelsPerMetre, area.Height / PixelsPerMetre));
        Show();
    }

    void Show() {
        switch (Shows) {
            case Trick.Lines: ActiveHighlightOutLine(true, 1, 0.46f, 0.1f, 0.13f, 0.3f, 0.45f, 5, 4, 1, 0.9f); break;
            case Trick.ThroughWalls: SetObstructColor(new(0.3f, 0.8f, 0.8f, 0.35f), new(0.3f, 1, 1, 0.9f)); break;
            case Trick.Ghost: m_kMaterial!.SetInt(ProName_OpenGhost, 1); break;
            case Trick.Dissolves: ActiveDissolve(true, "", 1, 0.6f, 0.2f); break;
        }
    }

    protected override void OnUpdate() => Tick();

    /// <summary>Its fields say how it looks, and may change at any time.</summary>
    public override void CheckDirtyUpdate(bool force) {
        if (!m_kMaterial.Alive()) return;
        m_kMaterial.SetColour(ProName_Color, m_kColor);
        m_kMaterial.SetVector(ProName_Scale, new(m_kScale * m_fLogicScale, 0, 0));
        m_kMaterial.SetFloat(ProName_Rotate, m_kRotate);
        m_kMaterial.SetFloat(ProName_FlipX, m_kFlipX ? 1 : 0);
        // Swings between -0.05 and 0.65, once in 4π, about 12.6 seconds, and is lowest at 1.9
        // seconds of game time.
        if (Shows == Trick.Dissolves) SetDissolveStrength(0.3f - 0.35f * (float)Math.Cos((Time.Game - 1.9) * 0.5));
    }

    protected override void OnDestroyed() {
        base.OnDestroyed();
        // When OnStart gave up early, the material is still the one that was handed in and must
        // not be destroyed here.
        if (!plane.Alive()) return;
        plane.DestroyNow();
        m_kMaterial.DestroyNow();
    }
}

/*
 * Turns named sprites into coloured quads on one material, in pixels from the middle of the map.
 * Init takes the material and makes the vertex list; then each round goes BeginDraw, AddSprite as
 * often as needed, and OnDraw, which builds the triangles and tells the listeners. Sprites are
 * kept by name until OnRelease, and one that is still loading adds no quad, so the caller has to
 * draw again later. As the material shows a single main texture, GetSpriteData switches it for all
 * quads of the mesh, while Fetch leaves it alone.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;

namespace Client.Hud;

/// <summary>The picture of a map, or the icons on it. All its sprites come from one texture, which is that of its material.</summary>
public sealed class MHUDMapMesh(string kMeshName, Action? kInitCompleteCb) : IMHUDMapMesh {
    const int s_iMaxVertNum = 4, Room = 512;
    static readonly ValueName MainTexture = "_MainTex", MainTextureArea = "_MainTex_ST";
    /// <summary>
    /// The grid lines of the sprite being cut. Each AddGrid overwrites them, and all meshes share
    /// them, so grids can't be built on two threads at once.
    /// </summary>
    static readonly Vector2[] s_kVertScratch = new Vector2[s_iMaxVertNum];

    MMeshVertexData m_kMeshVertexData;
    /// <summary>
    /// The sprite ratio reaches only sprites with borders, the map scales only the Texture case of
    /// Add; a cell heeds neither.
    /// </summary>
    float m_fSpriteRatio = 1, m_fMapScaleX = 1, m_fMapScaleY = 1;
    Dictionary<string, SpriteTypeData>? m_kSpriteTypeDic;
    Material? m_kMeshMat;
    Action? m_kInitCallback = kInitCompleteCb, m_OnDrawListeners;
    bool m_bIsInited;

    public bool IsInited => m_bIsInited;
    public MMeshVertexData GetMeshVertexData() => m_kMeshVertexData;
    public Material? GetMaterial() => m_kMeshMat;

    public override string ToString() => kMeshName;

    /// <summary>
    /// Takes over the material, which OnRelease destroys, so no one else should need it afterwards.
    /// BeginDraw, OnDraw and OnRelease rely on the vertex list made here, while Fetch just answers
    /// null before this call.
    /// </summary>
    public void Init(Material? mat) {
        if (m_bIsInited) {
            MDebug.singleton.AddErrorLog("Duplicate init MHUDMapMesh");
            return;
        }
        (m_kMeshMat, m_kMeshVertexData, m_kSpriteTypeDic, m_bIsInited) = (mat, new(Room), MDictionaryPool<string, SpriteTypeData>.Get(), true);
        // Told only once the fields are set, so that the callback can already draw.
        m_kInitCallback.Tell();
        m_kInitCallback = null;
    }

    /// <summary>
    /// Taking the callback off first keeps it from standing in the list twice; one added again
    /// moves to the end.
    /// </summary>
    public void AddOnDrawListener(Action callback) => m_OnDrawListeners = m_OnDrawListeners - callback + callback;
    public void RemoveOnDrawListener(Action callback) => m_OnDrawListeners -= callback;

    /// <summary>Turns its picture over.</summary>
    public void SetFlipType(MapFlipType eType) {
        if (eType is < MapFlipType.None or > MapFlipType.FlipXY) return;
        bool x = eType is MapFlipType.FlipX or MapFlipType.FlipXY, y = eType is MapFlipType.FlipY or MapFlipType.FlipXY;
        // Scale stands in the first two numbers, offset in the last two. Turned over, u is read at
        // 1 − u: scale −1 and offset 1 take 0.25 to 0.75.
        m_kMeshMat?.SetVector(MainTextureArea, new(x ? -1 : 1, y ? -1 : 1, x ? 1 : 0, y ? 1 : 0));
    }

    /// <summary>Makes sprites with borders larger or smaller.</summary>
    public void SetRtSize(float fSize) {
        if (fSize > 0) m_fSpriteRatio = fSize;
        else MDebug.singleton.AddErrorLogF("invalid size {0}", fSize);
    }

    public void SetMapScale(float fScaleX, float fScaleY) => (m_fMapScaleX, m_fMapScaleY) = (fScaleX, fScaleY);

    // ---- each drawing step ----

    public void BeginDraw() => m_kMeshVertexData.ClearAll();

    public void OnDraw() {
        m_kMeshVertexData.UpdateTriangles();
        m_OnDrawListeners.Tell();
    }

    /// <summary>The sprite of a name, which is fetched at the first question and draws nothing until it has come.</summary>
    public SpriteTypeData? GetSpriteData(string? kSpriteName) {
        var sprite = Fetch(kSpriteName);
        if (sprite?.spriteTexture is { } texture && texture.Alive()) Show(texture);
        return sprite;
    }

    /// <summary>The same for later: what is drawn now keeps its texture.</summary>
    internal SpriteTypeData? Fetch(string? name) {
        if (string.IsNullOrEmpty(name) || m_kSpriteTypeDic == null) return null;
        if (m_kSpriteTypeDic.TryGetValue(name, out var known)) {
            if (known.MayTryAgain) known.Load(name, null);
            return known;
        }
        // The entry is in the dictionary before loading begins, so that later questions find it
        // and make no second one.
        var sprite = m_kSpriteTypeDic[name] = new();
        sprite.Load(name, null);
        return sprite;
    }

    /// <summary>It still has another picture than this one, which will come soon.</summary>
    internal bool Awaits(string picture) => m_kMeshVertexData.Vertices.Length > 0 && Fetch(picture) is { IsOnTheWay: true };

    public void AddSprite(string kSpriteName, Vector2 kPosition, Vector2 kScale, Quaternion kRotation, Vector4 kUV) =>
        AddSprite(kSpriteName, kPosition, kScale, kRotation, kUV, Colour.White);

    /// <summary>Adds a sprite, or a part of it, around a place.</summary>
    public void AddSprite(string kSpriteName, Vector2 kPosition, Vector2 kScale, Quaternion kRotation, Vector4 kUV, Colour kColor) {
        if (GetSpriteData(kSpriteName) is { IsLoading: false } sprite) Add(sprite, kSpriteName, kPosition, kScale, kRotation, kUV, kColor);
    }

    internal void Add(SpriteTypeData sprite, string name, Vector2 position, Vector2 scale, Quaternion rotation, Vector4 uv, Colour colour) {
        // Put as a negated test so that NaN is turned away along with zero and negative scales.
        if (!(scale.X > 0 && scale.Y > 0)) {
            MDebug.singleton.AddErrorLogF("spriteName:{0},scale:{1} invalid!!!", name, scale);
            return;
        }
        switch (sprite.type) {
            case SpriteTypeData.Type.Cell: AddCell(sprite, position, scale, rotation, uv, colour); break;
            case SpriteTypeData.Type.Grid3Horizontal or SpriteTypeData.Type.Grid3Vertical or SpriteTypeData.Type.Grid9:
                AddGrid(sprite, position, scale, rotation, colour);
                break;
            case SpriteTypeData.Type.Texture:
                // The picture lies round the middle whatever the position and rotation. With size
                // 256, scale 1 and map scale 2, half is 256 and the quad runs from −256 to 256.
                var half = sprite.size * scale * new Vector2(m_fMapScaleX, m_fMapScaleY) / 2;
                m_kMeshVertexData.AddRect(-half.X, -half.Y, half.X, half.Y, uv.X, uv.Y, uv.Z, uv.W, colour);
                break;
        }
    }

    // ---- shapes ----

    void AddCell(SpriteTypeData sprite, Vector2 position, Vector2 scale, Quaternion rotation, Vector4 uv, Colour colour) {
        var (padding, half) = (sprite.padding, sprite.size / 2);
        // The fractions in uv cut the quad and the texture alike, so a part stays where it lies in
        // the whole sprite. With width 32 and padding of 2 left and 4 right, low is −14 and size
        // 26; uv from 0 to 0.5 then gives −14 to −1.
        Vector2 low = new(padding.X - half.X, padding.Y - half.Y), size = new Vector2(half.X - padding.Z, half.Y - padding.W) - low;
        Vector2 first = sprite.m_UVScratch[0], whole = sprite.m_UVScratch[3] - first;
        AddQuad(
            low + size * new Vector2(uv.X, uv.Y), low + size * new Vector2(uv.Z, uv.W),
            first + whole * new Vector2(uv.X, uv.Y), first + whole * new Vector2(uv.Z, uv.W),
            position, scale, rotation, colour);
    }

    void AddGrid(SpriteTypeData sprite, Vector2 position, Vector2 scale, Quaternion rotation, Colour colour) {
        var size = sprite.size * m_fSpriteRatio;
        var border = SpriteQuads.GetAdjustedBorders(sprite.border * m_fSpriteRatio, size);
        // Four lines each way make nine quads. At width 30, ratio 2, no padding and borders that
        // come out as 20, the lines stand at 0, 20, 40 and 60; less half the size, at −30, −10, 10
        // and 30.
        s_kVertScratch[0] = new Vector2(sprite.padding.X, sprite.padding.Y) * m_fSpriteRatio;
        s_kVertScratch[1] = new(border.X, border.Y);
        s_kVertScratch[2] = size - new Vector2(border.Z, border.W);
        s_kVertScratch[3] = size - new Vector2(sprite.padding.Z, sprite.padding.W) * m_fSpriteRatio;
        for (int x = 0; x < s_iMaxVertNum - 1; x++) {
            for (int y = 0; y < s_iMaxVertNum - 1; y++) {
                Vector2 min = new(s_kVertScratch[x].X, s_kVertScratch[y].Y), max = new(s_kVertScratch[x + 1].X, s_kVertScratch[y + 1].Y);
                Vector2 uvMin = new(sprite.m_UVScratch[x].X, sprite.m_UVScratch[y].Y);
                Vector2 uvMax = new(sprite.m_UVScratch[x + 1].X, sprite.m_UVScratch[y + 1].Y);
                AddQuad(min - size / 2, max - size / 2, uvMin, uvMax, position, scale, rotation, colour);
            }
        }
    }

    // All four corners turn, so that arrows keep their shape.
    void AddQuad(Vector2 min, Vector2 max, Vector2 uvMin, Vector2 uvMax, Vector2 position, Vector2 scale, Quaternion rotation, Colour colour) {
        if (rotation.IsIdentity) {
            (min, max) = (min * scale + position, max * scale + position);
            m_kMeshVertexData.AddRect(min.X, min.Y, max.X, max.Y, uvMin.X, uvMin.Y, uvMax.X, uvMax.Y, colour);
            return;
        }
        Vector2 leftDown = At(min.X, min.Y), leftUp = At(min.X, max.Y), rightUp = At(max.X, max.Y), rightDown = At(max.X, min.Y);
        m_kMeshVertexData.AddRect(leftDown.X, leftDown.Y, leftUp.X, leftUp.Y, rightUp.X, rightUp.Y, rightDown.X, rightDown.Y,
            uvMin.X, uvMin.Y, uvMax.X, uvMax.Y, colour);

        Vector2 At(float x, float y) {
            // Turns first, then scales along the axes of the map. A quarter turn takes (10, 0) to
            // (0, 10), which scale (2, 1) leaves there; scaling first would end at (0, 20).
            var turned = Vector3.Transform(new(x, y, 0), rotation);
            return new Vector2(turned.X, turned.Y) * scale + position;
        }
    }

    void Show(Texture? texture) {
        if (m_kMeshMat.Alive() && texture.Alive() && m_kMeshMat.GetTexture(MainTexture) != texture) m_kMeshMat.SetTexture(MainTexture, texture);
    }

    public void OnRelease() {
        m_kMeshVertexData.ClearAll();
        m_kMeshVertexData.Release();
        m_kMeshMat?.SetTexture(MainTexture, null);
        m_kMeshMat.Destroy();
        if (m_kSpriteTypeDic != null) {
            // Each sprite is closed down while the dictionary is still ours; once back in the pool
            // it may serve another owner.
            foreach (var sprite in m_kSpriteTypeDic.Values) sprite.Uninit();
            MDictionaryPool<string, SpriteTypeData>.Release(m_kSpriteTypeDic);
        }
        (m_kMeshMat, m_kSpriteTypeDic, m_kInitCallback, m_OnDrawListeners) = (null, null, null, null);
    }
}

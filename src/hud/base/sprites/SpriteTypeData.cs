using System.Numerics;
using Engine;
using Engine.Graphics;

namespace Client.Hud;

/// <summary>
/// What the HUD needs to know of a sprite to draw it: where it lies in its texture, and how it is cut.
/// Four numbers mean left, bottom, right, top.
/// </summary>
public sealed class SpriteTypeData {
    /// <summary>How a sprite is cut into cells, of which the outer ones keep their size.</summary>
    public enum Type { None, Cell, Grid3Horizontal, Grid3Vertical, Grid9, Texture }

    const float Least = 1e-6f;
    const double BetweenTries = 10;

    public Type type;
    /// <summary>All of it, and what lies inside its borders, in the texture.</summary>
    public Vector4 outer, inner;
    /// <summary>Pixels.</summary>
    public Vector4 padding, border;
    public Vector2 size;
    /// <summary>The corners of its cells in the texture, from the lower left to the upper right.</summary>
    public readonly Vector2[] m_UVScratch = new Vector2[4];
    public Texture? spriteTexture;

    string _spriteName = "";
    HUD_IResHandle? _resHandle;
    double nextTry = double.MaxValue;

    public void Init(Sprite? sprite) {
        if (sprite.Alive()) {
            outer = sprite.OuterUV;
            inner = sprite.InnerUV;
            padding = sprite.Padding;
            border = sprite.Border;
            size = sprite.Area.Size + new Vector2(padding.X + padding.Z, padding.Y + padding.W);
        } else {
            outer = inner = padding = border = default;
            size = default;
        }
        Cut();
        type = Type.Cell + (inner.X > outer.X + Least ? 1 : 0) + (inner.Y > outer.Y + Least ? 2 : 0);
    }

    public void Init(Texture texture) {
        (outer, inner, padding, border, size) = (default, default, default, default, new(texture.Width, texture.Height));
        Cut();
        type = Type.Texture;
    }

    /// <summary>Fetches a sprite or a texture by its name; the callback gets the texture.</summary>
    public void Load(string spriteName, Action<Texture?>? ac) {
        GiveBack();
        (_spriteName, IsOnTheWay, nextTry) = (spriteName, true, double.MaxValue);
        _resHandle = HUD_DisplayMgr.singleton.GetResLoader()?.Load(spriteName, loaded => Take(loaded, ac));
        IsOnTheWay &= _resHandle != null;
    }

    public bool IsLoading => false;

    /// <summary>It has been asked for, and nobody knows yet whether it comes.</summary>
    internal bool IsOnTheWay { get; private set; }

    /// <summary>It couldn't come some time ago, and may now: perhaps the connection was away.</summary>
    internal bool MayTryAgain => Time.RealAtFrameStart >= nextTry;

    public void Uninit() {
        spriteTexture = null;
        IsOnTheWay = false;
        GiveBack();
    }

    void Take(EngineObject? loaded, Action<Texture?>? ac) {
        IsOnTheWay = false;
        var sprite = loaded as Sprite;
        if (!sprite.Alive() && loaded is not Texture2D) {
            nextTry = Time.RealAtFrameStart + BetweenTries;
            MDebug.singleton.AddErrorLogF("{0} load sprite failed", _spriteName);
            return;
        }
        spriteTexture = sprite != null ? sprite.Texture : (Texture2D)loaded!;
        ac.Tell(spriteTexture);
        if (sprite != null) Init(sprite); else Init(spriteTexture!);
    }

    void GiveBack() {
        if (_resHandle != null) HUD_DisplayMgr.singleton.GetResLoader()?.UnLoad(_resHandle);
        _resHandle = null;
    }

    void Cut() {
        m_UVScratch[0] = new(outer.X, outer.Y);
        m_UVScratch[1] = new(inner.X, inner.Y);
        m_UVScratch[2] = new(inner.Z, inner.W);
        m_UVScratch[3] = new(outer.Z, outer.W);
    }
}

/*
 * Gives default sizes, conversions between whole and fractional coordinates, and static shortcuts
 * to the one DynamicAtlasManager. The manager's own methods take any Component; the overloads here
 * admit just the three display types for which its constructor binds a handler.
 */
using System.Numerics;
using Engine.Graphics;
using Engine.Maths;
using Engine.UI;

namespace Client.UI;

/// <summary>What atlases begin with, and the short way to show a cell.</summary>
public static class DynamicAtlasConst {
    public const int PADDING_DEFAULT = 1;
    public const ATLAS_SIZE MIN_SIZE_DEFAULT = ATLAS_SIZE.SIZE_256, MAX_SIZE_DEFAULT = ATLAS_SIZE.SIZE_4096;

    /// <summary>The device copies textures by itself.</summary>
    public static bool gpuCopyEnable => DynAtlasCopyPolicy.DeviceFlags != 0;

    public static Vector2Int ToVector2Int(Vector2 vector) => new((int)vector.X, (int)vector.Y);
    public static Vector2 ToVector2(Vector2Int vector) => vector;
    /// <summary>
    /// Casts cut toward zero, each number by itself: X 0.6 with width 1.6 ends at 2.2, but becomes
    /// 0 with width 1.
    /// </summary>
    public static RectInt ToRectInt(Rect rect) => new((int)rect.X, (int)rect.Y, (int)rect.Width, (int)rect.Height);
    public static Rect ToRect(RectInt rect) => new(rect.X, rect.Y, rect.Width, rect.Height);

    static DynamicAtlasManager Manager => DynamicAtlasManager.Instance;

    /// <summary>
    /// The old binding is dropped before anything is checked, so after false the display follows no
    /// atlas.
    /// </summary>
    public static bool SetTextureAtlasAt(RawImage display, string? atlasName, int index) => Manager.SetTextureAtlasAt(display, atlasName, index);
    public static bool SetTextureAtlasAt(Image display, string? atlasName, int index) => Manager.SetTextureAtlasAt(display, atlasName, index);
    public static bool SetTextureAtlasAt(SpriteRenderer display, string? atlasName, int index) => Manager.SetTextureAtlasAt(display, atlasName, index);

    /// <summary>
    /// T must be the key type that the atlas was made with: an int key finds no atlas of string
    /// keys and gives false.
    /// </summary>
    public static bool SetTextureAtlas<T>(RawImage display, string? atlasName, T key) where T : notnull => Manager.SetTextureAtlas(display, atlasName, key);
    public static bool SetTextureAtlas<T>(Image display, string? atlasName, T key) where T : notnull => Manager.SetTextureAtlas(display, atlasName, key);
    public static bool SetTextureAtlas<T>(SpriteRenderer display, string? atlasName, T key) where T : notnull =>
        Manager.SetTextureAtlas(display, atlasName, key);

    /// <summary>
    /// Without a binding this does nothing, so it may be called twice.
    /// </summary>
    public static void ClearTextureAtlas(RawImage display) => Manager.ClearTextureAtlas(display);
    public static void ClearTextureAtlas(Image display) => Manager.ClearTextureAtlas(display);
    public static void ClearTextureAtlas(SpriteRenderer display) => Manager.ClearTextureAtlas(display);
}

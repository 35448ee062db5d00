using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Scenes;

namespace Client.Hud;

/// <summary>The sprites of one kind: their table, and the mesh that shows them.</summary>
public sealed class MHUDSpriteMesh {
    public const int MaxVertNum = 4;

    const float Least = 1e-6f;
    static readonly Vector2[] s_VertScratch = new Vector2[4];

    public MESpriteNameToSpriteMap? _nameToSpriteList;
    public MTagToSprite? _NpcHUDConfig, _TagToSprite;
    public MMeshGraphic? _meshGraphic;
    readonly ESpriteType _spriteType;
    readonly MMeshVertexData _meshVertexData;
    MNameToEmojiList? _nameToEmojiList;

    public MHUDSpriteMesh(Transform parent, Asset? configData, string name, int deepZ, int layerID, int bufferNum, ESpriteType spriteType) {
        if (configData == null) {
            Log.Error($"HUD {name} , confidData is null");
            return;
        }
        (_meshVertexData, _spriteType) = (new(bufferNum), spriteType);
        Material? material = null;
        string? fault = null;
        switch (spriteType) {
            case ESpriteType.Normal when Take(out _nameToSpriteList): material = _nameToSpriteList!.GetMaterial(); break;
            case ESpriteType.Emoji when Take(out _nameToEmojiList): material = _nameToEmojiList!.material; break;
            case ESpriteType.Npc when Take(out _NpcHUDConfig): material = _NpcHUDConfig!.GetMaterial(); break;
            case ESpriteType.TagToSprite when Take(out _TagToSprite): material = _TagToSprite!.GetMaterial(); break;
            case ESpriteType.Normal: fault = "_nameToSpriteList is null"; break;
            case ESpriteType.Emoji: fault = "_nameToEmojiList is null"; break;
            case ESpriteType.Npc: fault = "_NpcHUDConfig is null"; break;
            case ESpriteType.TagToSprite: fault = "_TagToSprite is null"; break;
            default: fault = "spriteType is None"; break;
        }
        if (fault != null) MDebug.singleton.AddErrorLog(fault);
        else _meshGraphic = new(parent, name, material, deepZ, layerID);

        bool Take<T>(out T? table) where T : Asset => (table = configData as T) != null;
    }

    /// <summary>Tags can still be asked for afterwards.</summary>
    public void OnRelease() {
        _meshGraphic?.OnRelease();
        (_meshGraphic, _nameToSpriteList, _nameToEmojiList, _NpcHUDConfig) = (null, null, null, null);
    }

    public Sprite? GetTagSprite(string tag) => _TagToSprite?.GetSprite(tag);
    public MNameToEmojiList? GetEmojiList() => _nameToEmojiList;
    public Sprite? GetEmojiSprite(string? emojiName, int emojiIndex) => string.IsNullOrEmpty(emojiName) ? null : _nameToEmojiList?.GetSprite(emojiName, emojiIndex);

    public void AddEmojiSprite(string? emojiName, int emojiIndex, Vector3 position, Vector2 size, bool isNoScale) {
        if (!string.IsNullOrEmpty(emojiName) && _nameToEmojiList != null) _AddSpriteHelper(_nameToEmojiList.GetData(emojiName, emojiIndex), position, size, isNoScale);
    }

    /// <summary>Adds the quads of a sprite around a place of the canvas, unless it is off the screen.</summary>
    public void _AddSpriteHelper(SpriteTypeData? spriteTypeData, Vector3 position, Vector2 size, bool isNoScale) {
        if (spriteTypeData == null || !isNoScale && (size.X < Least || size.Y < Least) || !MMeshCommon.IsUIScreenInner(position, size * 0.5f)) return;
        var middle = new Vector2(position.X, position.Y);
        if (spriteTypeData.type == SpriteTypeData.Type.Cell) AddCell(spriteTypeData, middle, size, isNoScale);
        else if (spriteTypeData.type is SpriteTypeData.Type.Grid3Horizontal or SpriteTypeData.Type.Grid3Vertical or SpriteTypeData.Type.Grid9) AddGrid(spriteTypeData, middle, size);
        else MDebug.singleton.AddErrorLogF("unknown SpriteTypeData type:{0}", spriteTypeData.type);
    }

    /// <summary>Borders that fit into a size: where two of them don't, both shrink alike.</summary>
    public static Vector4 GetAdjustedBorders(Vector4 border, Vector2 size) {
        float across = border.X + border.Z, up = border.Y + border.W;
        if (size.X <= across && across != 0) (border.X, border.Z) = (border.X * size.X / across, border.Z * size.X / across);
        if (size.Y <= up && up != 0) (border.Y, border.W) = (border.Y * size.Y / up, border.W * size.Y / up);
        return border;
    }

    void AddCell(SpriteTypeData sprite, Vector2 middle, Vector2 size, bool isNoScale) {
        if (sprite.size.X < Least || sprite.size.Y < Least) return;
        if (isNoScale) size = sprite.size;
        Vector2 corner = middle - size * 0.5f, scale = size / sprite.size;
        var (min, max) = (new Vector2(sprite.padding.X, sprite.padding.Y), sprite.size - new Vector2(sprite.padding.Z, sprite.padding.W));
        AddRect(corner + min * scale, corner + max * scale, sprite.m_UVScratch[0], sprite.m_UVScratch[3]);
    }

    void AddGrid(SpriteTypeData sprite, Vector2 middle, Vector2 size) {
        var b = GetAdjustedBorders(sprite.border, size);
        s_VertScratch[0] = new(sprite.padding.X, sprite.padding.Y);
        s_VertScratch[1] = new(b.X, b.Y);
        s_VertScratch[2] = size - new Vector2(b.Z, b.W);
        s_VertScratch[3] = size - new Vector2(sprite.padding.Z, sprite.padding.W);
        foreach (ref var point in s_VertScratch.AsSpan()) point += middle - size * 0.5f;
        for (int x = 0; x < 3; x++)
            for (int y = 0; y < 3; y++) {
                Vector2 min = new(s_VertScratch[x].X, s_VertScratch[y].Y), max = new(s_VertScratch[x + 1].X, s_VertScratch[y + 1].Y);
                if (max.X - min.X > Least && max.Y - min.Y > Least)
                    AddRect(min, max, new(sprite.m_UVScratch[x].X, sprite.m_UVScratch[y].Y), new(sprite.m_UVScratch[x + 1].X, sprite.m_UVScratch[y + 1].Y));
            }
    }

    void AddRect(Vector2 min, Vector2 max, Vector2 uvMin, Vector2 uvMax) => _meshVertexData.AddRect(min.X, min.Y, max.X, max.Y, uvMin.X, uvMin.Y, uvMax.X, uvMax.Y);

    /// <summary>What was added, for whoever shows it.</summary>
    internal MMeshVertexData Added => _meshVertexData;
}

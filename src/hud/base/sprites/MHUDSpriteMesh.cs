/*
 * Ties one table of sprites to the mesh that shows them, and gathers their quads. The constructor
 * casts the asset to the table that the sprite type asks for and makes the mesh with that table's
 * material. After that, callers add sprites one by one; each passes the checks in _AddSpriteHelper
 * before SpriteQuads cuts it into the vertex data that Added hands on.
 */
using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Scenes;

namespace Client.Hud;

/// <summary>The sprites of one kind: their table, and the mesh that shows them.</summary>
public sealed class MHUDSpriteMesh {
    public const int MaxVertNum = 4;

    /// <summary>
    /// At most one of the tables is set, the one that fits the sprite type; the lookups of the
    /// others then give null.
    /// </summary>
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
            // Each type has two cases: the first applies only if the cast succeeds, otherwise
            // control falls to the later one, which names the fault. An Emoji mesh given an
            // MTagToSprite fails Take and ends at "_nameToEmojiList is null".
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
        // After a fault there is no mesh, so _meshGraphic has to be checked for null before use.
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
    public Sprite? GetEmojiSprite(string? emojiName, int emojiIndex) =>
        string.IsNullOrEmpty(emojiName) ? null : _nameToEmojiList?.GetSprite(emojiName, emojiIndex);

    public void AddEmojiSprite(string? emojiName, int emojiIndex, Vector3 position, Vector2 size, bool isNoScale) {
        // An emoji that the table doesn't know comes back as null data, which the helper passes
        // over.
        if (!string.IsNullOrEmpty(emojiName) && _nameToEmojiList != null)
            _AddSpriteHelper(_nameToEmojiList.GetData(emojiName, emojiIndex), position, size, isNoScale);
    }

    /// <summary>Adds the quads of a sprite around a place of the canvas, unless it is off the screen.</summary>
    public void _AddSpriteHelper(SpriteTypeData? spriteTypeData, Vector3 position, Vector2 size, bool isNoScale) {
        // A size near zero only matters when the sprite is scaled to it. The screen test gets half
        // the size, as the position is the middle.
        if (spriteTypeData == null || !isNoScale && (size.X < SpriteQuads.Least || size.Y < SpriteQuads.Least)
            || !MMeshCommon.IsUIScreenInner(position, size * 0.5f)) return;
        // The field is readonly and can't be passed by ref, hence the local.
        var to = _meshVertexData;                       // a copy means the same lists
        SpriteQuads.Add(spriteTypeData, position, size, isNoScale, ref to);
    }

    /// <summary>What was added, for whoever shows it.</summary>
    internal MMeshVertexData Added => _meshVertexData;
}

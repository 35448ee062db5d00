/*
 * Looks up how a sprite is cut by role and sprite name, and hands out the material for drawing
 * with it. The friendly and the hostile roles each have a stored list, which the first lookup on
 * that side turns into a dictionary of dictionaries. That index is then kept, so later changes to
 * the lists don't reach it.
 */
using Engine;
using Engine.Assets;
using Engine.Graphics;

namespace Client.Hud;

/// <summary>The sprites of bars, frames and bubbles for each kind of role, friendly or hostile.</summary>
public sealed partial class MESpriteNameToSpriteMap : Asset {
    [Stored] Material? material;
    [Stored] public SpriteAtlas? m_kSpriteAtlas;
    [Stored] public List<RoleToSprite> roleToSpriteList = [], enemyRoleToSpriteList = [];
    internal Material? m_kRuntimeMaterial;
    internal Texture? m_kMainTex;
    Dictionary<ERoleType, Dictionary<ESpriteName, SpriteTypeData>>? m_kDataMap, m_kEnemyDataMap;

    /// <summary>A copy of the template with the texture of the first sprite.</summary>
    public Material? GetMaterial() {
        // The copy is made once and used again while it is alive, so the texture set below never
        // lands in the stored template.
        if (!m_kRuntimeMaterial.Alive()) m_kRuntimeMaterial = material?.Copy();
        // Only the first sprite of the first friendly role is looked at; if that one or the atlas
        // is missing, the material keeps the texture it had.
        if (m_kSpriteAtlas.Alive() && roleToSpriteList is [{ spriteList: [{ sprite: { } first }, ..] }, ..])
            m_kRuntimeMaterial?.SetTexture("_MainTex", m_kMainTex = first.Texture);
        return m_kRuntimeMaterial;
    }

    public SpriteTypeData? GetData(ESpriteName spriteName, ERoleType eRoleType, bool isEnemy) =>
        isEnemy ? GetEnemyData(spriteName, eRoleType) : GetFriendData(spriteName, eRoleType);
    public SpriteTypeData? GetFriendData(ESpriteName spriteName, ERoleType eRoleType) =>
        Find(m_kDataMap ??= Index(roleToSpriteList), spriteName, eRoleType, "Friend");
    public SpriteTypeData? GetEnemyData(ESpriteName spriteName, ERoleType eRoleType) =>
        Find(m_kEnemyDataMap ??= Index(enemyRoleToSpriteList), spriteName, eRoleType, "Enemy");

    static SpriteTypeData? Find(Dictionary<ERoleType, Dictionary<ESpriteName, SpriteTypeData>> map, ESpriteName name, ERoleType role, string side) {
        if (map.TryGetValue(role, out var sprites) && sprites.TryGetValue(name, out var data)) return data;
        MDebug.singleton.AddErrorLog($"NameToSpriteList {side} RoleType: {role} don't exist  SpriteName:{name}");
        return null;
    }

    static Dictionary<ERoleType, Dictionary<ESpriteName, SpriteTypeData>> Index(List<RoleToSprite> roles) {
        var map = new Dictionary<ERoleType, Dictionary<ESpriteName, SpriteTypeData>>(roles.Count);
        foreach (var role in roles) {
            // A role listed twice keeps only its last list, and a name repeated within a role its
            // last sprite. A missing sprite still gets data, but of size zero, for which
            // SpriteQuads adds nothing.
            var sprites = map[role.roleType] = [];
            foreach (var (name, sprite) in role.spriteList ?? []) (sprites[name] = new()).Init(sprite);
        }
        return map;
    }
}

[Stored]
public partial record struct RoleToSprite { public ERoleType roleType; public List<NameToSprite>? spriteList; }

[Stored]
public partial record struct NameToSprite {
    public ESpriteName name;
    public Sprite? sprite;
    internal readonly void Deconstruct(out ESpriteName name, out Sprite? sprite) => (name, sprite) = (this.name, this.sprite);
}

/*
 * Looks up layer numbers by name once, through Layers.Number, and keeps them with their masks in
 * read-only fields for the rest of the run. SceneLayers.Register has to run before anything reads
 * an ID or a mask here, because a later change of names no longer reaches these fields. The names
 * are constants, so using one alone triggers no lookup. Each name must match its entry in
 * SceneLayers exactly, capitals and spaces included.
 */
using Engine;

namespace Client.Base;

/// <summary>
/// The layers that play relies on: each with its name, its number and its mask. The numbers are those of <see cref="SceneLayers"/> when this is first
/// used.
/// </summary>
public static class UT_Layer {
    public const string NAME_DEFAULT = "Default";
    /// <summary>
    /// Static fields are set in the order they are written, so each number must stand before the
    /// mask that is made from it. The mask is the single bit at that number: Default is layer 0, so
    /// its mask is 1.
    /// </summary>
    public static readonly int ID_DEFAULT = Layers.Number(NAME_DEFAULT), MASK_DEFAULT = 1 << ID_DEFAULT;

    public const string NAME_TRANSPARENT_FX = "TransparentFX";
    public static readonly int ID_TRANSPARENT_FX = Layers.Number(NAME_TRANSPARENT_FX), MASK_TRANSPARENT_FX = 1 << ID_TRANSPARENT_FX;

    /// <summary>
    /// The space belongs to the name, as it does in the table of SceneLayers.
    /// </summary>
    public const string NAME_IGNORE_RAYCAST = "Ignore Raycast";
    public static readonly int ID_IGNORE_RAYCAST = Layers.Number(NAME_IGNORE_RAYCAST), MASK_IGNORE_RAYCAST = 1 << ID_IGNORE_RAYCAST;

    public const string NAME_WATER = "Water";
    /// <summary>
    /// Water is number 4, not 3, because the unnamed slot 3 still takes up a place; its mask is 16.
    /// </summary>
    public static readonly int ID_WATER = Layers.Number(NAME_WATER), MASK_WATER = 1 << ID_WATER;

    public const string NAME_UI = "UI";
    public static readonly int ID_UI = Layers.Number(NAME_UI), MASK_UI = 1 << ID_UI;

    public const string NAME_GROUND = "Ground";
    public static readonly int ID_GROUND = Layers.Number(NAME_GROUND), MASK_GROUND = 1 << ID_GROUND;

    public const string NAME_OBSTRUCT = "Obstruct";
    public static readonly int ID_OBSTRUCT = Layers.Number(NAME_OBSTRUCT), MASK_OBSTRUCT = 1 << ID_OBSTRUCT;

    public const string NAME_ROLE = "Role";
    public static readonly int ID_ROLE = Layers.Number(NAME_ROLE), MASK_ROLE = 1 << ID_ROLE;

    public const string NAME_RAYCAST_OBJECT = "RayCastObject";
    public static readonly int ID_RAYCAST_OBJECT = Layers.Number(NAME_RAYCAST_OBJECT), MASK_RAYCAST_OBJECT = 1 << ID_RAYCAST_OBJECT;

    public const string NAME_MINIMAPMESH = "MiniMapMesh";
    public static readonly int ID_MINIMAPMESH = Layers.Number(NAME_MINIMAPMESH), MASK_MINIMAPMESH = 1 << ID_MINIMAPMESH;

    /// <summary>
    /// Spelt with a capital L in OutLine, as are the two faction layers, while PlayerOutline has a
    /// small one.
    /// </summary>
    public const string NAME_ROLEOUTLINE = "RoleOutLine";
    public static readonly int ID_ROLEOUTLINE = Layers.Number(NAME_ROLEOUTLINE), MASK_ROLEOUTLINE = 1 << ID_ROLEOUTLINE;

    public const string NAME_CUTSCENE = "CutScene";
    /// <summary>
    /// Number 12, mask 4096. SceneLayers also puts this layer, Hide and PreRender into
    /// Layers.Unseen.
    /// </summary>
    public static readonly int ID_CUTSCENE = Layers.Number(NAME_CUTSCENE), MASK_CUTSCENE = 1 << ID_CUTSCENE;

    public const string NAME_HIDE = "Hide";
    public static readonly int ID_HIDE = Layers.Number(NAME_HIDE), MASK_HIDE = 1 << ID_HIDE;

    public const string NAME_ROLEGFX = "RoleGfx";
    public static readonly int ID_ROLEGFX = Layers.Number(NAME_ROLEGFX), MASK_ROLEGFX = 1 << ID_ROLEGFX;

    public const string NAME_UIPARTICLE = "UIParticle";
    public static readonly int ID_UIPARTICLE = Layers.Number(NAME_UIPARTICLE), MASK_UIPARTICLE = 1 << ID_UIPARTICLE;

    public const string NAME_TERRAIN = "Terrain";
    public static readonly int ID_TERRAIN = Layers.Number(NAME_TERRAIN), MASK_TERRAIN = 1 << ID_TERRAIN;

    public const string NAME_NPC = "Npc";
    public static readonly int ID_NPC = Layers.Number(NAME_NPC), MASK_NPC = 1 << ID_NPC;

    public const string NAME_MONSTER = "Monster";
    public static readonly int ID_MONSTER = Layers.Number(NAME_MONSTER), MASK_MONSTER = 1 << ID_MONSTER;

    public const string NAME_PLAYER = "Player";
    public static readonly int ID_PLAYER = Layers.Number(NAME_PLAYER), MASK_PLAYER = 1 << ID_PLAYER;

    public const string NAME_PLAYEROUTLINE = "PlayerOutline";
    /// <summary>
    /// Number 21, though it stands before SceneFX with 20: the order here has no effect on the
    /// numbers, which come from the table.
    /// </summary>
    public static readonly int ID_PLAYEROUTLINE = Layers.Number(NAME_PLAYEROUTLINE), MASK_PLAYEROUTLINE = 1 << ID_PLAYEROUTLINE;

    public const string NAME_SCENE_FX = "SceneFX";
    public static readonly int ID_SCENE_FX = Layers.Number(NAME_SCENE_FX), MASK_SCENE_FX = 1 << ID_SCENE_FX;

    public const string NAME_SCENEOBJECT = "SceneObject";
    public static readonly int ID_SCENEOBJECT = Layers.Number(NAME_SCENEOBJECT), MASK_SCENEOBJECT = 1 << ID_SCENEOBJECT;

    public const string NAME_NAVMESHGROUND = "NavMeshGround";
    /// <summary>
    /// Number 24, the first beyond those up to 23 that saved masks rely on; Reflection, which is
    /// 23, has no fields here.
    /// </summary>
    public static readonly int ID_NAVMESHGROUND = Layers.Number(NAME_NAVMESHGROUND), MASK_NAVMESHGROUND = 1 << ID_NAVMESHGROUND;

    public const string NAME_FACTION1OUTLINE = "Faction1OutLine";
    public static readonly int ID_FACTION1OUTLINE = Layers.Number(NAME_FACTION1OUTLINE), MASK_FACTION1OUTLINE = 1 << ID_FACTION1OUTLINE;

    public const string NAME_FACTION2OUTLINE = "Faction2OutLine";
    public static readonly int ID_FACTION2OUTLINE = Layers.Number(NAME_FACTION2OUTLINE), MASK_FACTION2OUTLINE = 1 << ID_FACTION2OUTLINE;

    public const string NAME_PRERENDER = "PreRender";
    /// <summary>
    /// Number 27, mask 134217728. A shift of an int uses only the low five bits of the number, so
    /// masks stay distinct only for layers 0 to 31.
    /// </summary>
    public static readonly int ID_PRERENDER = Layers.Number(NAME_PRERENDER), MASK_PRERENDER = 1 << ID_PRERENDER;
}

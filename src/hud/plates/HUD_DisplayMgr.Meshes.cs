/*
 * Builds the meshes for plates, ties them to the helpers that fill them, and takes both down
 * again. _createHUDMesh makes the meshes through Sprites and Texts, then passes their graphics to
 * the helpers through Open, which also sets how many cells and quads each helper has.
 * _releaseHUDMesh releases the meshes, forgets them and empties the helpers. The HUD transform,
 * the data assembly and the world camera have to be set before the meshes are made; the UI camera
 * may be null.
 */
using Engine;

namespace Client.Hud;

// Plates are drawn kind by kind: each kind has a mesh with its pictures or letters, and a helper that fills it.
public sealed partial class HUD_DisplayMgr {
    /// <summary>
    /// The number of cells a helper gets unless its Open call names another.
    /// </summary>
    const int Most = PlateSeats.Most;

    /// <summary>
    /// These properties are null until _createHUDMesh has run, and again after _releaseHUDMesh.
    /// </summary>
    public MHUDSpriteMesh? m_kGuildIconMesh { get; set; }
    public MHUDSpriteMesh? m_kBloodHUDMesh { get; set; }
    public MHUDSpriteMesh? m_kNpcHUDMesh { get; set; }
    public MHUDSpriteMesh? m_kEmojiHUDMesh { get; set; }
    public MHUDSpriteMesh? m_kRoleIconMesh { get; set; }
    public MHUDTextMesh? m_kNameHUDMesh { get; set; }
    public MHUDTextMesh? m_kGuildNameHUDMesh { get; set; }
    public MHUDSpriteMesh? m_kSkillSpriteHUDMesh { get; set; }
    public MHUDTextMesh? m_kSkillTextHUDMesh { get; set; }
    public MHUDTextMesh? m_kStallTextHUDMesh { get; set; }
    public MHUDSpriteMesh? m_kStallSpriteHUDMesh { get; set; }
    public MHUDTextMesh? m_kBubbleTextHUDMesh { get; set; }
    public MHUDTextMesh? m_kNpcShopTextHUDMesh { get; set; }
    public MHUDSpriteMesh? m_kNpcShopSpriteHUDMesh { get; set; }

    /// <summary>
    /// Helpers are made once with the manager and never replaced; they are only opened and emptied.
    /// Until they are opened, asking them for a cell gives false.
    /// </summary>
    internal readonly HUDSpriteHelper m_kEmojiHelper = new("EmojiHelper"), m_kBarHelper = new("BarHelper"),
        m_kGuildIconHelper = new("GuildIconHelper"), m_kRoleIconHelper = new("RoleIconHelper"), m_kSkillBgHelper = new("SkillBgHelper");
    internal readonly HUDTextHelper m_kSkillTextHelper = new("skillWordHelper"), m_kTextHelper = new("WordHelper"),
        m_kTitleTextHelper = new("TitleWordHelper"), m_kStallTextHelper = new("StallWordHelper");
    internal readonly HUDSpriteHelper m_kStallBgHelper = new("StallBgHelper");
    internal readonly HUDTextHelper m_kBubbleTextHelper = new("BubbleTextHelper"), m_kNpcShopTextHelper = new("NpcShopWordHelper");
    internal readonly HUDSpriteHelper m_kNpcShopBgHelper = new("NpcShopBgHelper");

    /// <summary>Makes the mesh of each kind, and opens its helper.</summary>
    internal void _createHUDMesh() {
        // The meshes come before the helpers because Open reads them; a helper that is handed null
        // stays closed. The texts of skills, stalls and NPC shops have a depth one less than their
        // pictures, such as -10 and -9 for skills, so change such a pair together.
        m_kSkillTextHUDMesh = Texts("SkillText", -10);
        m_kSkillSpriteHUDMesh = Sprites("RoleBarToSpriteList", "SkillBar", -9, 128, ESpriteType.Normal);
        m_kGuildIconMesh = Sprites("TagToGuildIcon", "GuildIcon", -3, 64, ESpriteType.TagToSprite);
        m_kRoleIconMesh = Sprites("TagToRoleIcon", "RoleIcon", -3, 64, ESpriteType.TagToSprite);
        m_kNameHUDMesh = Texts("Names", -2);
        m_kGuildNameHUDMesh = Texts("GuildNames", -2);
        // Reads the same table as the skill bars, but is a mesh of its own with another depth.
        m_kBloodHUDMesh = Sprites("RoleBarToSpriteList", "Blood", -1, 128, ESpriteType.Normal);
        m_kNpcHUDMesh = Sprites("NpcHUDConfig", "Npc", -2, 128, ESpriteType.Npc);
        m_kEmojiHUDMesh = Sprites("NameToEmojiList", "Emoji", -1, 128, ESpriteType.Emoji);
        m_kStallTextHUDMesh = Texts("StallText", -9);
        m_kStallSpriteHUDMesh = Sprites("TagToStallIcon", "StallIcon", -8, 128, ESpriteType.TagToSprite);
        m_kBubbleTextHUDMesh = Texts("BubbleText", -2);
        m_kNpcShopTextHUDMesh = Texts("NpcShopText", -9);
        m_kNpcShopSpriteHUDMesh = Sprites("TagToNpcShopIcon", "NpcShopIcon", -8, 128, ESpriteType.TagToSprite);

        // So many quads has one element of each kind: a bar is a frame of nine pieces, and what fills it.
        Open(m_kEmojiHelper, m_kEmojiHUDMesh?._meshGraphic, 1);
        // 64 quads hold, for example, seven frames of nine pieces and one more quad;
        // CellData.AddUV drops what goes beyond. This helper also gets twice the usual number of
        // cells. When they run out, Create first drops those without a valid owner, and returns
        // false if that frees none.
        Open(m_kBarHelper, m_kBloodHUDMesh?._meshGraphic, 64, 2 * Most);
        Open(m_kGuildIconHelper, m_kGuildIconMesh?._meshGraphic, 2);
        Open(m_kRoleIconHelper, m_kRoleIconMesh?._meshGraphic, 2);
        // Ten quads are just enough for one frame of nine pieces and one quad more.
        Open(m_kSkillBgHelper, m_kSkillSpriteHUDMesh?._meshGraphic, 10);
        Open(m_kStallBgHelper, m_kStallSpriteHUDMesh?._meshGraphic, 10);
        Open(m_kNpcShopBgHelper, m_kNpcShopSpriteHUDMesh?._meshGraphic, 10);
        // The 1 does not limit the letters of a text: SetWordCell adds them up to 255 quads,
        // counting what the cell already holds.
        Open(m_kSkillTextHelper, m_kSkillTextHUDMesh?.m_kMeshGraphic, 1);
        Open(m_kTextHelper, m_kNameHUDMesh?.m_kMeshGraphic, 1, 2 * Most);
        Open(m_kTitleTextHelper, m_kGuildNameHUDMesh?.m_kMeshGraphic, 1);
        Open(m_kStallTextHelper, m_kStallTextHUDMesh?.m_kMeshGraphic, 1);
        Open(m_kBubbleTextHelper, m_kBubbleTextHUDMesh?.m_kMeshGraphic, 1);
        Open(m_kNpcShopTextHelper, m_kNpcShopTextHUDMesh?.m_kMeshGraphic, 1);
    }

    internal void _releaseHUDMesh() {
        // Pictures and letters have different mesh types, hence two arrays. A mesh that was not
        // made is skipped. A new mesh has to be added here and to the assignments below.
        foreach (var mesh in new[] {
            m_kBloodHUDMesh, m_kNpcHUDMesh, m_kEmojiHUDMesh, m_kGuildIconMesh,
            m_kRoleIconMesh, m_kSkillSpriteHUDMesh, m_kStallSpriteHUDMesh, m_kNpcShopSpriteHUDMesh
        }) mesh?.OnRelease();
        foreach (var mesh in new[] {
            m_kNameHUDMesh, m_kSkillTextHUDMesh, m_kGuildNameHUDMesh,
            m_kStallTextHUDMesh, m_kNpcShopTextHUDMesh, m_kBubbleTextHUDMesh
        }) mesh?.OnRelease();
        // Cleared so that whoever reads these properties doesn't get a released mesh.
        m_kBloodHUDMesh = m_kNpcHUDMesh = m_kEmojiHUDMesh = m_kGuildIconMesh = null;
        m_kRoleIconMesh = m_kSkillSpriteHUDMesh = m_kStallSpriteHUDMesh = m_kNpcShopSpriteHUDMesh = null;
        m_kNameHUDMesh = m_kSkillTextHUDMesh = m_kGuildNameHUDMesh = m_kStallTextHUDMesh = m_kNpcShopTextHUDMesh = m_kBubbleTextHUDMesh = null;
        // Disposes the cells and sets the owners' indexes to -1, so that no owner goes on using a
        // cell that is gone. The helpers themselves stay and can be opened again.
        foreach (var helper in Helpers) helper.UnInit();
    }

    /// <summary>
    /// Built at the first read and then kept, which works because the helper fields are readonly. A
    /// helper missing from this list would not be emptied by _releaseHUDMesh.
    /// </summary>
    HUDBaseHelper[] Helpers => field ??= [
        m_kEmojiHelper, m_kTextHelper, m_kBarHelper, m_kGuildIconHelper, m_kTitleTextHelper, m_kRoleIconHelper,
        m_kSkillBgHelper, m_kSkillTextHelper, m_kStallTextHelper, m_kStallBgHelper,
        m_kBubbleTextHelper, m_kNpcShopTextHelper, m_kNpcShopBgHelper
    ];

    /// <summary>
    /// The table names the configuration the pictures come from, and type goes with it: tables
    /// whose names begin with TagTo use TagToSprite.
    /// </summary>
    MHUDSpriteMesh Sprites(string table, string name, int depth, int room, ESpriteType type) =>
        new(m_kHUDTransform!, m_kDataAssembly!.GetHUDMeshConfigData(table), name, depth, m_iHUDLayerId, room, type);
    /// <summary>
    /// Text meshes share one font table, one font name and one size, and differ only in name and
    /// depth.
    /// </summary>
    MHUDTextMesh Texts(string name, int depth) =>
        new(m_kHUDTransform!, m_kDataAssembly!.GetHUDMeshConfigData("NameToFontList"), EFontName.Common, name, depth, m_iHUDLayerId, 512);
    /// <summary>
    /// Generic, so that sprite and text helpers are opened alike, with the same cameras and root.
    /// As quads is a byte, a cell can be given 255 at most.
    /// </summary>
    void Open<T>(HUDCellHelper<T> helper, MMeshGraphic? mesh, byte quads, int most = Most) where T : unmanaged, ICell =>
        helper.Open(mesh, most, quads, m_kWorldCamera!, m_kUICamera, m_kHUDTransform!);
}

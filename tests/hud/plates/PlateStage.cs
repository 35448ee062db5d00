/*
 * Runs the HUD display on a camera, a canvas and data made in code, so that tests can show role
 * plates with known sizes. The stage is itself the resource loader: it keeps the callback of a
 * load until Arrive builds the data and hands them over, which lets a test look at the time before
 * that. Show then adds a plate and Frame draws it. The display is a singleton and the config is
 * held in a static field, so Dispose has to clear both.
 */
using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;
using HUD.Font;

namespace Client.Hud;

/// <summary>
/// Plates before a camera that looks along Z, on a canvas of 1000 x 1000.
/// At 10 metres a unit is a unit of the canvas; letters are 10 wide and 20 high.
/// </summary>
sealed class PlateStage : HUD_IResLoader, IDisposable {
    /// <summary>
    /// Arrive makes a text style for each of these names, all alike in size and offset.
    /// </summary>
    static readonly string[] styles = [
        "MonsterName", "TitleName", "GuildName", "ChantBarText", "SkillName", "StallName", "BubbleText", "NpcShopName",
        "RoleName", "RoleDeadName", "GuildDeadName", "TitleDeadName",
        "Npc1Name", "Camp1Name", "Camp2Name", "Camp3Name", "OtherGuildName", "OtherTitleName",
        "EnemyGuildName", "EnemyTitleName", "EnemyGuildDeadName", "EnemyTitleDeadName"
    ];

    public readonly Camera Eye = new SceneObject("Eye") { Tag = "MainCamera" }.Add<Camera>();
    public readonly HUD_DisplayMgr Display = HUD_DisplayMgr.singleton;
    public readonly HUDConfigScriptObject Config = new() {
        HUDGlobalScale = 10, HUDPlayerDistanceScaleClamp = new(0.6f, 1.5f), HPBarBGSize = new(104, 14),
        MPBarBGSize = new(104, 12), ChantBarBGSize = new(104, 14), HPBarInnerSize = new(100, 10),
        HPBarExtraOffset = 40, StallTipsTopOffset = 60, StallTipFrameBorderOffset = new(101, 41), DeathIconAlpha = 60
    };
    /// <summary>
    /// Holds one callback only: a later load takes the place of an earlier one.
    /// </summary>
    Action<EngineObject?>? waiting;

    /// <summary>
    /// Without data the stage stays as it is before anything has loaded, until the test calls
    /// Arrive.
    /// </summary>
    public PlateStage(bool hasData = true) {
        (Eye.FieldOfView, Eye.Aspect) = (90, 1);
        var canvas = new SceneObject("Canvas").Add<Canvas>();
        canvas.Mode = CanvasMode.World;
        var rect = (UIRect)canvas.Transform;
        rect.Size = new(1000);
        rect.Position = new(0, 0, 700);                 // where the eye sees it
        Display.SetUIHUDNode(rect);
        Display.SetCameras(Eye, null);
        // The loader has to be known before Init, and a callback has to be waiting before Arrive,
        // or the data would reach nobody.
        Display.SetResLoader(this);
        Display.Init();
        Display.SetHUDGlobalScale(0.1f, 0);
        if (hasData) Arrive();
    }

    /// <summary>The data of the HUD come.</summary>
    public void Arrive() {
        // This one sprite serves as every picture, so tests can't tell bars or icons apart by it.
        var sprite = new Sprite(new Texture2D(20, 20));
        var material = new Material(Shader.Find("Sprite"));
        var data = new SceneObject("Data").Add<DataAssembly>();
        (data.sprite, data.mat, data.m_kHUDConfig) = (sprite, material, Config);
        data.m_kHUDTextConfigAssembly = data.SceneObject.Add<TextConfigAssembly>();
        data.m_kHUDTextConfigAssembly.mTextConfigDatas = [.. styles.Select(static name => {
            var style = Asset.Parse<MTextConfigData>("""{ "type": "MTextConfigData", "fontSize": 20, "textUIOffset": [0, 0, 0] }""");
            style.Name = name;
            return style;
        })];
        var bars = new List<NameToSprite>(Enum.GetValues<ESpriteName>().Select(name => new NameToSprite { name = name, sprite = sprite }));
        // All roles share the same list of bars, on both sides, so a change to one entry would
        // show for each of them.
        var roles = new List<RoleToSprite>(Enum.GetValues<ERoleType>().Select(role => new RoleToSprite { roleType = role, spriteList = bars }));
        TagToSprite Tag(string name) => new() { Tag = name, InnerSprite = sprite };
        // The first two tags are known but have no picture, the other two have one.
        List<TagToSprite> none = [new() { Tag = "0" }, new() { Tag = "Icon1" }, Tag("Guild1"), Tag("mark")];
        List<TagToSprite> signs = [Tag("sign"), Tag("npcShop_icon"), Tag("npcShop_bg")];
        data.m_kHUDMeshConfigDataList = [
            new MNameToFontList { Name = "NameToFontList", datas = [new() { name = EFontName.Common, font = new PlainFont() }] },
            new MESpriteNameToSpriteMap { Name = "RoleBarToSpriteList", roleToSpriteList = roles, enemyRoleToSpriteList = roles },
            .. new[] { "TagToGuildIcon", "TagToRoleIcon", "TagToStallIcon", "TagToNpcShopIcon", "NpcHUDConfig" }.Select(name => {
                var table = Asset.Parse<MTagToSprite>("""{ "type": "MTagToSprite", "material": "Standard" }""");
                (table.Name, table.TagSpriteList) = (name, name is "TagToGuildIcon" or "TagToRoleIcon" ? none : signs);
                return table;
            }),
            new MNameToEmojiList { Name = "NameToEmojiList", nameToEmojiList = [new() { emojName = "joy", spriteList = [sprite, sprite] }] } ];
        // The callback gets the scene object and not the component on it. It isn't forgotten
        // afterwards, so a second Arrive hands over new data the same way.
        waiting?.Invoke(data.SceneObject);
    }

    /// <summary>
    /// Adds a plate and then ties its head part to the same transform, so both follow one target.
    /// Returns the id by which the plate is known from then on.
    /// </summary>
    public int Show(Transform over, string name, ERoleType role = ERoleType.Other, ECampRelation side = ECampRelation.FriendActive) {
        int id = HUD_Helper.ShowRoleHUD(over, 1, 1, 0, name, 0, role, false, false, side);
        HUD_Helper.HUDSetHeadHudTransform(id, over);
        return id;
    }

    public static Transform At(float x, float y, float z) {
        var at = new SceneObject("Place").Transform;
        at.Position = new(x, y, z);
        return at;
    }

    /// <summary>One frame, as the driver runs it.</summary>
    public void Frame(bool isSlow = false) {
        // Engine time only passes when asked for, so a plain frame shows a plate before anything
        // that takes time has moved on. The late update comes before the mesh calculation, which
        // is started and finished here so that its result can be read at once.
        if (isSlow) App.RunFrames(1);
        HUD_Helper.HUDLateUpdate();
        Display.StartCalcHUDMeshData();
        Display.FinishCalcHUDMeshData();
    }

    /// <summary>Until all that comes or goes slowly has done so.</summary>
    public void Settle() { for (int i = 0; i < 60; i++) Frame(isSlow: true); }

    /// <summary>
    /// Only "shine" is answered at once, and its callback runs before the caller has the handle.
    /// Any other path is taken for the HUD data and waits for Arrive, with an empty handle given
    /// meanwhile.
    /// </summary>
    public HUD_IResHandle Load(string dataLocation, Action<EngineObject?>? callback) {
        if (dataLocation != "shine") {
            waiting = callback;
            return new UI_HUDResHandle();
        }
        var shine = new SceneObject("shine");
        callback?.Invoke(shine);
        return new UI_HUDResHandle { m_kObject = shine };
    }

    public void UnLoad(HUD_IResHandle handle) { }

    public void Dispose() {
        // Scripts are forgotten while the display is still there.
        HUD_Helper.ForgetScripts();
        Display.Uninit();
        // The field is static and would hand this stage's config to the next test.
        HUDBaseHelper.m_kHUDConfig = null;
    }

    /// <summary>
    /// A font with the same measures for each character, so widths can be counted: "abc" is 30 wide
    /// at any size and in any style.
    /// </summary>
    sealed class PlainFont : BaseFont {
        /// <summary>
        /// Nothing to prepare, as there is no texture to draw characters into.
        /// </summary>
        public override void RequestCharactersInTexture(string characters, int size, HUD.Font.FontStyle style) { }
        public override bool GetCharacterInfo(char ch, out CharacterInfo info, int size, HUD.Font.FontStyle style, char prevCh) {
            // The measures are filled in even for a character the font lacks; only the result
            // tells that it is missing.
            info = new() { advance = 10, maxX = 10, maxY = 20, style = style };
            return HasCharacter(ch);
        }
        public override Texture2D? GetTexture() => null;
        /// <summary>
        /// Characters from 0x2000 on are missing, so a test can ask for one such as U+4E2D. The box
        /// is at U+25A1 and would be missing too, but is let through so that it can stand in for
        /// others.
        /// </summary>
        public override bool HasCharacter(char ch) => ch < 0x2000 || ch == '□';
        public override Material? FontMaterial { get; } = new(Shader.Find("Sprite"));
        public override bool IsAtlasStatic => true;
        public override float lineHeight => 20;
    }
}

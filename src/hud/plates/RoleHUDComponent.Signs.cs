/*
 * Builds the speech bubble, the skill tip and the signs of stalls and shops. A setter first stores
 * its values, then takes cells from the display's helpers, writes and centres the text, and puts a
 * ground behind it. If config, owner or a cell is lacking, it stops after storing, and LayOutSigns
 * can replay the values later. Ground and Icon also record the room taken in the matching
 * PlateSign, from which the component's Extent is made. The empty bubble and the spoken text share
 * one ground cell, so the later of the two calls decides what is seen there.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;

namespace Client.Hud;

// What stands over the head for a while, or because something is sold there. It is made at once; all values are kept, to make it anew.
public sealed partial class RoleHUDComponent {
    (string? Text, int Ground) bubble;
    (string? Ground, string? Icon, int Colour) stall;
    (string? Name, string? Icon) shop;
    /// <summary>
    /// Null means that there is no tip to replay; the setter turns a null argument into an empty
    /// string, which clears the words and the ground.
    /// </summary>
    string? skillTip;
    string stallName = "";
    bool isBubbleShown;

    /// <summary>Hears taps on the sign.</summary>
    public Action? HudclickHandler { get; private set; }
    /// <summary>Of the name on the shop's sign.</summary>
    public float lineTextWidth { get; private set; }

    bool CanWrite => m_kHudConfig != null && m_kOwner != null;

    /// <summary>
    /// Replays the stored values through the same setters. Passing null as click handler keeps the
    /// present one.
    /// </summary>
    void LayOutSigns() {
        if (skillTip != null) SetSkillDisplayText(skillTip);
        // The empty bubble comes before the text because both use one ground cell: if there is
        // text, its ground replaces this one.
        if (isBubbleShown) { RemoveBubbleGround(); SetBubble(true); }
        if (!string.IsNullOrEmpty(bubble.Text)) SetBubbleText(bubble.Text, bubble.Ground);
        // SetStallDisplayText stores an empty string for a missing icon, so null here means that
        // no stall sign was set.
        if (stall.Icon != null) {
            // The colour has to be copied first, because SetStallDisplayText puts -1 in its place.
            // A copy of -1 is then ignored by SetStallDisplayTextColor.
            int colour = stall.Colour;
            SetStallDisplayText(stallName, stall.Ground, stall.Icon, null);
            SetStallDisplayTextColor(colour);
        }
        if (shop.Name != null) ShowNpcShopHUD(shop.Name, shop.Icon, null);
        if (mark.Icon != null) SetCommanderOrMarkIcon(mark.Icon, mark.Effect);
    }

    /// <summary>What somebody is doing right now, in a frame; nothing takes it away.</summary>
    public void SetSkillDisplayText(string? skillName) {
        skillTip = skillName ??= "";
        if (!CanWrite || !Take(Display.m_kSkillTextHelper, m_kSkillNameWordCellIdx) || !Take(Display.m_kSkillBgHelper, m_kSkillNameBgSpriteCellIdx)) return;
        var config = m_kHudConfig!;
        var (helper, cellIdx) = (Display.m_kSkillTextHelper, m_kSkillNameWordCellIdx);
        var size = Write(helper, cellIdx, Display.m_kNameHUDMesh, skillName, "SkillName.asset");
        float height = 0;
        if (skillName != "" && config.SkillTipSuffix != "") {
            // The suffix goes into the same cell as the name. size.X is passed by reference, so
            // the centring below uses the width left there, while the separate height keeps size.Y
            // that of the name.
            helper.SetWordCell(Display.m_kNameHUDMesh, cellIdx, config.SkillTipSuffix, "SkillName.asset", ref size.X, ref height, true, 0, false);
        }
        // Centres the words on the anchor: a size of 80 by 20 with an offset of 100 moves them by
        // -40 and 90.
        helper.WordMove(cellIdx, -size.X / 2, config.SkillTipTopOffset - size.Y / 2);
        // Emptied even when no ground follows, so that a cleared tip leaves neither picture nor
        // extent behind.
        EmptyGround(Display.m_kSkillBgHelper, m_kSkillNameBgSpriteCellIdx);
        if (skillName != "") {
            var ground = Display.m_kSkillSpriteHUDMesh?._nameToSpriteList?.GetData(ESpriteName.SkillNameBg, ERoleType.Player, m_bIsEnemy);
            Ground(Display.m_kSkillBgHelper, m_kSkillNameBgSpriteCellIdx, ground,
                config.SkillTipTopFrameExtraOffset + config.SkillTipTopOffset, size + config.SkillTipFrameBorderOffset);
        }
    }

    /// <summary>An empty bubble: somebody is about to speak.</summary>
    public void SetBubble(bool status) {
        // Has to be read before isBubbleShown is overwritten: the text gets its own ground back
        // only on the change from shown to hidden, not on a repeated false.
        bool ends = isBubbleShown && !status;
        isBubbleShown = status;
        if (!status) {                                  // what is said meanwhile stays, on its own ground
            if (!string.IsNullOrEmpty(bubble.Text)) { if (ends) SetBubbleText(bubble.Text, bubble.Ground); } else RemoveBubbleGround();
        }
        else if (CanWrite && Take(m_kBarHelper, m_kBubbleBgCellIndex))
            Ground(m_kBarHelper, m_kBubbleBgCellIndex, _getSpriteTypeData(ESpriteName.Bubble, ERoleType.NormalNpc, false), 170, new(60));
    }

    /// <summary>What somebody says, at its own height. Long texts stand higher, so that they leave name and face free.</summary>
    public void SetBubbleText(string? text, int bgIndex) {
        bubble = (text ??= "", bgIndex);
        if (text == "") isBubbleShown = false;          // an empty bubble goes, too
        if (!CanWrite || !Take(Display.m_kBubbleTextHelper, m_kBubbleTextCellIndex) || !Take(m_kBarHelper, m_kBubbleBgCellIndex)) return;
        var config = m_kHudConfig!;
        var size = Write(Display.m_kBubbleTextHelper, m_kBubbleTextCellIndex, Display.m_kBubbleTextHUDMesh, text, "BubbleText.asset");
        // The lowest centre at which the bubble clears the lines below. With a text height of 40,
        // NpcDialogHeightSize 20, BetweenLines 5 and a name line of 10, least is 45; if
        // NpcDialogHeightOffset is 30, text and ground both rise by 15.
        float least = (size.Y + config.NpcDialogHeightSize) / 2 + BetweenLines + (IsShowNameLine() ? config.NamePlateExtraOffset : 0);
        float up = Math.Max(0, least - config.NpcDialogHeightOffset);
        Display.m_kBubbleTextHelper.WordMove(m_kBubbleTextCellIndex, -size.X / 2, size.Y / 2 + config.NpcDialogTextHeightOffset + up);
        EmptyGround(m_kBarHelper, m_kBubbleBgCellIndex);
        if (text == "") return;
        // A positive bgIndex is taken as the number of an ESpriteName; zero or less gives the
        // default ground.
        var ground = bgIndex > 0 ? (ESpriteName)bgIndex : ESpriteName.SkillNameBg;
        // The padding is added after the text has been centred by its bare size, so it widens the
        // ground and does not move the words.
        size += new Vector2(ground == ESpriteName.Hud_DialogBg_1 ? config.NpcDialogSurpriseWidthSize : config.NpcDialogWidthSize, config.NpcDialogHeightSize);
        Ground(m_kBarHelper, m_kBubbleBgCellIndex, _getSpriteTypeData(ground, ERoleType.NormalNpc, m_bIsEnemy), config.NpcDialogHeightOffset + up, size);
    }

    /// <summary>
    /// Forgets the stored values as well, or LayOutSigns would bring the bubble back. Unlike
    /// SetBubbleText with an empty text, it gives the cells back to their helpers.
    /// </summary>
    public void ClearBubbleTexts() {
        (bubble, isBubbleShown) = (default, false);
        Display.m_kBubbleTextHelper.RemoveText(m_kBubbleTextCellIndex);
        RemoveBubbleGround();
    }

    /// <summary>The sign of a stall: its name, in a frame with an icon. Without a handler the one before stays.</summary>
    public void SetStallDisplayText(string? stallName, string? bgName, string? iconName, Action? clickHandler) {
        HudclickHandler = clickHandler ?? HudclickHandler;
        (this.stallName, stall) = (stallName ??= "", (bgName, iconName ?? "", -1));
        if (!CanWrite || !Take(Display.m_kStallTextHelper, m_kStallNameWordCellIdx) || !Take(Display.m_kStallBgHelper, m_kStallNameBgSpriteCellIdx)) return;
        var config = m_kHudConfig!;
        var size = Write(Display.m_kStallTextHelper, m_kStallNameWordCellIdx, Display.m_kStallTextHUDMesh, stallName, "StallName.asset");
        Display.m_kStallTextHelper.WordMove(m_kStallNameWordCellIdx, config.StallTipsWordsOffset - size.X / 2, config.StallTipsTopOffset - size.Y / 2);
        EmptyGround(Display.m_kStallBgHelper, m_kStallNameBgSpriteCellIdx);
        float y = config.StallTipsTopOffset + config.StallTipTopFrameExtraOffset;
        // The frame has a fixed size from the config, not one measured from the name.
        if (stallName != "") {
            var ground = DataOf(Display.m_kStallSpriteHUDMesh, bgName);
            Ground(Display.m_kStallBgHelper, m_kStallNameBgSpriteCellIdx, ground, y, config.StallTipFrameBorderOffset);
        }
        // Stands outside the test for the name, so a stall without a name can still show its icon.
        // The icon is placed from the left edge: a frame 200 wide and an offset of 20 give x =
        // -80.
        if (!string.IsNullOrEmpty(iconName))
            Icon(Display.m_kStallBgHelper, m_kStallNameBgSpriteCellIdx, Display.m_kStallSpriteHUDMesh?.GetTagSprite(iconName),
                config.StallTipsIconOffset - config.StallTipFrameBorderOffset.X / 2, y, config.StallTipFrameBorderOffset);
    }

    /// <summary>
    /// Call it after SetStallDisplayText, which resets the colour. A negative index or an empty
    /// name changes nothing; otherwise the colour is stored even before there is a cell, and used
    /// at the next layout.
    /// </summary>
    public void SetStallDisplayTextColor(int colorIndex) {
        if (colorIndex < 0 || stallName == "") return;
        stall.Colour = colorIndex;
        if (m_kStallNameWordCellIdx < 0) return;
        // Write empties the cell and sets the letters anew, so they have to be moved into place
        // again.
        var size = Write(Display.m_kStallTextHelper, m_kStallNameWordCellIdx, Display.m_kStallTextHUDMesh, stallName, "StallName.asset", colorIndex);
        Display.m_kStallTextHelper.WordMove(m_kStallNameWordCellIdx, -size.X / 2, m_kHudConfig!.StallTipsTopOffset - size.Y / 2);
    }

    /// <summary>The sign of somebody who sells something, as wide as the name. Without a handler the one before stays.</summary>
    public void ShowNpcShopHUD(string? kName, string? shopIcon, Action? clickHandler) {
        HudclickHandler = clickHandler ?? HudclickHandler;
        shop = (kName ??= "", shopIcon);
        if (!CanWrite || !Take(Display.m_kNpcShopTextHelper, m_kNpcShopNameWordCellIdx)
            || !Take(Display.m_kNpcShopBgHelper, m_kNpcShopNameBgSpriteCellIdx)) return;
        var config = m_kHudConfig!;
        lineTextWidth = Write(Display.m_kNpcShopTextHelper, m_kNpcShopNameWordCellIdx, Display.m_kNpcShopTextHUDMesh, kName, "NpcShopName.asset").X;
        // The frame grows with the name: a text 120 wide and a border of 40 give 160, and the icon
        // is then placed from the left edge at -80.
        float width = lineTextWidth + config.NpcShopNameFrameBorderOffset.X, y = config.NpcShopNameTopOffset + config.NpcShopBgFrameExtraOffset;
        Display.m_kNpcShopTextHelper.WordMove(m_kNpcShopNameWordCellIdx, config.NpcShopNameWordsOffset - width / 2, config.NpcShopNameTopOffset);
        EmptyGround(Display.m_kNpcShopBgHelper, m_kNpcShopNameBgSpriteCellIdx);
        if (kName != "") {
            var ground = DataOf(Display.m_kNpcShopSpriteHUDMesh, "npcShop_bg");
            Ground(Display.m_kNpcShopBgHelper, m_kNpcShopNameBgSpriteCellIdx, ground, y, new(width, config.NpcShopNameFrameBorderOffset.Y));
        }
        // Without an icon name the common shop icon is used, even if the shop has no name.
        var icon = Display.m_kNpcShopSpriteHUDMesh?.GetTagSprite(string.IsNullOrEmpty(shopIcon) ? "npcShop_icon" : shopIcon);
        Icon(Display.m_kNpcShopBgHelper, m_kNpcShopNameBgSpriteCellIdx, icon, config.NpcShopIconOffset - width / 2, y,
            new(width, config.NpcShopNameFrameBorderOffset.Y));
    }

    // Something to write on, over the head. Its room ends with it.
    void Ground(HUDSpriteHelper helper, HUDBaseHelper.CellIndexRecorder index, SpriteTypeData? sprite, float y, Vector2 size) {
        // The index must belong to one of the Signs, since SignOn finds the extent to write by it.
        SignOn(index).Extent = Box(y, size);
        ref var cell = ref helper.GetCellData(index);
        cell.bIsOverHead = true;
        HUDSpriteHelper.SetSpriteCellBySpriteTypeData(sprite, new(0, y, 0), size, ref cell);
    }

    // The icon of a sign, which may have no words: it takes the same room, and hears taps in it.
    void Icon(HUDSpriteHelper helper, HUDBaseHelper.CellIndexRecorder index, Sprite? icon, float x, float y, Vector2 frame) {
        // A missing icon must not claim room, so the extent then stays as Ground or EmptyGround
        // left it.
        if (icon.Alive()) SignOn(index).Extent = Box(y, frame);
        helper.SetSpriteCell(icon, index, x, y, Colour.White, true);
    }

    /// <summary>
    /// Left, bottom, right, top, centred on x = 0. The empty bubble at 170 with a size of 60 gives
    /// (-30, 140, 30, 200).
    /// </summary>
    static Vector4 Box(float y, Vector2 size) => new(-size.X / 2, y - size.Y / 2, size.X / 2, y + size.Y / 2);

    /// <summary>
    /// Clears picture and extent but keeps the cell, so that the next ground can be written without
    /// taking one again.
    /// </summary>
    void EmptyGround(HUDSpriteHelper helper, HUDBaseHelper.CellIndexRecorder index) {
        SignOn(index).Extent = default;
        helper.ResetCellUv(index);
    }

    void RemoveBubbleGround() {
        SignOn(m_kBubbleBgCellIndex).Extent = default;
        m_kBarHelper.RemoveSprite(m_kBubbleBgCellIndex);
    }

    /// <summary>
    /// A linear search over the few signs. A cell that belongs to none gives null, and the callers
    /// here would fail on it.
    /// </summary>
    PlateSign SignOn(HUDBaseHelper.CellIndexRecorder index) => Array.Find(Signs, sign => sign.Has(index))!;

    /// <summary>
    /// Null comes back for an empty tag, or if the mesh or its table is missing; Ground passes it
    /// on as it is.
    /// </summary>
    static SpriteTypeData? DataOf(MHUDSpriteMesh? mesh, string? tag) {
        SpriteTypeData? data = null;
        if (!string.IsNullOrEmpty(tag)) mesh?._TagToSprite?.GetSpriteData(tag, ref data);
        return data;
    }
}

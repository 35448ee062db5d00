/*
 * Runs the life of a plate, from hanging it over an owner to emptying it for the next one.
 * AttachToTarget fills in the first values, setters raise dirty flags, and OnUpdateContext does
 * the work for the raised flags in a fixed order: rules, bars, name plate, chant, selection frame,
 * signs. What is drawn lives in cells of the display's helpers, and the recorders here hold their
 * indexes, negative while there is none. OnDetachFromHost gives the cells back and resets the
 * state, and must come before the plate is attached again.
 */
using System.Numerics;
using Engine;
using Engine.Maths;
using Engine.Scenes;
using HUD.Font;

namespace Client.Hud;

/// <summary>
/// What hovers over one person or thing: name, title and guild, bars, a bubble, a sign. Scripts say what is so through <see cref="HUD_Helper"/>;
/// what has changed is laid out once a frame, and helpers draw it.
/// </summary>
public sealed partial class RoleHUDComponent : BaseHUDComponent {
    static HUD_DisplayMgr Display => HUD_DisplayMgr.singleton;
    static HUDConfigScriptObject? m_kHudConfig => HUDBaseHelper.m_kHUDConfig;

    /// <summary>Where its elements are, each in a helper of the display.</summary>
    [Kept("DropCells empties them")] readonly HUDBaseHelper.CellIndexRecorder m_kWordCellIdx = new(), m_kTitleWordCellIdx = new(), m_kGuildIconCellIdx = new(),
        m_kCommanderOrMarkIconCellIdx = new(), m_kRoleIconCellIdx = new(),
        m_kSkillChantWordCellIdx = new(), m_kSkillChantBarCellDataIdx = new(), m_kSkillNameWordCellIdx = new(), m_kSkillNameBgSpriteCellIdx = new(),
        m_kSelectFrameCellDataIdx = new(), m_kSelectBarFrameCellDataIdx = new(), m_kStallNameWordCellIdx = new(), m_kStallNameBgSpriteCellIdx = new(),
        m_kBubbleTextCellIndex = new(), m_kBubbleBgCellIndex = new(), m_kNpcShopNameWordCellIdx = new(), m_kNpcShopNameBgSpriteCellIdx = new();

    ECampRelation m_eCacheCampRelation;
    EMonsterBattleStatus m_eCacheMonsterStatus;
    /// <summary>
    /// Raising a flag draws nothing by itself. The chant starts dirty, so a new component passes
    /// the first test in OnUpdateContext.
    /// </summary>
    bool m_bIsDirtyBar, m_bIsDirtyNamePlate, m_bIsDirtySkillChant = true, m_bSelectedFrameDirty, areSignsDirty;

    /// <summary>
    /// ShownOf looks cells up here, to fade bars and marks apart from the rest of the plate.
    /// </summary>
    [Kept("which of its cells they are")] readonly HashSet<HUDBaseHelper.CellIndexRecorder?> barsAndMarks;
    [Kept("two of its signs")] readonly PlateSign stallSign, shopSign;

    /// <summary>What may stand over the head, each with room of its own.</summary>
    [Kept("each is renewed")] internal PlateSign[] Signs { get; }
    /// <summary>How much room name, title and bars take around the anchor: left, bottom, right, top.</summary>
    internal Vector4 PlateExtent { get; private set; }
    /// <summary>The same with all signs.</summary>
    internal Vector4 Extent {
        get {
            var all = PlateExtent;
            foreach (var sign in Signs) {
                if (!sign.IsThere) continue;
                var one = sign.Extent;
                // A box of zeros means that nothing has been counted yet. Joining it would pull
                // the result to the anchor: a lone sign of (-30, 140, 30, 200) would reach down to
                // 0. With a plate of (-50, 0, 50, 40) the two give (-50, 0, 50, 200).
                all = all == default ? one : new(Math.Min(all.X, one.X), Math.Min(all.Y, one.Y), Math.Max(all.Z, one.Z), Math.Max(all.W, one.W));
            }
            return all;
        }
    }

    /// <summary>
    /// The recorders already exist, as field initialisers run before this body. Set and signs hold
    /// the same recorder objects, so they follow later changes of the indexes by themselves.
    /// </summary>
    internal RoleHUDComponent() {
        barsAndMarks = [m_kBarCellDataIdx, m_kSkillChantBarCellDataIdx, m_kSelectFrameCellDataIdx, m_kSelectBarFrameCellDataIdx, m_kCommanderOrMarkIconCellIdx];
        stallSign = new(m_kStallNameBgSpriteCellIdx, m_kStallNameWordCellIdx);
        shopSign = new(m_kNpcShopNameBgSpriteCellIdx, m_kNpcShopNameWordCellIdx);
        Signs = [stallSign, shopSign, new(m_kBubbleBgCellIndex, m_kBubbleTextCellIndex), new(m_kSkillNameBgSpriteCellIdx, m_kSkillNameWordCellIdx)];
    }

    /// <summary>How much of its <see cref="BaseHUDComponent.Shift"/> keeps it off the interface and faces.</summary>
    internal Vector2 Aside;
    internal bool Speaks => !string.IsNullOrEmpty(bubble.Text);
    internal override bool ComesFirst => m_bSelected || Speaks;
    /// <summary>
    /// Bars and marks come first, then the signs with a value of their own; another cell, such as
    /// that of name or title, gets the value of the plate.
    /// </summary>
    internal override float ShownOf(HUDBaseHelper.CellIndexRecorder? cell) {
        if (barsAndMarks.Contains(cell)) return BarsShown;
        foreach (var sign in Signs) if (sign.Has(cell)) return sign.Shown;
        return Shown;
    }
    /// <summary>What can be tapped at this moment.</summary>
    internal PlateSign? TappedSign => RoleType == ERoleType.Stall ? stallSign : RoleType == ERoleType.NormalNpc && HudclickHandler != null ? shopSign : null;

    public override partial void Renew();

    /// <summary>Hangs it over somebody.</summary>
    public void AttachToTarget(Transform kOwner, float fHp, float fMp, float fSheild, string kName,
        ERoleType roleType, float fHeight, bool isEnemy, bool showBg, ECampRelation campRelation, Vector3? uiPosOffset = null) {
        OnAttachToTarget(kOwner);
        // A plate still in use is logged, not refused: the values below overwrite those of the
        // former owner.
        if (m_eRoleType != ERoleType.None) MDebug.singleton.AddErrorLog("存在逻辑性bug，本hudcomp已经在使用");
        (m_eRoleType, m_bIsEnemy, m_bIsDirtyNamePlate) = (roleType, isEnemy, true);
        // An unchanged name raises no flag in SetName, which is why m_bIsDirtyNamePlate is set
        // directly above.
        SetName(kName);
        _initBarData(fHp, fMp, fSheild, campRelation);
        (m_bIsDirtyBar, m_bShowBg, m_kUIPosOffset) = (true, showBg, uiPosOffset ?? m_kUIPosOffset);
    }

    /// <summary>Whoever gets it next finds nothing of this one.</summary>
    public override void OnDetachFromHost() {
        _releaseBarResource();
        // Renew is not what empties the recorders, as their mark says. Without this call the next
        // owner would start with the cells of this one.
        DropCells();
        _releaseCommanderEffect();
        // The sign objects stay for the life of the component, so their state has to be reset one
        // by one.
        foreach (var sign in Signs) sign.Renew();
        Renew();
        base.OnDetachFromHost();
    }

    public override void OnFontTextureRebuilt(BaseFont font) {
        // Written quads hold texture coordinates, which may no longer fit a rebuilt font texture,
        // so the texts are written anew. Fonts other than those of name and guild name are
        // ignored.
        if (font == Display.m_kNameHUDMesh?.m_kFont || font == Display.m_kGuildNameHUDMesh?.m_kFont)
            m_bIsDirtyNamePlate = m_bIsDirtySkillChant = areSignsDirty = true;
    }

    public override void PostLateUpdate() => _updateCommanderEffect();

    public override void OnUpdateContext(bool isVisible) {
        if (!(m_bIsDirtyBar | m_bIsDirtyNamePlate | m_bIsDirtySkillChant | m_bSelectedFrameDirty | areSignsDirty)) return;
        // The flags stay raised on this way out, so the work is done in a later frame, once
        // config, seat and owner are there.
        if (m_kHudConfig == null || !HasSeat || !IsValidate()) return;
        // Has to come before both blocks below, which depend on the switches it sets; one run
        // serves the two.
        if (m_bIsDirtyBar || m_bIsDirtyNamePlate) _execRule();
        if (m_bIsDirtyBar) {
            // Lowered before the work, so that a flag raised during it survives until the next
            // frame.
            m_bIsDirtyBar = false;
            RefreshBars();
        }
        if (m_bIsDirtyNamePlate) {
            m_bIsDirtyNamePlate = false;
            // A hidden element takes no cell, which leaves the room in the helper to others. One
            // that already has a cell keeps it.
            if (IsShowRoleIcon()) Take(Display.m_kRoleIconHelper, m_kRoleIconCellIdx);
            if (IsShowGuildIcon()) Take(Display.m_kGuildIconHelper, m_kGuildIconCellIdx);
            if (IsShowNameLine()) Take(Display.m_kTextHelper, m_kWordCellIdx);
            if (IsShowTitleLine()) Take(Display.m_kTitleTextHelper, m_kTitleWordCellIdx);
            _refreshNamePlate();
        }
        // Called whichever flag led here, not just for that of the chant.
        RefreshChant();
        if (m_bSelectedFrameDirty) {
            m_bSelectedFrameDirty = false;
            if (m_bSelected) _createRoleSelectFrame(); else _releaseRoleSelectFrame();
        }
        // The signs come last because SetBubbleText asks IsShowNameLine for its height, and
        // _execRule may have changed the answer above.
        if (areSignsDirty) {
            areSignsDirty = false;
            LayOutSigns();
        }
    }

    /// <summary>
    /// Nothing is drawn here; the next OnUpdateContext that gets past its tests lays everything out
    /// again.
    /// </summary>
    internal override void LayOut() => m_bIsDirtyBar = m_bIsDirtyNamePlate = m_bIsDirtySkillChant = m_bSelectedFrameDirty = areSignsDirty = true;

    /// <summary>
    /// A cell has to go back to the helper it was taken from: the chant's words share the helper of
    /// the names, and the commander's mark that of the guild icons. A new recorder needs its line
    /// here, or its cell outlives the plate.
    /// </summary>
    protected override void DropCells() {
        m_kBarHelper.RemoveSprite(m_kBarCellDataIdx);
        m_kBarHelper.RemoveSprite(m_kSkillChantBarCellDataIdx);
        m_kBarHelper.RemoveSprite(m_kSelectFrameCellDataIdx);
        m_kBarHelper.RemoveSprite(m_kSelectBarFrameCellDataIdx);
        m_kBarHelper.RemoveSprite(m_kBubbleBgCellIndex);
        Display.m_kTextHelper.RemoveText(m_kWordCellIdx);
        Display.m_kTextHelper.RemoveText(m_kSkillChantWordCellIdx);
        Display.m_kTitleTextHelper.RemoveText(m_kTitleWordCellIdx);
        Display.m_kGuildIconHelper.RemoveSprite(m_kGuildIconCellIdx);
        Display.m_kGuildIconHelper.RemoveSprite(m_kCommanderOrMarkIconCellIdx);
        Display.m_kRoleIconHelper.RemoveSprite(m_kRoleIconCellIdx);
        Display.m_kSkillTextHelper.RemoveText(m_kSkillNameWordCellIdx);
        Display.m_kSkillBgHelper.RemoveSprite(m_kSkillNameBgSpriteCellIdx);
        Display.m_kStallTextHelper.RemoveText(m_kStallNameWordCellIdx);
        Display.m_kStallBgHelper.RemoveSprite(m_kStallNameBgSpriteCellIdx);
        Display.m_kBubbleTextHelper.RemoveText(m_kBubbleTextCellIndex);
        Display.m_kNpcShopTextHelper.RemoveText(m_kNpcShopNameWordCellIdx);
        Display.m_kNpcShopBgHelper.RemoveSprite(m_kNpcShopNameBgSpriteCellIdx);
        // With the cells gone, old extents would still reserve room for things that are no longer
        // drawn.
        PlateExtent = default;
        foreach (var sign in Signs) sign.Extent = default;
    }

    // A cell for an element, if there is room for one more.
    bool Take(HUDSpriteHelper helper, HUDBaseHelper.CellIndexRecorder cell) => cell >= 0 || HasSeat && helper.CreateSprite(this, cell);
    /// <summary>
    /// An index of 0 or more means that the cell is already held, so repeated calls take no second
    /// one. Otherwise it needs a seat and a free place in the helper, and false tells the caller
    /// not to write.
    /// </summary>
    bool Take(HUDTextHelper helper, HUDBaseHelper.CellIndexRecorder cell) => cell >= 0 || HasSeat && helper.CreateText(this, cell);

    // A text over the head in place of the one before; gives its size.
    Vector2 Write(HUDTextHelper helper, HUDBaseHelper.CellIndexRecorder cell, MHUDTextMesh? letters, string text, string style, int colour = 0) {
        float width = 0, height = 0;
        // Emptied first, so that an empty text wipes the old letters and returns a size of zero.
        helper.ResetCellUv(cell);
        if (text != "") helper.SetWordCell(letters, cell, text, style, ref width, ref height, true, colour, false);
        return new(width, height);
    }
}

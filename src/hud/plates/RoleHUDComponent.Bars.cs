/*
 * Keeps the values of health, spirit and chant bars and turns them into sprites in shared cells.
 * The setters only store a value and raise a dirty flag; RefreshBars and RefreshChant do the
 * drawing. Health and spirit share one cell, stacked downwards, while the chant bar has its own
 * cell and another for its text. RefreshBars leaves behind where the bars end, for the name plate,
 * and their middle, for the frame, so _createRoleSelectFrame relies on its having run. Bar data
 * comes from a pool in _initBarData and goes back in _releaseBarResource.
 */
using System.Numerics;
using Engine.Maths;

namespace Client.Hud;

// Health, spirit and what somebody is busy with, as bars from the top down, and the frames around who is selected.
public sealed partial class RoleHUDComponent {
    /// <summary>
    /// Share of the whole bar lost at each drawing, not per second: from 0.8 down to 0.5 takes
    /// about 150 drawings.
    /// </summary>
    const float FadesBy = 0.002f;

    /// <summary>
    /// Null means there is no such bar; the setters then drop the value, and drawing skips it.
    /// </summary>
    HUDBarData? m_kHpBarData, m_kSpBarData, m_kChantBarData;
    float m_fNamePlateBaseOffsetY, m_fSelectFrameBarOffset;

    // ---- values ----

    public void HPChange(float fValue) { if (m_kHpBarData is { } bar && bar.BarValue != fValue) (bar.BarValue, m_bIsDirtyBar) = (fValue, true); }
    /// <summary>
    /// An equal value raises no flag, so repeating the same number costs no new drawing.
    /// </summary>
    public void FadeChange(float fValue) { if (m_kHpBarData is { } bar && bar.FadeValue != fValue) (bar.FadeValue, m_bIsDirtyBar) = (fValue, true); }
    public void ShieldChange(float fValue) { if (m_kHpBarData is { } bar && bar.SheildValue != fValue) (bar.SheildValue, m_bIsDirtyBar) = (fValue, true); }
    public void MPChange(float fValue) { if (m_kSpBarData is { } bar && bar.BarValue != fValue) (bar.BarValue, m_bIsDirtyBar) = (fValue, true); }
    /// <summary>
    /// The chant bar has a flag of its own, because it lies in another cell and is drawn by
    /// RefreshChant.
    /// </summary>
    public void ChantProgressChange(float fValue) {
        if (m_kChantBarData is { } bar && bar.BarValue != fValue) (bar.BarValue, m_bIsDirtySkillChant) = (fValue, true);
    }

    /// <summary>What is written over the bar of what the player is busy with; nothing ends it.</summary>
    public void SetChantString(string? sps) {
        sps ??= "";
        if (m_kChantString != sps) (m_kChantString, m_bIsDirtySkillChant) = (sps, true);
    }

    /// <summary>
    /// RefreshBars takes no cell for hidden health, but one taken earlier would still show its old
    /// picture, so it is wiped here at once. The frame is dirty too, as its sprite depends on how
    /// many bars there are.
    /// </summary>
    public void SetIsShowHpBar(bool b) {
        m_bIsShowHpBar = wantsHpBar = b;
        if (!b && m_kBarCellDataIdx >= 0) m_kBarHelper.ResetCellUv(m_kBarCellDataIdx);
        m_bIsDirtyBar = m_bSelectedFrameDirty = true;
    }

    /// <summary>
    /// The relation is remembered even without a health bar, since the frames choose their sprites
    /// by it. A relation that FillOf doesn't know leaves the present fill.
    /// </summary>
    public void UpdateCampRelation(ECampRelation campRelation) {
        m_eCacheCampRelation = campRelation;
        m_bIsDirtyBar = m_bIsDirtyNamePlate = true;
        if (m_kHpBarData == null) return;
        m_kHpBarData.m_eBarSpriteName = FillOf(campRelation, m_kHpBarData.m_eBarSpriteName);
        m_bSelectedFrameDirty = true;
    }

    /// <summary>
    /// Without a health bar not even the status is remembered. This and UpdateCampRelation write
    /// the same fill sprite, so the later call wins; a status other than Normal or Battle leaves it
    /// alone.
    /// </summary>
    public void ChangeHpBarByMonsterStatus(EMonsterBattleStatus monsterStatus) {
        if (m_kHpBarData == null) return;
        m_eCacheMonsterStatus = monsterStatus;
        m_kHpBarData.m_eBarSpriteName = monsterStatus switch {
            EMonsterBattleStatus.Normal => ESpriteName.Bar_Neutral_HP,
            EMonsterBattleStatus.Battle => ESpriteName.Bar_Enemy_HP,
            _ => m_kHpBarData.m_eBarSpriteName
        };
        m_bIsDirtyBar = m_bIsDirtyNamePlate = true;
    }

    static ESpriteName FillOf(ECampRelation camp, ESpriteName before) => camp switch {
        ECampRelation.FriendActive or ECampRelation.FriendPassive => ESpriteName.Bar_Friend_HP,
        ECampRelation.EnemyActive => ESpriteName.Bar_Enemy_HP,
        ECampRelation.EnemyPassive => ESpriteName.Bar_Neutral_HP,
        _ => before
    };

    // ---- which bars there are ----

    void _initBarData(float fHp, float fMp, float fSheild, ECampRelation campRelation) {
        // Whoever has a camp gets health only, coloured by relation, with Bar_Hp for a relation
        // FillOf doesn't know. The player gets all three, the chant bar starting at 0. For others
        // nothing is set up here.
        if (HasCamp) {
            m_eCacheCampRelation = campRelation;
            Bar(ref m_kHpBarData, ESpriteName.Bar_HpBg, FillOf(campRelation, ESpriteName.Bar_Hp), ESpriteName.Bar_Shield, fHp, fSheild);
        } else if (m_eRoleType == ERoleType.Player) {
            Bar(ref m_kHpBarData, ESpriteName.Bar_HpBg, ESpriteName.Bar_Hp, ESpriteName.Bar_Shield, fHp, fSheild);
            Bar(ref m_kSpBarData, ESpriteName.Bar_MpBg, ESpriteName.Bar_Mp, ESpriteName.None, fMp, 0);
            m_kSpBarData.m_eSplitLineName = ESpriteName.Bar_MpSplit;
            Bar(ref m_kChantBarData, ESpriteName.Bar_HpBg, ESpriteName.Bar_Chant, ESpriteName.None, 0, 0);
        }
    }

    static void Bar([System.Diagnostics.CodeAnalysis.NotNull] ref HUDBarData? bar,
        ESpriteName ground, ESpriteName fill, ESpriteName shield, float value, float shieldValue) {
        // A bar that is already there is used again rather than taken from the pool twice. Either
        // way Reset comes before the new values, because it may still hold those of its last use.
        bar ??= MCommonObjectPool<HUDBarData>.Get();
        bar.Reset();
        (bar.m_eBgSpriteName, bar.m_eBarSpriteName, bar.m_eBarShieldName, bar.BarValue, bar.SheildValue) = (ground, fill, shield, value, shieldValue);
        bar.m_kBgPosition = bar.m_kBarPosition = default;
    }

    void _releaseBarResource() {
        Release(ref m_kHpBarData);
        Release(ref m_kSpBarData);
        Release(ref m_kChantBarData);

        // Setting the field to null keeps a second call from giving the same object back twice,
        // and makes later value changes fall through.
        static void Release(ref HUDBarData? bar) {
            if (bar != null) MCommonObjectPool<HUDBarData>.Release(bar);
            bar = null;
        }
    }

    // ---- drawing them ----

    void RefreshBars() {
        // Only visible health asks for a cell. Spirit alone is drawn just when a cell is there
        // already.
        if (IsVisibleHp()) Take(m_kBarHelper, m_kBarCellDataIdx);
        if (m_kBarCellDataIdx < 0) return;
        var config = m_kHudConfig!;
        float y = 0;
        m_kBarHelper.ResetCellUv(m_kBarCellDataIdx);
        ref var cell = ref m_kBarHelper.GetCellData(m_kBarCellDataIdx);
        if (IsVisibleHp() && m_kHpBarData != null) {
            y = config.HPBarExtraOffset;
            _setSpriteHUDBar(m_kHpBarData, config.HPBarBGSize, ref y, ref cell);
        }
        if (IsVisibleMp() && m_kSpBarData != null) {
            y += config.MPBarExtraOffset;
            _setSpriteHUDBar(m_kSpBarData, config.MPBarBGSize, ref y, ref cell);
        }
        // The middle between the upper edge of the health bar and the end of the last bar: with an
        // offset of 10 and an end at -20 it is -5.
        m_fSelectFrameBarOffset = y - (y - config.HPBarExtraOffset) / 2;
        // The name plate hangs from where the bars end, so it is laid out again only when that has
        // moved.
        if (m_fNamePlateBaseOffsetY != y) (m_fNamePlateBaseOffsetY, m_bIsDirtyNamePlate) = (y, true);       // the name goes along
    }

    // From its upper edge; afterwards that is where the next one begins.
    void _setSpriteHUDBar(HUDBarData bar, Vector2Int groundSize, ref float offsetY, ref CellData cell) {
        (bar.m_kSize, bar.m_kBgSize) = (m_kHudConfig!.HPBarInnerSize, groundSize);
        // Rounded to whole units. Half the height goes off before drawing, for the centre, and
        // half after: a bar 14 high that begins at 0 is centred at -7, and the next begins at -14.
        float width = MathF.Round(bar.m_kBgSize.X * m_fScale), height = MathF.Round(bar.m_kBgSize.Y * m_fScale);
        offsetY -= height / 2;
        bar.m_kBgPosition = new(0, offsetY, 0);
        HUDSpriteHelper.SetSpriteCellBySpriteTypeData(_getSpriteTypeData(bar.m_eBgSpriteName), bar.m_kBgPosition, new(width, height), ref cell);
        // The faded part is longer than the value and shrinks towards it; once it has caught up it
        // is no longer drawn.
        if (bar.m_eBarFadeName != ESpriteName.None && bar.FadeValue > bar.BarValue) {
            bar.FadeValue -= FadesBy;
            Fill(bar.m_eBarFadeName, bar.FadeValue, bar.m_kSize, offsetY, ref cell);
        }
        Fill(bar.m_eBarShieldName, bar.SheildValue, bar.m_kSize, offsetY, ref cell);
        Fill(bar.m_eBarSpriteName, bar.BarValue, bar.m_kSize, offsetY, ref cell);
        offsetY -= height / 2;
    }

    // From the left edge.
    void Fill(ESpriteName sprite, float share, Vector2 size, float y, ref CellData cell) {
        if (sprite == ESpriteName.None) return;
        // Sprites are placed by their centre, so it moves with the share to hold the left edge
        // still: at scale 1, size 100 and share 0.5 the centre is -25 and the width 50, from -50
        // to 0.
        HUDSpriteHelper.SetSpriteCellBySpriteTypeData(_getSpriteTypeData(sprite),
            new(-size.X * (m_fScale - share) / 2, y, 0), new(MathF.Round(size.X * share), size.Y), ref cell);
    }

    void RefreshChant() {
        if (!IsVisibleChant()) {
            // With no cells there is nothing to remove. The flag survives for the player only, so
            // that a change made while hidden is drawn later.
            if (m_kSkillChantWordCellIdx < 0 && m_kSkillChantBarCellDataIdx < 0) { m_bIsDirtySkillChant &= m_eRoleType == ERoleType.Player; return; }
            m_kBarHelper.RemoveSprite(m_kSkillChantBarCellDataIdx);
            Display.m_kTextHelper.RemoveText(m_kSkillChantWordCellIdx);
            m_bIsDirtySkillChant = true;                // for when it is shown again
            return;
        }
        if (!m_bIsDirtySkillChant) return;
        m_bIsDirtySkillChant = false;
        // An empty string matters only if a bar is still standing that has to be wiped.
        if (m_eRoleType != ERoleType.Player || m_kChantString == "" && m_kSkillChantBarCellDataIdx < 0) return;
        float y = m_kHudConfig!.ChantBarTopOffset;
        if (Take(Display.m_kTextHelper, m_kSkillChantWordCellIdx)) {
            var size = Write(Display.m_kTextHelper, m_kSkillChantWordCellIdx, Display.m_kGuildNameHUDMesh, m_kChantString, "ChantBarText.asset");
            // Text starts at its left end, so half its width is taken off to centre it: 80 wide
            // begins at -40.
            Display.m_kTextHelper.WordMove(m_kSkillChantWordCellIdx, -size.X / 2, y);
        }
        if (!Take(m_kBarHelper, m_kSkillChantBarCellDataIdx)) return;
        m_kBarHelper.ResetCellUv(m_kSkillChantBarCellDataIdx);
        // The cell was wiped just above, so stopping here leaves an empty one, ready for the next
        // chant.
        if (m_kChantString == "" || m_kChantBarData == null) return;
        ref var cell = ref m_kBarHelper.GetCellData(m_kSkillChantBarCellDataIdx);
        cell.bIsOverHead = true;
        _setSpriteHUDBar(m_kChantBarData, m_kHudConfig.ChantBarBGSize, ref y, ref cell);
    }

    // ---- who is selected ----

    void _createRoleSelectFrame() {
        if (m_fSelectFrameSize is { X: > 0, Y: > 0 }) Frame(m_kSelectFrameCellDataIdx, _getSelectFrameByCamp(), m_fSelectFrameOffset, m_fSelectFrameSize);
        // Counts the bars by the same conditions as RefreshBars, so that the frame fits what is
        // drawn: one gives the single frame, two the double, and none removes it.
        int bars = (IsVisibleHp() && m_kHpBarData != null ? 1 : 0) + (IsVisibleMp() && m_kSpBarData != null ? 1 : 0);
        var frame = bars == 1 ? ESpriteName.SelectFrame_Bar_Single : ESpriteName.SelectFrame_Bar_Double;
        if (bars > 0) Frame(m_kSelectBarFrameCellDataIdx, _getSpriteTypeDataByCamp(frame), m_fSelectFrameBarOffset, null);
        else m_kBarHelper.RemoveSprite(m_kSelectBarFrameCellDataIdx);
    }

    /// <summary>
    /// Without a size the sprite's own is used. The cell is wiped first, so the former frame
    /// doesn't stay in it.
    /// </summary>
    void Frame(HUDBaseHelper.CellIndexRecorder index, SpriteTypeData? sprite, float y, Vector2? size) {
        if (!Take(m_kBarHelper, index) || sprite == null) return;
        m_kBarHelper.ResetCellUv(index);
        HUDSpriteHelper.SetSpriteCellBySpriteTypeData(sprite, new(0, y, 0), size ?? sprite.size, ref m_kBarHelper.GetCellData(index));
    }

    void _releaseRoleSelectFrame() {
        m_kBarHelper.RemoveSprite(m_kSelectFrameCellDataIdx);
        m_kBarHelper.RemoveSprite(m_kSelectBarFrameCellDataIdx);
    }

    // ---- sprites ----

    SpriteTypeData? _getSpriteTypeData(ESpriteName name) => _getSpriteTypeData(name, m_eRoleType, m_bIsEnemy);
    static SpriteTypeData? _getSpriteTypeData(ESpriteName name, ERoleType roleType, bool isEnemy) =>
        Display.m_kBloodHUDMesh?._nameToSpriteList?.GetData(name, roleType, isEnemy);

    /// <summary>
    /// Role type Other borrows the frame of another role: EnemyPlayer for EnemyActive, TeamMate for
    /// every other relation, EnemyPassive included.
    /// </summary>
    SpriteTypeData? _getSpriteTypeDataByCamp(ESpriteName name) =>
        m_eRoleType != ERoleType.Other ? _getSpriteTypeData(name)
        : m_eCacheCampRelation == ECampRelation.EnemyActive ? _getSpriteTypeData(name, ERoleType.EnemyPlayer, true)
        : _getSpriteTypeData(name, ERoleType.TeamMate, false);

    SpriteTypeData? _getSelectFrameByCamp() => _getSpriteTypeData(m_eRoleType != ERoleType.Other ? ESpriteName.SelectFrame : m_eCacheCampRelation switch {
        ECampRelation.EnemyActive => ESpriteName.SelectFrame_Enemy,
        ECampRelation.EnemyPassive => ESpriteName.SelectFrame_Neutral,
        _ => ESpriteName.SelectFrame_Friend
    });
}

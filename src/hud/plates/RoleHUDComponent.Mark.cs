/*
 * Shows a mark icon over the head and keeps a loaded effect at the same place.
 * SetCommanderOrMarkIcon draws the icon and starts the load; the callback stores the effect
 * hidden, and _updateCommanderEffect moves it to the icon and shows it. The handle tells whether a
 * load was begun, the object whether it has arrived, so between the two only the handle is set.
 */
using System.Numerics;
using Engine;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Hud;

// The mark of who leads in a fight between guilds, and an effect that goes along with it.
public sealed partial class RoleHUDComponent {
    (string? Icon, string? Effect) mark;
    Vector3 m_kCommanderOrMarkPosition;
    HUD_IResHandle? m_kCommanderEffectResHandle;
    SceneObject? m_kCommanderEffectGo;

    /// <summary>Only in such a fight; no icon takes it away.</summary>
    public void SetCommanderOrMarkIcon(string? iconName, string? commanderEffectName) {
        var helper = Display.m_kGuildIconHelper;
        if (string.IsNullOrEmpty(iconName) || !m_bIsGvG) {
            mark = default;
            helper.RemoveSprite(m_kCommanderOrMarkIconCellIdx);
            _releaseCommanderEffect();
            return;
        }
        // The old effect must go first, because _createCommanderEffect does nothing while a handle
        // is held.
        if (mark.Effect != commanderEffectName) _releaseCommanderEffect();
        mark = (iconName, commanderEffectName);
        if (m_kHudConfig == null || !Take(helper, m_kCommanderOrMarkIconCellIdx)) return;
        helper.ResetCellUv(m_kCommanderOrMarkIconCellIdx);
        if (Display.m_kGuildIconMesh?.GetTagSprite(iconName) is not { } sprite) return;
        // Puts the lower edge of the icon at the offset: 40 high with an offset of 100 is centred
        // at 120.
        m_kCommanderOrMarkPosition = new(0, sprite.Area.Size.Y / 2 + m_kHudConfig.CommanderOrMarkTopOffset, 0);
        helper.SetSpriteCell(sprite, m_kCommanderOrMarkIconCellIdx, 0, m_kCommanderOrMarkPosition.Y, Colour.White, true);
        if (!string.IsNullOrEmpty(commanderEffectName)) _createCommanderEffect(commanderEffectName);
    }

    void _createCommanderEffect(string commanderEffectResName) {
        if (m_kCommanderEffectResHandle != null) return;
        m_kCommanderEffectResHandle = Display.GetResLoader()?.Load(commanderEffectResName, loaded => {
            // If what was loaded is no SceneObject, an empty one of that name takes its place.
            m_kCommanderEffectGo = loaded as SceneObject ?? new SceneObject(commanderEffectResName);
            m_kCommanderEffectGo.Transform.SetParent(null);
            m_kCommanderEffectGo.Active = false;        // until it has its place
        });
    }

    void _releaseCommanderEffect() {
        if (m_kCommanderEffectResHandle == null) return;
        // An object made in the callback isn't the loader's, so it is destroyed here; the loader's
        // own goes back with the handle.
        if (m_kCommanderEffectGo != m_kCommanderEffectResHandle.m_kObject) m_kCommanderEffectGo.Destroy();
        Display.GetResLoader()?.UnLoad(m_kCommanderEffectResHandle);
        (m_kCommanderEffectGo, m_kCommanderEffectResHandle) = (null, null);
    }

    void _updateCommanderEffect() {
        if (m_kCommanderEffectGo != null && !m_kCommanderEffectGo.Alive() && mark.Effect is { Length: > 0 } effect) {      // it went with its scene
            // Releasing clears the handle, without which the new load would not begin.
            _releaseCommanderEffect();
            _createCommanderEffect(effect);
        }
        if (!m_kCommanderEffectGo.Alive()) return;
        var root = Display.GetUIHUDNode();
        bool isSeen = root is { SceneObject.ActiveInTree: true }
            && m_kCommanderOrMarkIconCellIdx >= 0
            && Display.m_kGuildIconHelper.GetCellData(m_kCommanderOrMarkIconCellIdx).isInScreen;
        if (isSeen) {
            ref var cell = ref Display.m_kGuildIconHelper.GetCellData(m_kCommanderOrMarkIconCellIdx);
            // The icon's height is in unscaled units, so it shrinks with the cell: 120 at a scale
            // of 0.5 lies 60 above the origin.
            float scale = HUDBaseHelper.ScaleNow(m_kHudConfig?.HUDGlobalScale ?? 1) * cell.scale;
            m_kCommanderEffectGo.Transform.Position = root!.ToWorld(new Vector3(cell.originUIOffset, 0) + m_kCommanderOrMarkPosition * scale);
        }
        // Switched on only after it has been moved, so it doesn't appear at its former place.
        m_kCommanderEffectGo.Active = isSeen;
    }
}

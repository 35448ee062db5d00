/*
 * Splits the work between start-up and shutdown calls, which the caller makes directly, and hooks
 * for updates, drawing, focus and pause, which it receives as delegates to invoke itself.
 */
using Engine.Scenes;

namespace Vexmoor.Base;

/// <summary>What the main component asks of the sequencer that starts and drives all managers.</summary>
public interface IModuleAppearanceSettings {
    void ModuleInitSettings(bool m_bDebugModel, bool m_bEnableLog, bool m_bSaveLog, bool m_bEnableKCP, bool m_bEnableRedundancyMode);

    void InitSDK(SceneObject main);

    void InitDownloadManager();

    void InitManager(bool m_bRecordAssetLoad, bool m_bTestScence, bool m_bGameManager);

    void RestartGame(bool isDeepClear);

    Action ModuleUpdateSetting();

    Action ModuleLateUpdateSetting();

    Action ModuleFixedUpdateSetting();

    Action ModuleDrawGizmosSetting();

    Action ModuleOnGUISetting();

    /// <summary>
    /// A property, unlike the hooks above; the caller supplies the state when it invokes the
    /// delegate.
    /// </summary>
    Action<bool> ApplicationFocus { get; }

    Action<bool> ApplicationPause { get; }

    void UnInit();
}

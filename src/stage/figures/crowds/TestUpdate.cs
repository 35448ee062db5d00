/*
 * Sets up CharacterGpuManager with a mesh, material and anchors for each part when it starts, runs
 * the test refresh in every late update, and shuts the manager down when the last component of its
 * kind goes.
 */
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Vexmoor;
using PartType = Client.Stage.CharacterAnimationEnum.CharacterPartType;

namespace Client.Stage;

/// <summary>Lets flat people be seen for as long as it is there.</summary>
public sealed partial class TestUpdate : Component {
    [Stored] public GpuRenderConfig? m_kConfig;

    protected override void OnStart() {
        if (!m_kConfig.Alive()) {
            GS_Debug.LogError("TestUpdate: m_kConfig is null");
            return;
        }
        var manager = CharacterGpuManager.Instance;
        // Has to come before Draw, because RegConfig ignores everything until then; when another
        // crowd has already done it, this returns at once.
        manager.Init();
        void Draw(PartType part, Material? material, Texture? anchors = null) => manager.RegConfig((int)part, m_kConfig.m_kCharacterMesh, material, anchors);
        Draw(PartType.Body, m_kConfig.m_kCharacterBodyMat);
        Draw(PartType.Head, m_kConfig.m_kCharacterHeadMat, m_kConfig.m_kAnchorBodyTex);
        Draw(PartType.Weapon, m_kConfig.m_kCharacterWeaponMat, m_kConfig.m_kAnchorBodyTex);
        Draw(PartType.Wing, m_kConfig.m_kCharacterWingMat, m_kConfig.m_kAnchorBodyTex);
        Draw(PartType.Trail, m_kConfig.m_kCharacterTrailMat, m_kConfig.m_kAnchorBodyTex);
        // Takes its anchors from the head's texture, unlike the parts above that sit on the body.
        Draw(PartType.Dress, m_kConfig.m_kCharacterDressMat, m_kConfig.m_kAnchorHeadTex);
    }

    protected override void OnLateUpdate() => RD_Utils.TestLateUpdate();

    // Several crowds share it.
    protected override void OnDestroyed() {
        // Inactive ones count too, since Uninit drops everybody's characters and sheets.
        if (!Scene.FindAll<TestUpdate>(includeInactive: true).Exists(other => other != this && other.Alive())) CharacterGpuManager.Instance.Uninit();
    }
}

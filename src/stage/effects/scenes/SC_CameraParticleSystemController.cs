using System.Numerics;
using Engine;
using Engine.Effects;
using Engine.Graphics;
using Engine.Scenes;
using Vexmoor.Base;

namespace Client.Stage;

/// <summary>Plays effects before the camera, as large as the picture, and tells when each has ended.</summary>
public sealed class SC_CameraParticleSystemController : Component {
    const float ART_STANDARDFOV = 22, ART_STANDARDASPECT = 1.7777778f;      // of the camera that the effects are made for

    static readonly PerRun<SC_CameraParticleSystemController?> m_skInstance = new();

    readonly Dictionary<int, (ParticleEmitter System, RD_Gfx Gfx, bool KeepsSize)> m_kparticleSystems = new(5);
    Camera m_kMainCamera = null!;

    /// <summary>Hears the number of each effect that has ended, also before the cameras of later scenes.</summary>
    public Action<int>? OnPlayEnd;

    /// <summary>The one at the main camera; none without such a camera.</summary>
    public static SC_CameraParticleSystemController? Instance {
        get {
            var last = m_skInstance.Value;
            if (last.Alive()) return last;
            if (Camera.Main is not { } camera) {
                Log.Error("请在场景里面创建一个主相机 确保有个相机设置了Tag是MainCamera");
                return null;
            }
            var made = m_skInstance.Value = camera.SceneObject.Add<SC_CameraParticleSystemController>();
            (made.m_kMainCamera, made.OnPlayEnd) = (camera, Calls.Living(last?.OnPlayEnd));
            return made;
        }
    }

    /// <summary>Plays an effect, from its beginning if it plays already. One without particles has ended at once.</summary>
    public void PlayParticle(int iRegisterId, bool bNotFitScreenScale) {
        if (RD_GfxManager.Instance.FindGfxRegisterEntity(iRegisterId) is not { } gfx || gfx.SceneObject.GetBelow<ParticleEmitter>() is not { } system) {
            OnPlayEnd.Tell(iRegisterId);
            return;
        }
        gfx.Transform.SetParent(m_kMainCamera.Transform);
        gfx.Transform.SetLocalPose(Vector3.Zero, Quaternion.Identity);
        system.Stop(clear: true);
        system.Play();
        m_kparticleSystems[iRegisterId] = (system, gfx, bNotFitScreenScale);
    }

    /// <summary>Ends an effect, and tells so at once.</summary>
    public void StopParticle(int iRegisterId) {
        if (!m_kparticleSystems.TryGetValue(iRegisterId, out var playing)) return;
        if (IsStillOf(iRegisterId, playing.Gfx) && playing.System.Alive()) playing.System.Stop(clear: true);
        Update();
    }

    public void Update() {
        if (m_kparticleSystems.Count == 0) return;
        float size = MathF.Sin(m_kMainCamera.FieldOfView * MathF.PI / 360) / MathF.Sin(ART_STANDARDFOV * MathF.PI / 360);
        var ended = ListPool<int>.Pop();
        foreach (var (id, (system, gfx, keepsSize)) in m_kparticleSystems) {
            if (!IsStillOf(id, gfx) || !system.Alive() || system.IsStopped) ended.Add(id);
            else if (!keepsSize) gfx.Transform.LocalScale = new(size * m_kMainCamera.Aspect / ART_STANDARDASPECT, size, 1);
        }
        foreach (int id in ended) m_kparticleSystems.Remove(id);           // all, before anybody hears of one and stops another
        foreach (int id in ended) OnPlayEnd.Tell(id);
        ListPool<int>.Push(ended);
    }

    // Else it was given back, and may serve somebody else already.
    static bool IsStillOf(int id, RD_Gfx gfx) => RD_GfxManager.Instance.FindGfxRegisterEntity(id) == gfx;

    protected override void OnUpdate() => Update();

    // The camera goes, and what plays before it.
    protected override void OnDestroyed() {
        int[] ended = [.. m_kparticleSystems.Keys];
        m_kparticleSystems.Clear();
        foreach (int id in ended) OnPlayEnd.Tell(id);
    }
}

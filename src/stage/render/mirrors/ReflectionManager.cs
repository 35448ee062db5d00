using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Vexmoor.Base;

namespace Client.Stage;

/// <summary>How large the picture in a mirror is: its longer side has 256, 512 or 1024 pixels.</summary>
public enum ReflectionQuality { Low, Middle, High }

/// <summary>Knows all surfaces that mirror.</summary>
public sealed class ReflectionManager : Singleton<ReflectionManager> {
    readonly List<ReflectionPlane> m_Planes = [];

    public IReadOnlyList<ReflectionPlane> Planes => m_Planes;

    public void AddPlane(ReflectionPlane plane) => m_Planes.Add(plane);
    public void RemovePlane(ReflectionPlane plane) => m_Planes.Remove(plane);

    /// <summary>The one that a camera sees best; of equals the first.</summary>
    internal ReflectionPlane? Nearest(System.Numerics.Vector3 eye) {
        ReflectionPlane? nearest = null;
        float least = float.MaxValue;
        foreach (var plane in m_Planes) {
            float away = (plane.Transform.Position - eye).LengthSquared();
            if (away < least) (nearest, least) = (plane, away);
        }
        return nearest;
    }
}

/// <summary>A level surface that mirrors what stands over it, at the height of its object. That needs a mesh renderer.</summary>
public sealed partial class ReflectionPlane : Component {
    /// <summary>What is seen in it.</summary>
    [Stored] public LayerMask m_CullingMask = -1;

    bool isKnown;

    protected override void OnEnabled() {
        if (isKnown = SceneObject.Get<MeshRenderer>() != null) ReflectionManager.Instance.AddPlane(this);
    }

    protected override void OnDisabled() { if (isKnown) ReflectionManager.Instance.RemovePlane(this); }
}

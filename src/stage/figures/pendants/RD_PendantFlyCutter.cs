/*
 * Carries stored references to slots, weapons, renderers and a cutter object, so code moving the
 * cutters needn't search the template.
 */
using Engine;
using Engine.Graphics;
using Engine.Scenes;

namespace Game.Pendant;

/// <summary>Cutters that fly round somebody.</summary>
public sealed partial class RD_PendantFlyCutter : RD_BasePendant {
    /// <summary>Where they belong.</summary>
    [Stored] public List<Transform> m_kSlots = [];
    [Stored] public List<Transform> m_kWeapons = [];
    [Stored] public List<Renderer> m_kRenders = [];
    [Stored] public SceneObject? m_kCutterObj;
}

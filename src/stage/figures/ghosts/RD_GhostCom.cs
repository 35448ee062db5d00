/*
 * Takes still copies of a figure at intervals and fades them out. Each time the interval has
 * passed, Tick looks up the figure's kind and distance, and if the quota allows, copyRender takes
 * a snapshot: one copy for each visible part, all under one uid. The same Tick then runs tickCopy,
 * which lowers the alpha of the copies and passes those that reach zero to Give. The static counts
 * hold snapshots, not copies, and are shared by all figures, so whoever takes copies out of
 * m_kCopyDatas must call CountRemoved afterwards, or their places stay taken. Nodes and baked
 * meshes are drawn from static pools and returned to them.
 */
using System.Numerics;
using Client.Base;
using Client.Scripts;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Motion;
using Engine.Scenes;
using Vexmoor;
using Vexmoor.Base;
using Vexmoor.DOTSAnimation;

namespace Client.Stage;

/// <summary>Leaves still copies of a figure behind, which fade. All figures together have only so many.</summary>
public sealed class RD_GhostCom : RD_BaseCom {
    /// <summary>The most ghosts that are seen: of the player, of important ones, and of all.</summary>
    public static int MAX_GHOST_COUNT_LOCAL_PLAYER = 5, MAX_GHOST_COUNT_BOSS = 5, MAX_GHOST_COUNT = 15;

    const short MAX_DISPLAY_DISTANCE = 18;
    const float Thickness = 0.4f;                       // metres of a figure, from front to back
    const string GhostName = "Ghost";

    static readonly ValueName UseShear = "_Use_Shear", GhostDepth = "_GhostDepth";
    static readonly SceneNodePool m_kGhostDataPool = new(typeof(RD_GhostData)) { OnCreateObject = Create, OnPushObject = Return, OnReleaseObject = Drop };
    static readonly SceneNodePool m_kMeshPool = new(typeof(Mesh)) {
        OnCreateObject = static mesh => ((Mesh)mesh).Name = GhostName,
        OnReleaseObject = static mesh => ((Mesh)mesh).DestroyNow(),
    };
    static readonly int[] counts = new int[3];          // snapshots that are seen, by kind
    static Transform? m_kParent;

    readonly List<RD_GhostData> m_kCopyDatas = [];
    readonly List<RD_Renderer> m_TempList = [];
    /// <summary>
    /// Snapshots that lost a copy in this pass. As a set it holds each uid once, however many of
    /// its parts went together, so CountRemoved can't subtract a snapshot twice.
    /// </summary>
    readonly HashSet<(int, GhostKind)> m_kTempRemoveList = [];
    float m_fInterval, m_fTempTime, m_fAlphaSpeed;
    Colour m_kColor = Colour.White;
    Vector3 m_kOldPos = new(-9999);
    int m_iSelfIncreaseUID;
    GhostKind kind;
    bool m_bDisInSight;

    /// <summary>All snapshots that are seen.</summary>
    internal static int Count => counts[0] + counts[1] + counts[2];

    /// <summary>Takes the seconds between two copies, those that each takes to fade, and a colour.</summary>
    public override void Build(RD_VisibleBase root, object[] objs) {
        base.Build(root, objs);
        // The fade speed is alpha per second: 0.5 seconds give 2, so a part that starts at alpha 1
        // is gone after half a second, and one that starts at 0.5 after a quarter.
        float alphaTime = Convert.ToSingle(objs[1], null);
        m_fInterval = Convert.ToSingle(objs[0], null) is > 0 and var interval ? interval : 0.1f;
        (m_fAlphaSpeed, m_kColor) = (1 / (alphaTime > 0 ? alphaTime : 0.5f), ColourOf(objs[2]));
        // Starts full, so that the first Tick tries for a copy instead of waiting out an interval.
        m_fTempTime = m_fInterval;
    }

    // In a list of a script it comes as it is written there.
    static Colour ColourOf(object colour) => colour switch {
        LuaTable table => table.As<Colour>(),
        string text => Colour.Parse(text),
        _ => (Colour)colour
    };

    public override void Tick() {
        if (!m_bCanUpdate) return;
        if (m_bActive && (m_fTempTime += Time.Delta) >= m_fInterval) {
            // Back to zero, not down by one interval: a long frame yields one snapshot, not
            // several to catch up. A try that the quota refuses also waits a whole interval for
            // the next.
            m_fTempTime = 0;
            UpdateUnitInfo();
            if (CanCreateGhost()) copyRender();
        }
        tickCopy();
    }

    /// <summary>Copies that are there fade, unless they shall go at once.</summary>
    public override void DeActive(bool needDestroy) {
        if (needDestroy) Release();
        // A second soft stop must change nothing, or it would set m_bCanUpdate again after the
        // last copy has faded and tickCopy has ended the ticks.
        if (!m_bActive && !needDestroy) return;
        (m_bCanUpdate, m_bActive) = (!needDestroy, false);
    }

    public override void Release() {
        foreach (var copy in m_kCopyDatas) Give(copy);
        // Emptied before CountRemoved, which lowers a count only when no copy with that uid is
        // left in the list.
        m_kCopyDatas.Clear();
        CountRemoved();
    }

    /// <summary>Lets go of all copies that wait to be used again.</summary>
    public static void ClearPool() {
        m_kGhostDataPool.RemoveAll();
        m_kMeshPool.RemoveAll();
    }

    /// <summary>True when the figure has moved since the last time.</summary>
    public bool checkPositionChange() {
        if (!m_kRoot.Alive() || UT_Math.Approximately(m_kRoot.Transform.Position, m_kOldPos, 0.01f)) return false;
        // Stored only when the answer is true, so steps too small to count add up until they do.
        m_kOldPos = m_kRoot.Transform.Position;
        return true;
    }

    // ---- taking a copy ----

    void UpdateUnitInfo() {
        if (!m_kRoot.Alive()) return;
        var unit = RD_Utils.GetUnitInfo(m_kRoot.GetUuid());
        kind = unit.bIsLocalPlayer ? GhostKind.LocalPlayer : unit.bIsImportant ? GhostKind.Important : GhostKind.Other;
        // Distance matters for the other figures only; the player and important ones skip the
        // query.
        m_bDisInSight = kind != GhostKind.Other || RD_Utils.GetDisFromLocalPlayer(m_kRoot.GetUuid()) < MAX_DISPLAY_DISTANCE;
    }

    /// <summary>
    /// The player and important figures are measured against their own kind, the others against the
    /// sum of all kinds. With 5 and 5 of the former out, 5 of the 15 places are left for the
    /// others.
    /// </summary>
    bool CanCreateGhost() => kind switch {
        GhostKind.LocalPlayer => counts[(int)kind] < MAX_GHOST_COUNT_LOCAL_PLAYER,
        GhostKind.Important => counts[(int)kind] < MAX_GHOST_COUNT_BOSS,
        _ => m_bDisInSight && Count < MAX_GHOST_COUNT
    };

    void copyRender() {
        if (!m_kRoot.Alive()) return;
        if (!m_kParent.Alive()) m_kParent = new SceneObject("GhostRoot") { Layer = m_kRoot.SceneObject.Layer }.Transform;      // it goes with its scene
        int before = m_kCopyDatas.Count;
        m_kRoot.GetAllRenders(m_TempList);
        foreach (var part in m_TempList) {
            if (!part.Alive() || part.GetRenderer() is not { Enabled: true } shown) continue;
            if (shown.SceneObject.Layer != UT_Layer.ID_HIDE) Copy(part, shown);
        }
        m_TempList.Clear();
        // Without a copy there is nothing whose removal would lower the count again, so an empty
        // snapshot mustn't raise it.
        if (m_kCopyDatas.Count == before) return;
        counts[(int)kind]++;
        // Runs up to int.MaxValue - 1 and then starts at 0 again, so it neither overflows nor
        // turns negative.
        m_iSelfIncreaseUID = (m_iSelfIncreaseUID + 1) % int.MaxValue;
    }

    void Copy(RD_Renderer part, Engine.Graphics.Renderer shown) {
        var copy = TakeCopy();
        (copy.uid, copy.Kind) = (m_iSelfIncreaseUID, kind);
        var (node, mesh) = (copy.sceneNode!.Transform, copy.meshRenderer!);
        node.SetParent(m_kParent, false);
        node.SetPose(shown.Transform.Position, shown.Transform.Rotation);
        node.LocalScale = shown.Transform.WorldScale;
        mesh.Enabled = true;
        // Remembers who owns the mesh: a baked one comes from m_kMeshPool and TakeMesh returns it
        // there, while the mesh of a still renderer is the figure's and must not get into the
        // pool.
        copy.IsBaked = shown is SkinnedRenderer;
        if (shown is SkinnedRenderer skinned) {
            var baked = m_kMeshPool.GetObject<Mesh>();
            skinned.Bake(baked);
            mesh.Mesh = baked;
        } else if (shown is MeshRenderer still) {
            mesh.Mesh = still.Mesh;
            if (DOTSPathResolver.EnableDOTS && part.DOTSAnimator != null) {
                mesh.LightmapIndex = still.LightmapIndex;
                mesh.LightmapScaleOffset = still.LightmapScaleOffset;
            }
            if (DOTSPathResolver.EnableDOTS && !still.Material.Alive()) Log.Error($"[RD_GhostCom]   r.sharedMaterial = {still.Material}");
        }
        mesh.Materials = shown.Materials;
        copy.rdRenderer!.InitGhost(m_kColor);
        foreach (var material in copy.rdRenderer.m_kMaterials) material.SetFloat(UseShear, 0);
        copy.rdRenderer.SetAlpha(part.Alpha);
        m_kCopyDatas.Add(copy);
    }

    // One whose object went with its scene is of no use.
    static RD_GhostData TakeCopy() {
        while (true) if (m_kGhostDataPool.GetObject<RD_GhostData>() is var copy && copy.sceneNode.Alive()) return copy;
    }

    // ---- fading ----

    void tickCopy() {
        // Read before the loop, so the ticks end one Tick after the one that removed the last
        // copy.
        bool wasEmpty = m_kCopyDatas.Count == 0;
        for (int i = m_kCopyDatas.Count - 1; i >= 0; i--) {
            var copy = m_kCopyDatas[i];
            // A copy whose renderer is gone counts as faded, and so leaves the list by the same
            // way.
            float alpha = copy.rdRenderer.Alive() ? Math.Min(1, copy.rdRenderer.Alpha - Time.Delta * m_fAlphaSpeed) : 0;
            if (alpha > 0) {
                copy.rdRenderer!.SetAlpha(alpha);
                StayBehind(copy);
                continue;
            }
            Give(copy);
            m_kCopyDatas.RemoveAt(i);
        }
        CountRemoved();
        if (wasEmpty && !m_bActive) m_bCanUpdate = false;
    }

    // Whoever runs away from the camera isn't hidden by what she leaves on the way.
    void StayBehind(RD_GhostData copy) {
        if (!m_kRoot.Alive() || !copy.sceneNode.Alive() || Camera.Main is not { } camera) return;
        var figure = m_kRoot.Transform.Position;
        // How much nearer to the camera the copy is than the figure, along the line of sight. With
        // the figure 10 metres away and the copy on the same line at 7, this is 3 and the depth
        // 3.4; a copy behind the figure gets just the 0.4.
        float nearer = Vector3.Dot(figure - copy.sceneNode.Transform.Position, Vector3.Normalize(figure - camera.Transform.Position));
        foreach (var material in copy.rdRenderer!.m_kMaterials) material.SetFloat(GhostDepth, Math.Max(0, nearer) + Thickness);
    }

    void Give(RD_GhostData copy) {
        // Uses the kind stored in the copy, since the figure's may have changed meanwhile, and the
        // count must fall where it rose.
        m_kTempRemoveList.Add((copy.uid, copy.Kind));
        if (copy.sceneNode.Alive()) m_kGhostDataPool.PushItem(copy);
        else TakeMesh(copy);                            // it went with its scene
    }

    void CountRemoved() {
        // Parts of one snapshot can fade at different times, so its place is free only when the
        // last of them has gone.
        foreach (var (uid, removed) in m_kTempRemoveList) if (!m_kCopyDatas.Exists(copy => copy.uid == uid)) counts[(int)removed]--;
        m_kTempRemoveList.Clear();
    }

    // ---- the pool of copies ----

    static void Create(object made) {
        var copy = (RD_GhostData)made;
        copy.sceneNode = new("");
        copy.rdRenderer = copy.sceneNode.Add<RD_Renderer>();
        copy.meshRenderer = copy.sceneNode.Add<MeshRenderer>();
        copy.meshRenderer.Shadows = ShadowMode.Off;
    }

    static void Return(object given) {
        var copy = (RD_GhostData)given;
        var mesh = copy.meshRenderer!;
        TakeMesh(copy);
        copy.rdRenderer!.ReleaseGhost();
        copy.sceneNode!.Transform.Position = UT_PooledSceneNode.hidePosition;
        (mesh.Enabled, mesh.LightmapIndex, mesh.LightmapScaleOffset) = (false, -1, new(1, 1, 0, 0));
    }

    static void TakeMesh(RD_GhostData copy) {
        if (copy.IsBaked && copy.meshRenderer!.Mesh is { } baked) m_kMeshPool.PushItem(baked);
        (copy.meshRenderer!.Mesh, copy.IsBaked) = (null, false);
    }

    static void Drop(object idle) {
        var copy = (RD_GhostData)idle;
        copy.sceneNode.DestroyNow();
        (copy.sceneNode, copy.rdRenderer, copy.meshRenderer) = (null, null, null);
    }
}

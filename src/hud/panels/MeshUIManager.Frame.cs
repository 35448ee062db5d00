using System.Numerics;
using Client.Base;
using Client.Hud;
using Client.Stage;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;
using Vexmoor.Base;

namespace HUDUber;

// Each frame: panels follow, shrink with their distance, and are drawn by jobs. And taps on them.
public sealed partial class MeshUIManager {
    /// <summary>A panel whose place lies that far out, where 1 is the edge of the picture, isn't drawn.</summary>
    public const float ClipBorder = 1.1f;
    const float ToRadians = MathF.PI / 180, FadesPerSecond = 5;

    bool m_bIs3DScene;
    Hud3DDistanceConfig m_kHud3DDistanceConfig = usualDistances;

    static readonly Hud3DDistanceConfig usualDistances = new(0.5f, 1, 50);

    internal void ForgetScripts() => (m_bIs3DScene, m_kHud3DDistanceConfig) = (false, usualDistances);

    /// <summary>Panels shrink with their own distance, and end at some.</summary>
    public void SetScene3DMode(bool is3D) => m_bIs3DScene = is3D;
    public void SetHud3DDistConfig(float scaleMin, float scaleMax, float maxDisplayDist) => m_kHud3DDistanceConfig = new(scaleMin, scaleMax, maxDisplayDist);
    public Hud3DDistanceConfig GetHud3DDistConfig() => m_kHud3DDistanceConfig;

    static Camera? Eye => LC_WorldManager.Instance.m_kMainCamera;

    /// <summary>How large panels are for an eye at this distance from the player.</summary>
    internal float GetScaleWithCameraDist(float fieldOfView, float distance) =>
        m_kConfig.baseScale * MathF.Tan(m_kConfig.baseFov * ToRadians / 2) / MathF.Tan(fieldOfView * ToRadians / 2) / distance;

    /// <summary>Late in the frame, when everything has moved: jobs begin to draw.</summary>
    public void UpdateJob() {
        HUD_DisplayMgr.singleton.Room.Signs.Clear();
        if (!IsReady() || !isRunning) return;
        var jobs = Graphic.m_MeshUIJobManagerInst;
        jobs.Wait();
        if (LC_WorldManager.Instance.GetPlayer() is not { } player || Eye is not { } eye || !m_kCanvasRect.Alive()) {
            graphic?.mesh?.DrawOnly(0, 0);
            return;
        }
        if (m_kFontHelper.m_bRebuildFont) LayOutTexts();
        animations!.UpdateLogic();
        ListDraws(jobs);
        var playerPosition = player.Position;
        ListPanels(jobs, playerPosition, eye.Transform, GetScaleWithCameraDist(eye.FieldOfView, Vector3.Distance(eye.Transform.Position, playerPosition)));
        jobs.OnDraw(eye.Projection * eye.WorldToView, m_kCanvasRect.Size / 2, ClipBorder);
    }

    /// <summary>At the end of the frame: what the jobs have drawn is shown.</summary>
    public void FinishJob() { if (IsReady() && graphic?.mesh is { } mesh && mesh.Alive()) Graphic.m_MeshUIJobManagerInst.FinishDraw(mesh); }

    // What is drawn, and in which order, comes from the last frame.
    void ListDraws(MeshUIJobManager jobs) {
        var sorted = jobs.GetPanelDataIdxArray()[..jobs.m_iPanelDataCnt];
        var draws = jobs.GetDrawDataIdxArray();
        int count = 0, quads = 0;
        foreach (int index in sorted) {
            ref var data = ref jobs.GetPanelData(index);
            if (m_kMeshUIGroupList[data.m_iMeshUIID]?.m_kPanel is not { } panel || panel.m_iPanelDataIdx != index) continue;
            if (!data.m_bInScreen) {
                GiveBackDraws(panel);
                continue;
            }
            panel.UpdateLayout();                       // it may change how many quads there are
            foreach (var node in panel.m_kDrawNodeList) {
                int drawIndex = node.PrepareDrawData();
                if (drawIndex < 0) continue;
                ref var draw = ref jobs.GetDrawData(drawIndex);
                if (quads + draw.m_iSpriteCount > MeshUIJobManager.MaxSpriteCount) continue;
                (draw.m_iPanelDataId, draw.m_iSpriteOffset, draws[count++]) = (index, quads, drawIndex);
                quads += draw.m_iSpriteCount;
            }
        }
        (jobs.m_iDrawDataCnt, jobs.m_iSpriteCnt) = (count, quads);
    }

    // There are records for what is seen, not for all that there is.
    static void GiveBackDraws(Panel panel) { foreach (var node in panel.m_kDrawNodeList) node.ReleaseDrawData(); }

    void ListPanels(MeshUIJobManager jobs, Vector3 player, Transform eye, float scale) {
        var (eyePosition, ahead) = (eye.Position, eye.Forward);
        var panels = jobs.GetPanelDataIdxArray();
        int count = 0;
        foreach (int id in m_kActivePanelIds) {
            var group = m_kMeshUIGroupList[id]!;
            var panel = group.m_kPanel;
            if (panel.m_bFade) panel.UpdateTransparency();
            if (panel.m_iPanelDataIdx < 0 || !panel.m_bActive) continue;
            if (!group.m_kRoot.Alive() || UT_PooledSceneNode.IsIdle(group.m_kRoot)) group.m_kRoot = null;            // it may come back as somebody else
            else group.m_kPrePos = group.m_kRoot.Position;
            ref var data = ref jobs.GetPanelData(panel.m_iPanelDataIdx);
            data.m_kWorldPos = group.m_kPrePos;
            bool isFar = false;
            float size = Math.Clamp(scale, panel.m_kScaleRange.X, Math.Max(panel.m_kScaleRange.X, panel.m_kScaleRange.Y));
            if (m_bIs3DScene) {
                float distance = new Vector2(player.X - group.m_kPrePos.X, player.Z - group.m_kPrePos.Z).Length();
                isFar = distance > m_kHud3DDistanceConfig.maxDisplayDist;
                if (isFar && (group.Scale == 0 || group.Shown == 0)) {          // else it fades first
                    (group.Scale, group.Shown, data.m_bInScreen) = (0, 0, false);
                    GiveBackDraws(panel);
                    continue;
                }
                size = ScaleAt(group, distance, scale);
            }
            FadeAside(group, data, size, Vector3.Dot(group.m_kPrePos - eyePosition, ahead), isFar, m_kCanvasRect!.Size / 2);
            (data.m_kScale, data.alpha, data.marksAlpha) = (new(group.MarksShown > 0 ? size : 0), group.Shown, group.MarksShown);
            panels[count++] = panel.m_iPanelDataIdx;
        }
        jobs.m_iPanelDataCnt = count;
    }

    // Under what one must be able to read there is no panel, nor half of one at the edge of the picture, if names are seen only whole. Names, faces and
    // other panels share the rest with it, but for its marks.
    static void FadeAside(MeshUIGroup group, in PanelData data, float size, float depth, bool isFar, Vector2 half) {
        float wanted = group.Wanted, marks = group.IsBehindWall ? 0 : 1, step = Time.RealDelta * FadesPerSecond;
        if (isFar) wanted = marks = 0;
        else if (data.m_bInScreen) {
            var display = HUD_DisplayMgr.singleton;
            var box = size * group.m_kPanel.Extent + new Vector4(data.m_kScreenPos, data.m_kScreenPos.X, data.m_kScreenPos.Y);
            var room = box + PlateRoom.Slack(group.MarksShown);
            if (display.Room.IsCut(room, half) || display.Kept.Meet(room)) wanted = marks = 0;
            if (group.m_kPanel.m_fTransparency >= PlateRoom.LeastTapped) display.Room.Signs.Add((group, box, data.m_kWorldPos, depth));
        }
        group.Shown += Math.Clamp(wanted - group.Shown, -step, step);
        group.MarksShown += Math.Clamp(marks - group.MarksShown, -step, step);
    }

    // While eye and panel both go away, or both come nearer, the size waits a frame: else it trembles.
    internal float ScaleAt(MeshUIGroup group, float distance, float scale) {
        var (least, most, end) = m_kHud3DDistanceConfig;
        bool waits = group.Scale > 0 && (distance > group.Distance && scale > group.Scale || distance < group.Distance && scale < group.Scale);
        float now = waits ? group.Scale : scale;
        (group.Distance, group.Scale) = (distance, scale);
        float far = end > 0 ? Math.Clamp(distance / end, 0, 1) : 0;
        return Math.Max(least, Math.Min(most, (most + (least - most) * far) * now));
    }

    void LayOutTexts() {
        m_kFontHelper.m_bRebuildFont = false;
        foreach (int id in m_kActivePanelIds) {
            var panel = m_kMeshUIGroupList[id]!.m_kPanel;
            foreach (var node in panel.m_kDrawNodeList) (node as Text)?.RebuildCharInfo();
            panel.m_bDirty = true;
        }
    }

    // ---- taps ----

    /// <summary>Whether a tap at this place of the screen hits a panel; the nearest one hears of it.</summary>
    public bool OnClick(Vector3 at) {
        if (m_kClickablePanelList.Count == 0 || !m_kCanvasRect.Alive() || !m_kCanvasRect.SceneObject.ActiveInTree) return false;
        var half = m_kCanvasRect.Size / 2;
        var (x, y) = (at.X, at.Y);
        if ((Screen.Width, Screen.Height) != (1920, 1080)) (x, y) = (x * 2 * half.X / Screen.Width, y * 2 * half.Y / Screen.Height);
        float finger = Pointer.FingerSize * half.Y / Screen.Height;          // half of what a button gets: beside a panel one means what is seen there
        var hit = NodeAt(x - half.X, y - half.Y, 0);
        if (hit.Panel < 0 && finger > 0) hit = NodeAt(x - half.X, y - half.Y, finger);
        if (hit.Panel < 0) return false;
        DispatchClickFun.Tell(hit.Panel, hit.Node);
        return true;
    }

    (int Panel, int Node) NodeAt(float x, float y, float leastSize) {
        var half = m_kCanvasRect!.Size / 2;
        var (hit, depth) = ((-1, -1), float.MaxValue);
        foreach (int id in m_kClickablePanelList) {
            var panel = m_kMeshUIGroupList[id]!.m_kPanel;
            if (!panel.IsPanelInScreen(half.X * ClipBorder, half.Y * ClipBorder)) continue;
            float own = Graphic.m_MeshUIJobManagerInst.GetPanelData(panel.m_iPanelDataIdx).m_kClipSpacePos.Z;
            if (own > depth || panel.OnClick(x, y, leastSize) is not (>= 0 and var tapped)) continue;
            (hit, depth) = ((id, tapped), own);
        }
        return hit;
    }
}

/*
 * Wires buttons to a trial of PF_AStar. OnCreated sets up the grid pool and the markers and starts
 * CopyAssets, which writes the two map files into the save folder; Load then names them to the
 * path finder. StartNav asks for a way, and its callback stores the list that Show marks and Walk
 * follows, frame by frame, from OnUpdate. m_kPathPointList and m_iCurNavIndex link the two halves:
 * without a list the walker stands still.
 */
using System.Collections;
using System.Numerics;
using Engine;
using Engine.Net;
using Engine.Scenes;
using Engine.UI;
using Vexmoor;

namespace Client.Navigation;

/// <summary>Leads a walker to a goal on the path finder's ways, in a scene without the game. Buttons load the maps, start and stop it.</summary>
public sealed partial class NavPerformanceTest : Component {
    const int Records = 50000, Markers = 100;

    /// <summary>All of the map comes at once.</summary>
    [Stored] public bool isLoadAll;
    /// <summary>Who walks, and where to.</summary>
    [Stored] public Transform? StartTrans, TargetTrans;
    /// <summary>Shows a point of the way.</summary>
    [Stored] public SceneObject? PointGo;
    /// <summary>Shipped files, without ".bytes".</summary>
    [Stored] public string DynamicMapDataFileName = "", WayPointMapName = "";
    [Stored] public Button? TestBtn, LoadBtn, StartNavBtn, StopNavBtn;
    /// <summary>Metres a second.</summary>
    [Stored] public float MoveSpeed = 10;

    /// <summary>
    /// Grows when a way has more points than there are markers and never shrinks; stays empty
    /// without a PointGo to copy.
    /// </summary>
    public readonly List<SceneObject> m_kGoList = [];
    public List<Point>? m_kPathPointList;
    /// <summary>
    /// The point to reach next; equals the count of the list once the walk is over.
    /// </summary>
    public int m_iCurNavIndex;
    public Vector3 m_kOriginalPos;

    protected override void OnCreated() {
        TestBtn?.Clicked.Add(static () => { });
        LoadBtn?.Clicked.Add(Load);
        StartNavBtn?.Clicked.Add(StartNav);
        StopNavBtn?.Clicked.Add(StopNav);
        GridDataPool.Instance.InitGridData(Records);
        m_kOriginalPos = StartTrans?.Position ?? default;
        AddMarkers(Markers);
        StartRoutine(CopyAssets());
    }

    void AddMarkers(int count) {
        // Copies only what is lacking: with 100 markers and 130 wanted, "Point:100" to "Point:129"
        // are added.
        while (PointGo.Alive() && m_kGoList.Count < count) {
            var marker = PointGo.Copy();
            (marker.Name, marker.Transform.Position) = ("Point:" + m_kGoList.Count, Vector3.Zero);
            m_kGoList.Add(marker);
        }
    }

    // ---- maps ----

    IEnumerator CopyAssets() {
        string folder = DynamicMapDataConst.DATA_SAVE_DIR;
        if (!Directory.Exists(folder)) {
            Directory.CreateDirectory(folder);
            GS_Debug.Log("Created target directory: " + folder);
        }
        // A file that fails doesn't keep the other from being tried, but it holds back the last
        // message.
        bool isWhole = true;
        foreach (string name in (string[])[DynamicMapDataFileName + ".bytes", WayPointMapName + ".bytes"]) {
            string source = Path.Combine(Folders.Shipped, name), target = Path.Combine(folder, name);
            GS_Debug.Log("Copying: " + source + " -> " + target);
            using var request = new WebRequest(source);
            request.Send();
            yield return request;
            // Null means that the file was written. Otherwise it is the text of the failed
            // request, or of an I/O or access error while writing; other exceptions pass through.
            string? error = request.Succeeded ? null : request.Error;
            if (request.Succeeded)
                try { File.WriteAllBytes(target, request.Bytes!); }
                catch (Exception e) when (e is IOException or UnauthorizedAccessException) { error = e.Message; }
            if (error == null) GS_Debug.Log("Successfully copied: " + name);
            else GS_Debug.LogError("Failed to copy " + source + ": " + error);
            isWhole &= error == null;
        }
        if (isWhole) GS_Debug.Log("All assets copied successfully!");
    }

    public void Load() {
        // This name goes in with ".bytes", the one of the waypoints without.
        PF_AStar.Instance.TryInitDynamicMap(DynamicMapDataFileName + ".bytes", isLoadAll);
        PF_AStar.Instance.TestInitMonsterMap(WayPointMapName);
    }

    // ---- the way ----

    public void StartNav() {
        (m_kPathPointList, m_iCurNavIndex) = (null, 0);
        // The origin is where idle markers lie, so the last way vanishes even when the new search
        // finds none.
        foreach (var marker in m_kGoList) marker.Transform.Position = Vector3.Zero;
        if (!StartTrans.Alive() || !TargetTrans.Alive()) return;
        StartTrans.Position = m_kOriginalPos;
        // Until the callback sets the list, Walk finds null and the walker waits at its start.
        PF_AStar.Instance.FindPathAsync(StartTrans.Position, TargetTrans.Position, (serial, _, points) => {
            if (points is { Count: > 0 }) Show(m_kPathPointList = points);
            else GS_Debug.LogError("onComplete ptList is null! serial:{0}", serial);
        });
    }

    public void StopNav() => PF_AStar.Instance.UnLoadAllMapBlock();

    public void Show(List<Point>? points) {
        if (points == null) {
            GS_Debug.Log("没有找到路径");
            return;
        }
        AddMarkers(points.Count);
        // With 3 points and 100 markers, 0 to 2 go onto the way and 3 to 99 back to the origin.
        for (int i = 0; i < m_kGoList.Count; i++) m_kGoList[i].Transform.Position = i >= points.Count ? Vector3.Zero
            : new(points[i].x, points[i].MeshY / DynamicMapDataConst.MESH_Y_PRECISION, points[i].z);
    }

    protected override void OnUpdate() {
        if (!StartTrans.Alive() || Scene.Find<PF_AStar>() is not { } finder) return;
        // Comes first, so that the finder updates with the place of this frame and not of the
        // last.
        Walk(StartTrans);
        finder.SetLocalPlayerPos(StartTrans.Position.X, StartTrans.Position.Z);
        finder.DoUpdate(Time.Delta);
    }

    // It never goes past a point: then the next one is its goal from the next frame on.
    void Walk(Transform walker) {
        if (m_kPathPointList == null || m_iCurNavIndex >= m_kPathPointList.Count) return;
        var point = m_kPathPointList[m_iCurNavIndex];
        // Both heights are left out: only the distance on the ground counts, and the walker keeps
        // its own Y.
        var left = new Vector3(point.x, 0, point.z) - walker.Position with { Y = 0 };
        float step = MoveSpeed * Time.Delta;
        // At 10 metres a second, a frame of 0.02 s gives a step of 0.2: with 0.15 left the walker
        // lands on the point, and the other 0.05 lapse. A distance of 0 ends up here too, so the
        // division below never meets it.
        if (left.Length() <= step) {
            walker.Position += left;                    // all the way, or in slow frames it would never count as there
            m_iCurNavIndex++;
        } else walker.Position += left / left.Length() * step;
    }
}

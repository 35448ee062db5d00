using System.Numerics;
using Engine;
using Vexmoor.Base;

namespace Client.Navigation;

/// <summary>A request for a way that is worked out while somebody walks. Its number tells its answers from those of others.</summary>
public sealed partial class PathFindData : IPool, IDisposable, IRenewed {
    static int s_iSerial = 1;

    /// <summary>0 while nobody has it.</summary>
    public int Serial;
    /// <summary>Gets the number, how much of the way is found, and that part.</summary>
    public Action<int, float, List<Point>?>? OnCompleteCallback;
    /// <summary>The way as far as it is found; its points are its own.</summary>
    public readonly List<Point> PointPathList = new(64);
    public readonly List<int> WayPointRefList = new(32), MapBlockIndexList = new(32), NextLoadMapBlockList = new(16);
    public readonly Point StartPt = new(), EndPt = new(), NextPt = new();
    public Vector3 StartPos, EndPos;
    /// <summary>Seconds since the scene came: when it was asked for, and when it was done.</summary>
    public float StartTime, EndTime;
    public PathFindStateEnum PathFindStateEnum;
    public int StartMapBlockIndex = -1, EndMapBlockIndex = -1, CurNavWayPointIndex, WaitUpdateCount;
    public float Progress;
    public bool m_kIsCompletePathEnd;

    public static PathFindData AllocObj(Vector3 startPos, Vector3 endPos, Action<int, float, List<Point>?>? onCompleteCallback) {
        var data = HObjectPool<PathFindData>.Pop();
        (data.Serial, data.StartPos, data.EndPos, data.OnCompleteCallback) = (++s_iSerial, startPos, endPos, onCompleteCallback);
        (data.StartTime, data.EndTime) = ((float)Time.SinceSceneLoad, 0);
        return data;
    }

    public static void ReleaseObj(PathFindData obj) => HObjectPool<PathFindData>.Push(obj);

    public void AddWayPointList(List<int> list) {
        WayPointRefList.Clear();
        WayPointRefList.AddRange(list);
    }

    public void AddMapBlockIndex(int index) => MapBlockIndexList.Add(index);

    /// <summary>Adds copies of these points to the way.</summary>
    public void CopyPathList(List<Point> points) {
        foreach (var point in points) {
            var copy = HObjectPool<Point>.Pop();
            copy.Copy(point);
            PointPathList.Add(copy);
        }
    }

    /// <summary>Tells how far it has come.</summary>
    public void StepPathFind() => Tell(Progress);

    /// <summary>Tells once that it is done.</summary>
    public void CompletePathFind() {
        if (m_kIsCompletePathEnd) return;
        m_kIsCompletePathEnd = true;
        EndTime = (float)Time.SinceSceneLoad;
        Tell(1);
    }

    // Whatever goes wrong there, the way is found.
    void Tell(float progress) => OnCompleteCallback.Tell(Serial, progress, PointPathList);

    public partial void Renew();
    public void Revive() { }

    public void Dispose() {
        foreach (var point in PointPathList) HObjectPool<Point>.Push(point);
        Renew();
    }
}

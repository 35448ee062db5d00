using Client.Base;
using Engine;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Navigation;

/// <summary>Asks the navigation mesh about a target in each frame, so that one sees the answer while one moves it.</summary>
public sealed partial class PF_NavMeshTest : Component {
    const int AllAreas = -1;
    const float BallRadius = 0.1f;

    [Stored] public Transform? target;
    [Stored] public TestMode testMode;
    /// <summary>How far a valid point may lie from the mesh.</summary>
    [Stored] public float param1 = 0.01f;

    protected override void OnUpdate() {
        if (!target.Alive()) return;
        switch (testMode) {
            case TestMode.IsPointValid:                 // it shrinks while it stands on the mesh
                target.LocalScale = new(PF_NavMesh.IsPointValid(target.Position, AllAreas, param1, out _) ? 0.1f : 1);
                break;
            case TestMode.CalculatePath:
                PF_NavMesh.CalculatePath(Transform.Position, target.Position, AllAreas);
                break;
            case TestMode.GetNearestValidPos:
                PF_NavMesh.GetNearestValidPos(target.Position, AllAreas, out float x, out float y, out float z, out _);
                UT_DebugDraw.DrawSphere(new(x, y, z), BallRadius, new(1, 0, 0), Time.Delta * 2);
                break;
        }
    }
}

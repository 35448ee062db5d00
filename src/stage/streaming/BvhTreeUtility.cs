using System.Numerics;
using Engine.Maths;
using Format;

namespace Client.Stage;

/// <summary>Walks the boxes of a level, those outside before those inside. A branch whose box doesn't count is left out whole.</summary>
public static class BvhTreeUtility {
    // A tree from a file may be as deep as it has nodes. Walks may begin within walks.
    static readonly Stack<int> open = new();

    public static void Walk(BvhTreeData tree, Func<BvhNodeData, bool> walkFunc, Action<BvhNodeData> onVisit) => WalkBvhNode(tree, 0, walkFunc, onVisit);

    /// <summary>Those that a sphere touches.</summary>
    public static void Walk(BvhTreeData tree, Vector3 sphereCenter, float radius, Action<BvhNodeData> onVisit) =>
        Walk(tree, 0, new Sphere(sphereCenter, radius), onVisit);

    public static void WalkBvhNode(BvhTreeData tree, int nodeIndex, Func<BvhNodeData, bool> walkFunc, Action<BvhNodeData> onVisit) =>
        Walk(tree, nodeIndex, new Given(walkFunc), onVisit);

    static void Walk<T>(BvhTreeData tree, int first, T test, Action<BvhNodeData> onVisit) where T : struct, ITest {
        var nodes = tree.Node;
        int bottom = open.Count;
        open.Push(first);
        try {
            while (open.Count > bottom) {
                int index = open.Pop();
                if ((uint)index >= (uint)nodes.Count) continue;
                var node = nodes[index];
                if (!test.Passes(node)) continue;
                onVisit(node);
                open.Push(node.RightNode);
                open.Push(node.LeftNode);
            }
        } finally { while (open.Count > bottom) open.Pop(); }
    }

    interface ITest { bool Passes(BvhNodeData node); }

    readonly record struct Given(Func<BvhNodeData, bool> Test) : ITest { public bool Passes(BvhNodeData node) => Test(node); }

    readonly record struct Sphere(Vector3 Centre, float Radius) : ITest {
        public bool Passes(BvhNodeData node) => StrategyUtility.SphereBoxOverlap(Centre, Radius, new Bounds(node.Center, node.Extents));
    }
}

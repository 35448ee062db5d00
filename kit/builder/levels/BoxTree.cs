using Engine.Maths;
using Format;

namespace Builder;

/// <summary>Trees of boxes: node 0 is the root, and a box encloses all below it.</summary>
static class BoxTree {
    /// <summary>Halves along the longest side. A leaf stands for the place of its box in the list, or for the number given there.</summary>
    public static BvhTreeData.Source Over(List<Bounds> boxes, List<int>? numbers = null) {
        var nodes = new List<BvhNodeData.Source>();
        if (boxes.Count > 0) Split([.. Enumerable.Range(0, boxes.Count)]);
        return new() { Node = nodes };

        int Split(List<int> items) {
            int at = nodes.Count;
            var box = boxes[items[0]];
            foreach (int item in items) box.Include(boxes[item]);
            nodes.Add(new() {
                Center = box.Centre, Extents = box.Extents, LeftNode = -1, RightNode = -1,
                DataIndex = items.Count == 1 ? numbers?[items[0]] ?? items[0] : -1
            });
            if (items.Count == 1) return at;
            int axis = box.Extents.X >= box.Extents.Y && box.Extents.X >= box.Extents.Z ? 0 : box.Extents.Z >= box.Extents.Y ? 2 : 1;
            items.Sort((a, b) => boxes[a].Centre[axis].CompareTo(boxes[b].Centre[axis]));
            int left = Split(items[..(items.Count / 2)]), right = Split(items[(items.Count / 2)..]);
            (nodes[at].LeftNode, nodes[at].RightNode) = (left, right);
            return at;
        }
    }
}

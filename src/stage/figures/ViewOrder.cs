using System.Numerics;
using Engine.Maths;

namespace Client.Stage;

/// <summary>In which order flat things are drawn over each other.</summary>
static class ViewOrder {
    /// <summary>What is farther along the view comes first. Where that is the same the numbers decide, so that nobody changes places.</summary>
    public static int Compare(in Matrix4 a, int number, in Matrix4 b, int otherNumber, Vector3 view) {
        int order = Vector3.Dot(b.C3.AsVector3(), view).CompareTo(Vector3.Dot(a.C3.AsVector3(), view));
        return order != 0 ? order : number.CompareTo(otherNumber);
    }
}

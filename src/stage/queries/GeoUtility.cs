using System.Numerics;

namespace Vexmoor.DovelLib;

/// <summary>Shapes of the ground plane.</summary>
public static class GeoUtility {
    /// <summary>A rectangle; (x, y) is its corner with the smallest coordinates.</summary>
    public record struct AABBRect(float x, float y, float width, float height) {
        public readonly float left => x;
        public readonly float bottom => y;
        /// <summary>Setting it keeps x.</summary>
        public float right { readonly get => x + width; set => width = value - x; }
        /// <summary>Setting it keeps y.</summary>
        public float top { readonly get => y + height; set => height = value - y; }

        public readonly bool valid => width > 0 && height > 0;

        /// <summary>Grows until the point is in it.</summary>
        public void Union(float otherX, float otherY) {
            if (otherX < x) (x, width) = (otherX, right - otherX); else if (otherX > right) right = otherX;
            if (otherY < y) (y, height) = (otherY, top - otherY); else if (otherY > top) top = otherY;
        }

        public void Union(Vector2 p) => Union(p.X, p.Y);

        /// <summary>With a point of the world, seen from above.</summary>
        public void UnionXZ(Vector3 p) => Union(p.X, p.Z);

        /// <summary>They share a place; touching counts. What is no number shares none.</summary>
        public readonly bool AABBTest(AABBRect other) => left <= other.right && other.left <= right && bottom <= other.top && other.bottom <= top;

        public readonly bool AABBTestAny(List<AABBRect> others) {
            foreach (var other in others) if (AABBTest(other)) return true;
            return false;
        }

        public readonly bool Contain(Vector2 p) => p.X >= left && p.X <= right && p.Y >= bottom && p.Y <= top;
    }
}

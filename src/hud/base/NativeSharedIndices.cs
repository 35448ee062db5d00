using Engine.Native;

namespace Client.Hud;

/// <summary>The corners of quad after quad, as triangles. All meshes of the HUD read the beginning of it.</summary>
public sealed class NativeSharedIndices {
    readonly Lock guard = new();
    NativeArray<int> m_kMeshTriangles;
    int m_iRefCount;

    /// <summary>It stays at least until <see cref="RemoveRef"/>.</summary>
    public void AddRef() {
        lock (guard) {
            m_iRefCount++;
            CheckMeshTrianglesSize(0);
        }
    }

    public void RemoveRef() { lock (guard) if (--m_iRefCount <= 0) m_kMeshTriangles.Dispose(); }

    /// <summary>Makes it long enough for so many vertices. The usual length is enough for every mesh.</summary>
    public void CheckMeshTrianglesSize(int maxCount) {
        if (m_kMeshTriangles.Length > maxCount) return;
        m_kMeshTriangles.Dispose();
        int count = Math.Max(4 * (maxCount / 6), HUDBaseHelper.MostQuads * 4);
        m_kMeshTriangles = new(2 * (count / 2 + count / 4));
        for (int k = 0; 4 * k < count; k++) {
            var quad = m_kMeshTriangles.Span.Slice(6 * k, 6);
            (quad[0], quad[1], quad[2], quad[3], quad[4], quad[5]) = (4 * k, 4 * k + 1, 4 * k + 2, 4 * k + 2, 4 * k + 3, 4 * k);
        }
    }

    public NativeArray<int> GetData() => m_kMeshTriangles;
}

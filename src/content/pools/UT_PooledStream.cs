using Vexmoor.Base;

namespace Client.Content;

/// <summary>A pooled piece of scenery.</summary>
public class UT_PooledStream : UT_PooledSceneNode {
    const int maxInitCount = 64;

    static SceneNodePool<UT_PooledStream>? streamPool;

    public static new void InitializePool(int initialCapacity) => streamPool = new(initialCapacity);
    public static new UT_PooledStream GetPooledObject() => (streamPool ??= new(maxInitCount)).Get();

    /// <summary>The next record that is kept; none when there is none.</summary>
    public static UT_PooledStream? GetNextPooledObject() => streamPool?.MoveNext();
}

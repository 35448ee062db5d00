/*
 * Collects the regions that come and go during one update, then passes them to the baker as bake
 * requests or releases. PendingLoad and PendingUnload only queue; ProcessCommands empties the
 * queue, and AddToBaker turns a region's share of the map into whole pixels and metres per pixel.
 * SetTextureInfo has to come first: until then the map counts as 0 by 0 pixels, and requests have
 * empty rectangles.
 */
using Engine.Maths;

namespace Vexmoor.TerrainColliderBake;

/// <summary>Turns regions that come and go into work for the baker.</summary>
public sealed class CommandExecutor(ColliderBaker colliderBaker, ColliderBakeContext context) {
    /// <summary>The size of the height map, in pixels.</summary>
    public struct TextureInfo { public int width, height; }

    readonly List<LoadCommandInfo> _commandInfos = [];
    readonly ColliderBaker _colliderBaker = colliderBaker;
    readonly ColliderBakeContext _context = context;
    TextureInfo _textureInfo;

    public void SetTextureInfo(int width, int height) => (_textureInfo.width, _textureInfo.height) = (width, height);

    public void PendingLoad(Region region) => _commandInfos.Add(new(LoadCommandType.Load, region));
    public void PendingUnload(Region region) => _commandInfos.Add(new(LoadCommandType.Unload, region));

    /// <summary>The newest comes first.</summary>
    public void ProcessCommands() {
        for (int i = _commandInfos.Count - 1; i >= 0; i--) {
            var command = _commandInfos[i];
            if (command.LoadCommandType == LoadCommandType.Load) AddToBaker(command.region); else RemoveFromBaker(command.region);
            _commandInfos.RemoveAt(i);
        }
    }

    public void AddToBaker(Region region) {
        var (x, width) = Pixels(region.uvMin.X, region.uvMax.X, _textureInfo.width, _context.GridPixelSizeX);
        var (y, height) = Pixels(region.uvMin.Y, region.uvMax.Y, _textureInfo.height, _context.GridPixelSizeZ);
        var size = region.worldMax - region.worldMin;
        _colliderBaker.AddBakeInfo(new() {
            pixelRect = new(x, y, width, height), positionOffset = region.worldMin,
            scale = new(size.X / Math.Max(width, 1), size.Y, size.Z / Math.Max(height, 1)),
            bakeState = MeshBakeState.Pending, regionIndex = new(region.indexLeft, region.indexTop)
        });
    }

    // Where a region begins among the pixels, and how many it has: as many as all others, unless the map ends there.
    static (int First, int Count) Pixels(float from, float to, int all, int usual) {
        // The shares count against one pixel less than the map has, so the products drift and are
        // snapped to whole regions. In a map of 513 pixels with 64 to a region, the last region
        // starts at share 1: 513 becomes 512, its 1 pixel becomes 64, and the end of the map cuts
        // that to 1 again.
        int first = (int)MathF.Floor(from * all), count = (int)Math.Round((to - from) * (double)all);
        count = Math.Abs(count - usual) < 2 ? usual : (count + usual - 1) / usual * usual;
        first = first / usual * usual;
        return (Math.Clamp(first, 0, Math.Max(0, all - 1)), Math.Min(count, all - first));
    }

    public void RemoveFromBaker(Region region) => _colliderBaker.UnloadRegion(new Vector2Int(region.indexLeft, region.indexTop));
}

using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>For whoever makes a map: strews grass where a picture is bright. Its steps are called by hand or by scripts, never by the game.</summary>
public sealed partial class RD_GrassInstantiator : Component {
    /// <summary>Pixels a side of the picture of the ground.</summary>
    public enum TextureQuality { low = 128, medium = 256, high = 512 }

    const float ProbeHeight = 200, ProbeDepth = 1000, CameraHeight = 100;

    [Stored] public TextureQuality textureQuality = TextureQuality.low;
    /// <summary>Gets the picture of the ground, and where it lies.</summary>
    [Stored] public Material? grassMaterial;
    /// <summary>The ground.</summary>
    [Stored] public SceneObject? target;
    [Stored] public ObjectTemplate? grassPrefab;
    /// <summary>Grass grows where it is bright.</summary>
    [Stored] public Texture2D? grassMask;
    /// <summary>Never more than these.</summary>
    [Stored] public int grassCount = 30000;
    /// <summary>The part of the mask that is passed over by chance.</summary>
    [Stored] public float randomWeight = 0.95f;
    [Stored] public float minGrassScale = 3, maxGrassScale = 4;

    /// <summary>The ground as it was last measured.</summary>
    public Vector3 BoundsCenter { get; private set; }
    public Vector3 FrameSize { get; private set; } = Vector3.One;

    /// <summary>Measures the ground; none without one.</summary>
    public Bounds? DestroyedBounds() {
        Bounds? all = null;
        if (target.Alive())
            foreach (var renderer in target.GetAllBelow<Renderer>(true)) {
                var grown = all ?? renderer.Bounds;
                grown.Include(renderer.Bounds);
                all = grown;
            }
        if (all is not { } box) { Log.Error("There is no ground to measure", this); return null; }
        (BoundsCenter, FrameSize) = (box.Centre, box.Size);
        float side = Math.Max(box.Size.X, box.Size.Z);
        grassMaterial?.SetVector("_worldBeginPos", new(box.Min, 0));
        grassMaterial?.SetVector("_worldEndPos", new(box.Min.X + side, box.Min.Y, box.Min.Z + side, 0));
        return box;
    }

    /// <summary>Takes a picture of the ground from above; the grass takes its colours from there.</summary>
    public void GenerateTexture() {
        if (DestroyedBounds() is not { } box) return;
        int side = (int)textureQuality;
        var eye = new SceneObject("ScreenshotCamera").Add<Camera>();
        (eye.Orthographic, eye.HalfHeight, eye.Target) = (true, Math.Max(box.Extents.X, box.Extents.Z), RenderTexture.Rent(side, side));
        eye.Transform.SetPose(new(box.Min.X + eye.HalfHeight, box.Min.Y + CameraHeight, box.Min.Z + eye.HalfHeight), Quaternion.Euler(90, 0, 0));
        eye.Render();
        var picture = Texture2D.CopyOf(eye.Target);
        eye.Target.Return();
        eye.SceneObject.Destroy();
        string path = Path.Combine(Folders.Persistent, "Screenshot.png");
        Log.Info($"截屏了一张照片: {path}");
        File.WriteAllBytes(path, picture.ToPng());
        if (grassMaterial.Alive()) grassMaterial.SetTexture("_GroundMap", picture); else Log.Error("Grass Material 为 Null", this);
    }

    /// <summary>Strews the grass.</summary>
    public void GenerateGrass() {
        if (!grassPrefab.Alive() || !grassMask.Alive()) { Log.Error("Grass prefab or grass mask is missing!", this); return; }
        if (!grassMask.IsReadable) { Log.Error("贴图 'grassMask' 未开启可读写模式，请在导入设置中勾选 'Read/Write Enabled'。", this); return; }
        if (DestroyedBounds() is not { } box) return;
        var ground = new List<MeshCollider>();
        foreach (var renderer in Scene.FindAll<MeshRenderer>()) {
            var collider = renderer.SceneObject.Add<MeshCollider>();
            collider.Mesh = renderer.Mesh;
            ground.Add(collider);
        }
        foreach (var place in Places(box, grassMask)) Plant(place);
        foreach (var collider in ground) collider.DestroyNow();
    }

    List<Vector3> Places(Bounds box, Texture2D mask) {
        var places = new List<Vector3>();
        var random = RandomSource.Shared;
        float cell = Math.Max(box.Size.X, box.Size.Z) / mask.Width;
        for (int i = 0; i < mask.Width; i++)
            for (int j = 0; j < mask.Height && places.Count < grassCount; j++) {
                if (random.Range(0f, 1f) <= randomWeight || mask.GetPixel(i, j) is var c && 0.299f * c.R + 0.587f * c.G + 0.114f * c.B <= 0.5f) continue;
                var above = new Vector3(box.Min.X + cell * i, ProbeHeight, box.Min.Z + cell * j);
                places.Add(Physics.RayCast(new(above, -Vector3.UnitY), out var hit, ProbeDepth) ? hit.Point : above with { Y = box.Min.Y });
            }
        return places;
    }

    void Plant(Vector3 place) {
        var grass = grassPrefab!.Instantiate(Transform).Transform;
        grass.SetPose(place, Quaternion.Euler(0, RandomSource.Shared.Range(0, 360), 0));
        grass.LocalScale = new(RandomSource.Shared.Range(minGrassScale, maxGrassScale));
    }

    /// <summary>Takes away every second one, by chance.</summary>
    public void DestroyedHalfGrass() => Thin(0.5f);
    public void DestroyedAllGrass() => Thin(1);

    void Thin(float share) {
        foreach (var below in SceneObject.GetAllBelow<Transform>(true))
            if (below != Transform && below.Alive() && RandomSource.Shared.Range(0f, 1f) < share) below.SceneObject.DestroyNow();
    }
}

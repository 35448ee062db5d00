using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>How much smaller than the window a mirrored picture is: by 2, 4, 8 or 16.</summary>
public enum MirrorQuality { High, Medium, Low, VeryLow }

/// <summary>A surface that is seen through a second camera, which looks at the world as the main one does, from behind the mirror.</summary>
public abstract partial class RD_MirrorCamera : Component {
    static readonly ValueName _ReflectionAlphaID = "_ReflectionAlpha";

    /// <summary>What it tells all shaders, which ends with it.</summary>
    protected readonly OwnValues values = new();

    Camera? reflectionCam, mainCam;
    RenderTexture? reflectionRT;
    (int Width, int Height) size;

    /// <summary>For scripts and tests; none while it is off.</summary>
    public RenderTexture? Picture => reflectionRT;

    /// <summary>The camera that everybody looks through. One that has gone is looked up again.</summary>
    public Camera? GetMainCam() => mainCam.Alive() ? mainCam : mainCam = Camera.Main;

    protected abstract (bool IsOn, MirrorQuality Quality, LayerMask Layers, float Alpha) Wanted { get; }
    protected abstract ValueName TextureName { get; }
    protected abstract string CameraName { get; }

    /// <summary>The mirror, and where the picture begins: planes of the world.</summary>
    protected abstract (Vector4 Mirror, Vector4 Clip) Planes { get; }

    /// <summary>Behind all that is mirrored; else nothing is there.</summary>
    protected virtual bool ShowsSky => false;

    /// <summary>Another camera that stands in for the main one while that is off.</summary>
    protected virtual Camera? Source => GetMainCam();

    protected override void OnUpdate() {
        if (!Wanted.IsOn) Close(); else Open();
        values.SetFloat(_ReflectionAlphaID, Wanted.Alpha);
    }

    void Open() {
        if (!reflectionCam.Alive()) {
            Close();                                    // it may have gone with its scene
            reflectionCam = new SceneObject(CameraName).Add<Camera>();
            reflectionCam.OcclusionCulling = false;     // what lies behind the mirror is before its eye, and isn't drawn
            Camera.Drawing += Prepare;
        }
        int shift = (int)Wanted.Quality + 1;
        var needed = (Math.Max(1, Screen.Width >> shift), Math.Max(1, Screen.Height >> shift));
        if (needed == size && reflectionRT.Alive()) return;
        reflectionRT?.DestroyNow();
        size = needed;
        // In the format of the main picture: for another one drivers without a graphics card translate all programs anew.
        reflectionRT = new(size.Width, size.Height, TextureFormat.Rgba16Float) { Name = CameraName };
        reflectionCam.Target = reflectionRT;
        values.SetTexture(TextureName, reflectionRT);
    }

    protected override void OnDisabled() {
        Close();
        values.Withdraw();
    }

    void Close() {
        if (reflectionCam is null) return;
        Camera.Drawing -= Prepare;
        if (reflectionCam.Alive()) reflectionCam.SceneObject.Destroy();
        values.Withdraw();
        reflectionRT?.DestroyNow();
        (reflectionCam, reflectionRT, size) = (null, null, default);
    }

    // Just before it draws: everything else has moved by then.
    void Prepare(Camera camera) {
        if (camera != reflectionCam || Source is not { } source) return;
        camera.CopyFrom(source);
        (camera.Clear, camera.Background) = (ShowsSky ? CameraClear.Sky : CameraClear.Colour, new(0, 0, 0, 0));
        (camera.Target, camera.Layers) = (reflectionRT, Wanted.Layers);
        (camera.Shadows, camera.PostProcessing, camera.Smooth, camera.Viewport) = (false, false, false, new(0, 0, 1, 1));
        camera.ResetMatrices();
        var (mirror, clip) = Planes;
        var (projection, seen) = (source.Projection, source.WorldToView * Mirrored.At(mirror));
        (camera.WorldToView, camera.Projection) = (seen, Mirrored.Oblique(projection, seen.Inverse.Transposed * clip));
    }
}

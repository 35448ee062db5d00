using Engine;
using Engine.Graphics;

namespace Client.Stage;

/// <summary>Tells shaders where on its way the sun stands, so that stored shadows go with it. A sun that leaves the way has only live ones.</summary>
sealed class StoredSunlight(SunWay way) : IDisposable {
    const float Near = 8, Far = 20;                     // degrees beside the way between which they fade

    static readonly ValueName sunOnWay = "engine_SunOnWay";
    const float Rise = 2.5f, Fall = 1;                  // seconds in which lamps come on, and go out

    Light? sun;
    float lamps;

    /// <summary>Those of another set come on slowly.</summary>
    public void RelightLamps() => lamps = 0;

    /// <summary>Some of them shine.</summary>
    public bool AreLampsOn => lamps > 0;

    /// <summary>Once a frame. While the stored light changes, the lamps go out and stay so.</summary>
    public void Follow(bool isChanging) {
        lamps = isChanging ? Math.Max(0, lamps - Time.Delta / Fall) : Math.Min(1, lamps + Time.Delta / Rise);
        var now = SceneEnvironment.Current.FindSun();
        if (now != sun) {
            Mark(BakeKind.Live);
            sun = now;
            Mark(BakeKind.Mixed);
        }
        if (sun == null) return;
        float part = way.Nearest(-sun.Transform.Forward, out float away);
        ShaderValues.Global.SetVector(sunOnWay, new(part, 1 - Math.Clamp((away - Near) / (Far - Near), 0, 1), lamps * lamps, 0));
    }

    void Mark(BakeKind kind) => new LightBakeInfo {
        directionalLight = sun, lightmapBakeType = kind, mixedLightingMode = LightBake.ByTime, isBaked = kind != BakeKind.Live,
    }.Apply();

    public void Dispose() => Mark(BakeKind.Live);
}

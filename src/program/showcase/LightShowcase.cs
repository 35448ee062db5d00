/*
 * Blends the sun, sky, ambient light, fog and lamps of a scene between fixed looks. OnStart
 * gathers what will be changed and makes a button for each look. The buttons and the timer in
 * OnUpdate call Begin, which picks the pair of looks and restarts the clock; OnUpdate then has
 * Show write the blend anew each frame, so other values set on these objects don't last.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.Showcase;

/// <summary>The same street at noon, at dusk and at night. It changes by itself; a click on a name goes there.</summary>
public sealed partial class LightShowcase : Component {
    const float Seconds = 5, FirstSeconds = 2.5f, ChangeSeconds = 1.6f;

    sealed record Look(string Name, Vector3 Sun, string SunColour, float SunPower,
        string Above, string Horizon, string Cloud, string Shade,
        string SkyLight, string SideLight, string GroundLight, float Ambient,
        string Fog, float FogEnd, float Lamps);

    static readonly Look[] looks = [
        new("Noon", new(52, 40, 0), "#FFF3DC", 1.5f, "#4C86C8", "#CFE4F0", "#FFFFFF", "#B9C6DA", "#9FBBE6", "#A8A8B4", "#8A8274", 0.9f, "#D2E2EA", 260, 0),
        new("Dusk", new(9, 62, 0), "#FFB070", 1.6f, "#4A5C98", "#FFB98A", "#FFC9A4", "#7A6C94", "#8290C8", "#A08AA4", "#6E5E70", 0.75f, "#E9AE90", 130, 0.7f),
        new("Night", new(38, -60, 0), "#8FA8E0", 0.35f, "#0E1630", "#26365E", "#34436C", "#182240", "#3E5290", "#323C66", "#20263E", 0.55f, "#1E2A4C", 90, 1),
    ];

    readonly List<Light> lamps = [];
    readonly List<Button> names = [];
    Light sun = null!;
    SceneEnvironment air = null!;
    Material sky = null!, glow = null!;
    int from, to;
    float time;

    /// <summary>The material of lanterns and lit windows, which glow as the lamps do.</summary>
    [Stored] public Material? Glow { get; set; }

    protected override void OnStart() {
        (sun, air) = (Scene.FindObject("Sun")!.Get<Light>()!, Scene.Find<SceneEnvironment>()!);
        // Show writes colours into the sky each frame, so it gets a copy, which belongs to this
        // component and goes in OnDestroyed.
        air.Sky = sky = air.Sky!.Copy();
        glow = Glow!;
        foreach (var light in Scene.FindAll<Light>()) if (light.Kind == LightKind.Point) lamps.Add(light);
        var panel = Pieces.Plate(Pieces.Screen().Transform, Pieces.Panel, "Panel");
        panel.Rect.At(32, 32, 560, 72);
        for (int i = 0; i < looks.Length; i++) {
            // Each handler needs an int of its own: the loop's i is shared by them and would be 3
            // at a click, beyond the end of looks.
            int look = i;
            var button = Pieces.Control<Button>(panel.Transform, looks[i].Name);
            button.Rect().At(16 + i * 180, 12, 168, 48);
            button.Clicked.Add(() => Begin(look));
            names.Add(button);
        }
        // This comes after the buttons, so that the first one is stressed. It sets both from and
        // to to Noon, which stands still until the clock, started at 2.5, passes 5.
        Begin(0);
        time = Seconds - FirstSeconds;
    }

    protected override void OnUpdate() {
        time += Time.Delta;
        if (time > Seconds) Begin((to + 1) % looks.Length);
        // The change takes the first 1.6 seconds; then t stays 1 and the look rests. The curve
        // starts and ends gently: after 0.4 seconds t is 0.25, the blend 0.16.
        float t = Calc.Clamp(time / ChangeSeconds, 0, 1);
        Show(looks[from], looks[to], t * t * (3 - 2 * t));
    }

    void Begin(int look) {
        (from, to, time) = (to, look, 0);
        for (int i = 0; i < names.Count; i++) names[i].Stress(i == look);
    }

    protected override void OnDestroyed() => sky.DestroyNow();

    void Show(Look a, Look b, float t) {
        Colour Mix(Func<Look, string> what) => Colour.Lerp(Colour.Parse(what(a)), Colour.Parse(what(b)), t);
        float Blend(Func<Look, float> what) => Calc.Lerp(what(a), what(b), t);
        sun.Transform.EulerAngles = Vector3.Lerp(a.Sun, b.Sun, t);
        (sun.Colour, sun.Intensity) = (Mix(static l => l.SunColour), Blend(static l => l.SunPower));
        sky.SetColour("_Above", Mix(static l => l.Above));
        sky.SetColour("_Horizon", Mix(static l => l.Horizon));
        sky.SetColour("_Cloud", Mix(static l => l.Cloud));
        sky.SetColour("_Shade", Mix(static l => l.Shade));
        (air.SkyColour, air.EquatorColour, air.GroundColour) = (Mix(static l => l.SkyLight), Mix(static l => l.SideLight), Mix(static l => l.GroundLight));
        (air.AmbientIntensity, air.FogColour, air.FogEnd) = (Blend(static l => l.Ambient), Mix(static l => l.Fog), Blend(static l => l.FogEnd));
        float lit = Blend(static l => l.Lamps);
        foreach (var lamp in lamps) lamp.Intensity = 7 * lit;
        // R, G and B are all replaced, so just the alpha of the constructed colour remains. At
        // Dusk lit is 0.7, which gives 0.7, 0.42 and 0.19.
        glow.SetColour("_Glow", new Colour(1, 0.6f, 0.27f) with { R = lit, G = 0.6f * lit, B = 0.27f * lit });
    }
}

/*
 * Looks for the login panel once a second of game time and, when it has appeared, logs one line
 * for each raw image below it. OnUpdate drives it all: FindLoginPanel searches, the find is kept
 * in a field for one frame, then LogRawImages describes the images and the component switches
 * itself off. It also stops after a fixed number of searches without a find.
 */
using System.Globalization;
using System.Numerics;
using System.Text;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;

namespace Client.Tools;

/// <summary>Waits for the login panel, once a run, and tells how each of its pictures is drawn.</summary>
public sealed class RecoveryAndroidLoginVisualDiagnostics : Component {
    const string Tag = "[RecoveryAndroid][LoginVisual] ", Panel = "UI_Sys_LoginPanel", None = "<null>";
    /// <summary>
    /// With one search a second this is about three minutes of game time.
    /// </summary>
    const int MostAttempts = 180;

    public static void Register() =>
        new SceneObject(nameof(RecoveryAndroidLoginVisualDiagnostics)) { Scene = Scene.Persistent }.Add<RecoveryAndroidLoginVisualDiagnostics>();

    readonly List<Transform> seen = [];
    double next;
    int attempts;
    SceneObject? found;                                 // it is looked at a frame later, when it has its places

    protected override void OnStart() => next = Time.Game + 1;

    protected override void OnUpdate() {
        if (found != null) {
            // The panel may have gone in the frame between; then nothing is logged, and the search
            // doesn't start again.
            if (found.Alive()) LogRawImages(found);
            Enabled = false;
        } else if (Time.Game >= next) {
            next = Time.Game + 1;
            // The count goes up only on a miss: 179 misses return here, and the 180th falls
            // through to the note.
            if ((found = FindLoginPanel(seen)) != null || ++attempts < MostAttempts) return;
            Log.Note($"{Tag}status=login_panel_not_observed attempts={MostAttempts}");
            Enabled = false;
        }
    }

    static SceneObject? FindLoginPanel(List<Transform> seen) {
        SceneObject? panel = null;
        // The exact name matches, and so does one with a bracket behind it, such as
        // UI_Sys_LoginPanel(Clone); UI_Sys_LoginPanel2 doesn't.
        foreach (var place in Scene.FindAll(into: seen))
            if (place.SceneObject.Name is var name && (name == Panel || name.StartsWith(Panel + "(", StringComparison.Ordinal))) {
                panel = place.SceneObject;
                break;
            }
        // The list is reused by each search, and emptied so that it doesn't hold on to transforms
        // in between.
        seen.Clear();
        return panel;
    }

    static void LogRawImages(SceneObject panel) {
        var images = panel.GetAllBelow<RawImage>();
        foreach (var image in images) Log.Info(DescribeRawImage(panel, image));
        Log.Info($"{Tag}status=complete active_raw_images={images.Count}");
    }

    internal static string DescribeRawImage(SceneObject panel, RawImage rawImage) {
        var (place, look, texture, corners) = (rawImage.Transform, rawImage.DrawnMaterial, rawImage.Texture, new Vector3[4]);
        rawImage.Rect.GetCorners(corners);
        var colour = rawImage.Colour;
        var text = new StringBuilder(Tag).Append("path=").Append(GetRelativePath(panel.Transform, place));
        Numbers("color", colour.R, colour.G, colour.B, colour.A);
        Numbers("rect", rawImage.Rect.Size.X, rawImage.Rect.Size.Y);
        Point("world_corner_0", corners[0]);
        Point("world_corner_2", corners[2]);
        text.Append(" rotation_z=").Append(Text(place.EulerAngles.Z));
        Point("scale", place.WorldScale);
        text.Append(" texture=").Append(texture.Alive() ? texture.Name : None);
        if (texture.Alive()) text.Append(CultureInfo.InvariantCulture, $" texture_size={texture.Width}x{texture.Height}");
        // The shader is asked for its name only behind HasShader; a material without one still
        // gets its own name into the line.
        text.Append(" material=").Append(look.Alive() ? look.Name : None).Append(" shader=").Append(look is { HasShader: true } ? look.Shader.Name : None);
        foreach (string name in (string[])["_MainTex_Channel", "_Alpha", "_SrcBlend", "_DstBlend"])
            text.Append(' ').Append(name).Append('=').Append(look is { HasShader: true } && look.Has(name) ? Text(look.GetFloat(name)) : "<missing>");
        return text.ToString();

        void Point(string name, Vector3 at) => Numbers(name, at.X, at.Y, at.Z);
        // Gives for example " scale=(1,0.5,1)". The comma parts the numbers, so the numbers
        // themselves must never have one: Text keeps to the invariant culture.
        void Numbers(string name, params float[] numbers) => text.Append(' ').Append(name).Append("=(").AppendJoin(',', numbers.Select(Text)).Append(')');
    }

    static string Text(float number) => number.ToString("R", CultureInfo.InvariantCulture);

    /// <summary>
    /// Climbs to the root and puts the names together on the way back, root included:
    /// Panel/Back/Logo. A target outside the root ends at its topmost parent.
    /// </summary>
    static string GetRelativePath(Transform root, Transform target) => target == root || target.Parent == null
        ? target.SceneObject.Name : $"{GetRelativePath(root, target.Parent)}/{target.SceneObject.Name}";
}

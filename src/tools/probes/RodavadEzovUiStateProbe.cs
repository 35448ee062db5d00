using System.Numerics;
using System.Text.Json;
using System.Text.Json.Serialization;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.Tools;

/// <summary>
/// Writes down what the skill panels show, for testers who compare devices: who puts a file "skills-ui-state.request" into the player's folder gets one
/// with the answer beside it.
/// </summary>
public sealed class RodavadEzovUiStateProbe : Component {
    const string Request = "skills-ui-state.request", Answer = "skills-ui-state.json";

    // A place or value that is no number is often what a tester looks for.
    static readonly JsonSerializerOptions form = new() {
        IncludeFields = true, WriteIndented = true, NumberHandling = JsonNumberHandling.AllowNamedFloatingPointLiterals,
        Encoder = System.Text.Encodings.Web.JavaScriptEncoder.UnsafeRelaxedJsonEscaping
    };

    readonly string request = Path.Combine(Folders.Persistent, Request);
    double next;
    bool isStuck;                                       // the request can't be deleted, and is answered already

    public static void Boot() => new SceneObject(nameof(RodavadEzovUiStateProbe)) { Scene = Scene.Persistent }.Add<RodavadEzovUiStateProbe>();

    protected override void OnUpdate() {
        if (Time.RealAtFrameStart < next) return;
        next = Time.RealAtFrameStart + 1;
        if (!File.Exists(request)) { isStuck = false; return; }
        if (isStuck) return;
        try { File.Delete(request); } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            isStuck = true;
            Log.Warning($"{request} can't be deleted, so it is answered once: {e.Message}");
        }
        try { Capture(); } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            Log.Warning($"The state of the skill panels can't be written: {e.Message}");
        }
    }

    static void Capture() {
        var snapshot = new UiSnapshot { width = Screen.Width, height = Screen.Height, scene = Scene.Active.Name };
        foreach (var image in Scene.FindAll<Image>(true)) {
            string path = ObjectPath(image.Transform);
            if (path.Contains("UI_Sys_Skill", StringComparison.OrdinalIgnoreCase)) snapshot.images.Add(new(image, path));
        }
        string file = Path.Combine(Folders.Persistent, Answer), partial = file + ".partial";
        File.WriteAllText(partial, JsonSerializer.Serialize(snapshot, form));
        WholeFile.Replace(partial, file);               // a tester waits for it, and must not see half of it
        Log.Info($"[RodavadEzovUiStateProbe] captured {snapshot.images.Count} images to {file}");
    }

    /// <summary>The names from the root on.</summary>
    public static string ObjectPath(Transform t) => t.Path;
}

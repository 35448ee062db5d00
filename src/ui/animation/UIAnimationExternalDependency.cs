using Engine;
using Engine.Cameras;
using Engine.Graphics;
using Engine.Scenes;

namespace UIAnimation;

/// <summary>What the animations need of the game around them. Each of these can be replaced; at first they do without a game.</summary>
public static class UIAnimationExternalDependency {
    /// <summary>How much the machine can take.</summary>
    public enum EffectQualityLevel { Low, Medium, High }

    static readonly Dictionary<int, SceneObject> loadObjects = [];
    static int loadCount;

    /// <summary>Plays the event of this name; whether the game is running.</summary>
    public static Action<string, bool> PlaySound = static (eventName, isPlaying) => { };
    /// <summary>Stops the event of this name.</summary>
    public static Action<string> StopSound = static eventName => { };
    /// <summary>Seconds of a sound event.</summary>
    public static Func<string, float> GetAudioLength = static eventName => 0;
    /// <summary>The camera that sees the interface.</summary>
    public static Func<Camera?> GetUICamera = static () => Camera.Main;
    /// <summary>Tells the scripts of an event, by its number, its name and the object that it happened to.</summary>
    public static Action<int, string, SceneObject?> PostAnimEvent = static (eventId, eventName, currentObject) => { };
    /// <summary>Makes an effect from its template, below a parent, and hands it over with a number.</summary>
    public static Action<SceneObject, Action<SceneObject, int>?, Transform?> DynamicLoad = LoadCopy;
    /// <summary>Takes back what <see cref="DynamicLoad"/> gave, by its number.</summary>
    public static Action<int> DynamicDestroy = static handle => loadObjects.Remove(handle);
    /// <summary>Seconds of an animation of a puppet, on a track.</summary>
    public static Func<SceneObject?, int, string, float> GetSpineLength = static (puppet, trackIndex, animationName) => 0;
    /// <summary>Something else than the clock moves a puppet, or no longer.</summary>
    public static Action<SceneObject?, bool> OnSpineDriven = static (puppet, isDriven) => { };
    /// <summary>Shows a moment of an animation: puppet, track, whether it loops, its name, seconds to fade in, and the moment.</summary>
    public static Action<SceneObject?, int, bool, string, float, float> SpineSimulate =
        static (puppet, trackIndex, isLoop, animationName, mixDuration, fTime) => { };
    /// <summary>Plays an animation: puppet, track, whether it loops, its name, seconds to fade in.</summary>
    public static Action<SceneObject?, int, bool, string, float> SpinePlay = static (puppet, trackIndex, isLoop, animationName, mixDuration) => { };
    /// <summary>Puts a track back to its beginning, and ends it.</summary>
    public static Action<SceneObject?, int> SpineReset = static (puppet, trackIndex) => { };
    /// <summary>Puts a track to its end, and ends it.</summary>
    public static Action<SceneObject?, int> SpineFinish = static (puppet, trackIndex) => { };
    /// <summary>Forgets a puppet.</summary>
    public static Action<SceneObject?> SpineClear = static puppet => { };
    /// <summary>Hears what the frame cost, in microseconds.</summary>
    public static Action<float>? TimePerFrame;
    /// <summary>Hears what a frame costs on average, in microseconds.</summary>
    public static Action<float>? AverageTimePerFrame;
    /// <summary>How rich effects may be.</summary>
    public static Func<EffectQualityLevel> GetEffectQualityLevel = static () => EffectQualityLevel.High;

    static void LoadCopy(SceneObject template, Action<SceneObject, int>? callback, Transform? parent) {
        var copy = template.Copy(parent);
        loadObjects[++loadCount] = copy;
        callback.Tell(copy, loadCount);
    }
}

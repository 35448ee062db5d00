using System.Collections.Concurrent;
using System.Text;
using Engine.Scenes;

namespace Engine.Sounds;

/// <summary>Plays sounds: events of banks, single clips, and samples that somebody makes.</summary>
public static class Sound {
    internal const int MostSends = 4;

    static readonly ConcurrentDictionary<uint, string> names = new();      // first: the ids below go through it
    internal static readonly uint Master = IdOf("Master");

    static Playback? playback;
    static SoundSource ofClips = new();                 // the last one, since most have the same range

    // ---- opening ----

    /// <summary>From now on sounds can be heard. An open one stays as it is.</summary>
    public static void Open(SoundSettings? settings = null) {
        MainThread.Check();
        if (!AppState.IsStarted) throw new InvalidOperationException("Start the engine first: App.Start");
        playback ??= new(
            settings.Alive() ? settings.MostVoices : new SoundSettings().MostVoices,
            AppState.Options.Mode == AppMode.Window, AppState.Options.IsUnheard);
    }

    /// <summary>Ends all sounds, and tells those who wait for an end before it returns.</summary>
    public static void Close() {
        MainThread.Check();
        var closing = playback;
        playback = null;
        closing?.Close();
    }

    /// <summary>Between <see cref="Open"/> and <see cref="Close"/>.</summary>
    public static bool IsOpen => playback != null;

    /// <summary>The id of an event, parameter, group, choice, bus or bank. Small and capital letters are the same.</summary>
    public static uint IdOf(string name) {
        uint hash = 2166136261;
        foreach (byte b in Encoding.UTF8.GetBytes(name.ToLowerInvariant())) hash = (hash ^ b) * 16777619;
        names.TryAdd(hash, name);
        return hash;
    }

    /// <summary>The name whose id was asked for, to speak of it.</summary>
    internal static string NameOf(uint id) => names.TryGetValue(id, out string? name) ? $"\"{name}\"" : $"{id}";

    // ---- banks ----

    /// <summary>Looks for banks in this folder before all others. It may appear later.</summary>
    public static SoundResult AddFolder(string folder) {
        MainThread.Check();
        if (playback == null || string.IsNullOrEmpty(folder)) return SoundResult.Failed;
        playback.Banks.AddFolder(Path.GetFullPath(folder));
        return SoundResult.Success;
    }

    /// <summary>The folder of spoken banks; counts from the next load on.</summary>
    public static string Language {
        get => playback?.Banks.Language ?? "";
        set { if (playback != null) playback.Banks.Language = value ?? ""; }
    }

    /// <summary>Loads a bank such as "Town.bnk".</summary>
    public static BankRequest LoadBank(string file) => Request(file, unloads: false);

    /// <summary>Unloads a bank. Fades come to their end; all else that plays from it stops.</summary>
    public static BankRequest UnloadBank(string file) => Request(file, unloads: true);

    static BankRequest Request(string file, bool unloads) {
        MainThread.Check();
        return new(playback, file, unloads);
    }

    // ---- playing ----

    /// <summary>Plays a clip, at an object or as it was recorded. Gives its playing id, 0 when nothing plays.</summary>
    public static uint Play(SoundClip clip, SceneObject? on = null, float range = 40) {
        MainThread.Check();
        if (playback == null) {
            Log.Warning($"\"{(clip.Alive() ? clip.Name : "")}\" isn't heard: call Sound.open() before", clip);
            return 0;
        }
        if (!clip.Alive() || !Find(on, out var emitter)) return 0;
        if (ofClips.Range != range) ofClips = new() { Range = range };
        return playback.Play(clip.Samples, emitter, ofClips);
    }

    /// <summary>Does what an event says, at an object or without a place. Gives its playing id, 0 when there is no such event.</summary>
    public static uint Post(uint eventId, SceneObject? on = null, Action<uint>? ended = null) {
        MainThread.Check();
        return playback != null && Find(on, out var emitter) ? playback.Post(eventId, emitter, ended) : 0;
    }

    /// <summary>Does what an event says at a point that was set with SetPoint. Gives its playing id, 0 when there is no such event.</summary>
    public static uint Post(uint eventId, ulong point, Action<uint>? ended = null) {
        MainThread.Check();
        return playback?.Point(point) is { } emitter ? playback.Post(eventId, emitter, ended) : 0;
    }

    /// <summary>Plays an event whose samples are asked for while it is heard, on another thread.</summary>
    public static uint PostInput(uint eventId, SceneObject on, SampleSource samples, Action<uint, SampleFormat>? format = null) {
        MainThread.Check();
        return playback != null && Find(on, out var emitter) ? playback.Post(eventId, emitter, null, samples, format) : 0;
    }

    /// <summary>Stops what a playing id stands for.</summary>
    public static void Stop(uint playing, float fade = 0) {
        MainThread.Check();
        playback?.Stop(playing, fade);
    }

    /// <summary>Stops an event at an object, or those that were posted without one.</summary>
    public static void StopEvent(uint eventId, SceneObject? on = null, float fade = 0) {
        MainThread.Check();
        if (on is null) playback?.StopEvent(eventId, null, fade);
        else if (Known(on) is { } emitter) playback?.StopEvent(eventId, emitter, fade);
    }

    /// <summary>Stops everything at an object.</summary>
    public static void StopOn(SceneObject on) {
        MainThread.Check();
        if (Known(on) is { } emitter) playback?.StopOn(emitter);
    }

    /// <summary>Stops everything.</summary>
    public static void StopAll() {
        MainThread.Check();
        playback?.StopAll();
    }

    // ---- how it sounds ----

    /// <summary>Sets a parameter for an object, or for everybody.</summary>
    public static void SetParameter(uint parameter, float value, SceneObject? on = null) {
        MainThread.Check();
        if (playback != null && Find(on, out var emitter)) playback.Banks.SetParameter(parameter, value, emitter);
    }

    /// <summary>An object's own value, else the common one; false when no loaded bank has the parameter.</summary>
    public static bool GetParameter(uint parameter, out float value, SceneObject? on = null) {
        MainThread.Check();
        value = 0;
        return playback != null && playback.Banks.GetParameter(parameter, Known(on), out value);
    }

    /// <summary>Chooses one of a group for an object, or for everybody; false when no loaded bank has it.</summary>
    public static bool Choose(uint group, uint choice, SceneObject? on = null) {
        MainThread.Check();
        return playback != null && Find(on, out var emitter) && playback.Banks.Choose(group, choice, emitter);
    }

    /// <summary>Parameters and choices for everybody are again as the banks have them.</summary>
    public static void ForgetValues() {
        MainThread.Check();
        playback?.Banks.ForgetValues();
    }

    /// <summary>Buses that hear an object besides their own, up to 4; they replace those it had.</summary>
    public static void SetSends(SceneObject on, IReadOnlyList<SoundSend> sends) {
        MainThread.Check();
        if (sends.Count > MostSends) Log.Warning($"Only the first {MostSends} of {sends.Count} sends count", on);
        if (on.Alive() && Find(on, out var emitter)) emitter!.Sends = [.. sends.Take(MostSends)];
    }

    /// <summary>Sets a place that has no object, under any number but 0.</summary>
    public static void SetPoint(ulong point, Vector3 position, Vector3 forward, Vector3 up) {
        MainThread.Check();
        if (point != 0) playback?.SetPoint(point, position, forward, up);
    }

    /// <summary>Removes a place. Loops end there, the rest plays on.</summary>
    public static void RemovePoint(ulong point) {
        MainThread.Check();
        playback?.RemovePoint(point);
    }

    /// <summary>What the last second was like.</summary>
    public static SoundFigures Figures => playback?.Figures ?? default;

    // ---- for the engine ----

    internal static Playback? Playback => playback;

    // An object that sounds come from gets a SoundObject; false when it is gone.
    static bool Find(SceneObject? on, out Emitter? emitter) {
        emitter = null;
        if (on is null) return true;
        if (!on.Alive()) return false;
        emitter = (on.Get<SoundObject>() ?? on.Add<SoundObject>()).Emitter;
        return true;
    }

    static Emitter? Known(SceneObject? on) => on.Alive() ? on.Get<SoundObject>()?.Emitter : null;
}

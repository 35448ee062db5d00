using Engine.Scenes;
using Engine.Sounds;

namespace Client.Stage;

/// <summary>Sounds that figures make, by the names of their events in the banks.</summary>
static class FigureSounds {
    static readonly Dictionary<string, uint> ids = [];

    public static void Post(string name, Component on) => Sound.Post(IdOf(name), on.SceneObject);

    public static void Stop(string name, Component on) => Sound.StopEvent(IdOf(name), on.SceneObject);

    static uint IdOf(string name) => ids.TryGetValue(name, out uint id) ? id : ids[name] = Sound.IdOf(name);
}

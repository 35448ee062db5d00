using Engine.Assets;
using Engine.Sounds;

namespace Builder;

/// <summary>Recorded sounds, and those that are written as text. What lies in the folder "sounds" goes into banks instead.</summary>
sealed class SoundImporter : IImporter {
    public int Version => 1;

    public bool Takes(string path) =>
        path.EndsWith(".sound.json", StringComparison.Ordinal)
        || Path.GetExtension(path).ToLowerInvariant() is ".ogg" or ".wav"
        || path.StartsWith(SoundBuild.Folder, StringComparison.Ordinal);

    public void Import(Source file) {
        if (file.Path.StartsWith(SoundBuild.Folder, StringComparison.Ordinal)) return;
        var sound = file.Path.EndsWith(".json", StringComparison.Ordinal) ? SoundRecipe.Make(file.Node) : file.Bytes;
        _ = Samples.Decode(sound);                      // a broken one is told here, not in the game
        file.Add(typeof(SoundClip), sound);
    }
}

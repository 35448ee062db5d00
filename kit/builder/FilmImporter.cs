using Engine.Videos;

namespace Builder;

/// <summary>Films go into bundles as they are: the player's decoder reads them.</summary>
sealed class FilmImporter : IImporter {
    public int Version => 1;

    public bool Takes(string path) => Path.GetExtension(path).ToLowerInvariant() is ".mp4" or ".webm" or ".mkv" or ".avi" or ".ogv";

    public void Import(Source file) => file.Add(typeof(VideoClip), file.Bytes);
}

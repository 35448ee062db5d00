using Engine.Videos;

namespace Builder;

/// <summary>
/// Films go into bundles as they are: the player's decoder reads them. Those of the folder "videos" stay files of their own, which the game plays by
/// their names. "boat.film.json" is a film that is drawn here, and becomes "boat.avi"; "clip.mp4.film.json" has an ending of its own, and is fetched by
/// that name alone.
/// </summary>
sealed class FilmImporter : IImporter {
    public const string Folder = "videos/";
    const string Text = ".film.json";

    internal enum Drawing { Boat, Lanterns }

    internal static readonly string[] Names = ["shows", "width"];

    public int Version => 4;

    public bool Takes(string path) =>
        path.EndsWith(Text, StringComparison.Ordinal) || Path.GetExtension(path).ToLowerInvariant() is ".mp4" or ".webm" or ".mkv" or ".avi" or ".ogv";

    public void Import(Source file) => file.Add(typeof(VideoClip), file.Path.EndsWith(Text, StringComparison.Ordinal) ? Draw(file) : file.Bytes);

    static byte[] Draw(Source file) {
        file.Node.Allow(Names);
        var shows = file.Node.Get("shows") ?? throw file.Node.Fault("\"shows\" is missing: Boat or Lanterns");
        var width = file.Node.Get("width");
        int pixels = width?.Int ?? 640;
        if (pixels is < 64 or > 4096 || pixels % 64 != 0) throw width!.Fault("expected a multiple of 64, up to 4096");
        return shows.Enum<Drawing>() == Drawing.Boat ? LanternFilm.Make(pixels) : LanternSky.Make(pixels);
    }

    /// <summary>Puts the films of their folder among the files of the game, and gives their paths there.</summary>
    public static List<string> CopyTo(StoredFiles vfs, List<Imported> imported) {
        var paths = new List<string>();
        var films = imported.SelectMany(static i => i.Assets)
            .Where(static a => a.Path.StartsWith(Folder, StringComparison.Ordinal) && a.Kind == nameof(VideoClip));
        foreach (var film in films) {
            string path = PathOf(film);
            vfs.Put(path, film.Hash, to => File.WriteAllBytes(to, film.Data()));
            paths.Add(path);
        }
        return paths;
    }

    /// <summary>Of a film in its folder, among the files of the game.</summary>
    public static string PathOf(ImportedAsset film) {
        string name = film.Path[Folder.Length..], drawn = name.Replace(Text, "");
        return drawn != name && Path.HasExtension(drawn) ? drawn : "Videos/" + name.Replace(Text, ".avi");
    }
}

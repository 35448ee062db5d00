/*
 * Matches the patterns of all atlas files against the list of files once, in the constructor;
 * importers then only look up the answer, from either side.
 */
using System.Text.RegularExpressions;
using Engine;

namespace Builder;

/// <summary>Which pictures lie in which atlas.</summary>
sealed class AtlasPlan {
    public const string Ending = ".atlas.json";

    readonly Dictionary<string, string> atlasOf = [];
    readonly Dictionary<string, List<string>> picturesOf = [];

    /// <summary>Looks into all atlas files. What is wrong in one is said when it is imported.</summary>
    public AtlasPlan(string root, IReadOnlyList<string> files) {
        foreach (string atlas in files.Where(static f => f.EndsWith(Ending, StringComparison.Ordinal))) {
            var own = picturesOf[atlas] = [];
            try {
                foreach (var pattern in ContentNode.Read(atlas, File.ReadAllBytes(Path.Combine(root, atlas))).Get("pictures")?.List ?? []) {
                    var fits = new Regex("^" + Regex.Escape(pattern.Text).Replace(@"\*\*/", "(.*/)?").Replace(@"\*", "[^/]*") + "$");
                    // The first atlas in the order of the files keeps a picture, and a second
                    // pattern that fits doesn't add it again.
                    foreach (string picture in files.Where(f => PictureImporter.IsPicture(f) && fits.IsMatch(f)))
                        if (atlasOf.TryAdd(picture, atlas))
                            own.Add(picture);
                }
            } catch (ContentException) { own.Clear(); }
        }
    }

    public string? AtlasOf(string picture) => atlasOf.GetValueOrDefault(picture);
    public IReadOnlyList<string> PicturesOf(string atlas) => picturesOf.GetValueOrDefault(atlas) ?? [];
}

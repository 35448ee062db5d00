using System.Security.Cryptography;
using System.Text;

namespace Builder;

/// <summary>
/// The program's own code for what importers write. It belongs to their keys: as soon as it changes, all that was written by it is made anew.
/// </summary>
static class StoredForms {
    static readonly string project = Path.GetFullPath(Path.Combine(AppContext.BaseDirectory, "../../../.."));

    public static readonly string
        Records = KeyOf("src/format/records", "src/format/generator", "src/format/writing"),
        Walking = KeyOf(
            "src/navigation/grids/MapData.proto", "src/navigation/grids/GridMapWriter.cs", "src/navigation/grids/MapHeadInfo.cs",
            "src/navigation/grids/BlockHeadInfo.cs", "src/navigation/grids/GridNormalData.cs", "src/navigation/grids/GridHeightData.cs",
            "src/navigation/grids/DynamicMapDataConst.cs", "src/navigation/grids/DynamicMapDataUtil.cs"),
        Figures = KeyOf("src/stage/figures/data"),
        Cells = KeyOf("src/stage/world/cells/MG_SceneStream.proto");

    static string KeyOf(params string[] places) {
        if (!Directory.Exists(Path.Combine(project, "src"))) return "";         // a builder that was taken elsewhere has one form for good
        using var key = IncrementalHash.CreateHash(HashAlgorithmName.SHA256);
        foreach (string place in places.Select(static place => Path.Combine(project, place)))
            foreach (string file in (string[])(File.Exists(place) ? [place] : [.. Directory.GetFiles(place).Order(StringComparer.Ordinal)])) {
                key.AppendData(Encoding.UTF8.GetBytes(Path.GetFileName(file)));
                key.AppendData(File.ReadAllBytes(file));
            }
        return Convert.ToHexString(key.GetHashAndReset(), 0, 8);
    }
}

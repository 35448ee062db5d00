/*
 * Turns results into XML files: the trees of a whole heap, the sums by class, and the objects of
 * one class. The heap report is put together from two side files, because its opening tag needs
 * totals that exist only after the last tree is written. ExportTypes reads the sums of the same
 * traverser, so it has to come after _exportFullHeap has used up the trees.
 */
using System.Globalization;
using System.Text;
using System.Xml;
using Engine;

namespace MemoryAnalyzer;

public static partial class UT_MemoryAnalyzer {
    // ---- the whole memory ----

    /// <summary>
    /// Writes the trees as they come. How many there are, and how large, stands at the beginning of the report, so they wait in a file of their own until
    /// then.
    /// </summary>
    static void _exportFullHeap(IEnumerable<ObjectNode> rootNodes, ObjectTraverser sums, string path) {
        string partial = path + ".partial", trees = path + ".trees";
        int count = 0;
        try {
            // Many roots stand side by side here, which only a fragment allows. It also gets no
            // XML declaration, which would be wrong in the middle of the report.
            var asParts = new XmlWriterSettings { Indent = true, IndentChars = "  ", ConformanceLevel = ConformanceLevel.Fragment, CloseOutput = true };
            // Each step of the loop makes the walk go on, so sums is complete only when the loop
            // ends. The using closes the file before it is read below.
            using (var writer = XmlWriter.Create(CreateFile(trees), asParts))
                foreach (var root in rootNodes) {
                    XmlExporter.Write(writer, root);
                    count++;
                }
            using (var file = CreateFile(partial)) {
                file.Write("<?xml version=\"1.0\" encoding=\"utf-8\"?>\n"
                    + $"<FullHeapAnalysis timestamp=\"{XmlExporter.Now}\" totalSize=\"{XmlExporter.Text(sums.TotalSize)}\" "
                    + $"totalObjects=\"{XmlExporter.Text(sums.TotalObjects)}\" staticRootCount=\"{XmlExporter.Text(count)}\">\n");
                // The trees go straight to the stream beneath the writer, so the opening tag has
                // to leave the writer's buffer first, or it would land behind them.
                file.Flush();
                using (var body = File.OpenRead(trees)) body.CopyTo(file.BaseStream);
                file.Write("\n</FullHeapAnalysis>\n");
            }
            // Path isn't touched before this, so an older report there outlives a failure above.
            WholeFile.Replace(partial, path);
        } finally {
            File.Delete(trees);
            File.Delete(partial);
        }
    }

    /// <summary>Which classes take how much: usually the answer.</summary>
    static string ExportTypes(ObjectTraverser sums, string path) {
        // Borrows the form for the objects of a class: each row is a class, instanceCount is the
        // number of classes, and objectCount tells how many objects of it were met.
        var all = new TypeMemorySummary { TypeName = "*", InstanceCount = sums.ByType.Count, TotalSize = sums.TotalSize };
        foreach (var (type, sum) in sums.ByType) all.Instances.Add(new() { Name = type.ToString(), Size = sum.Size, ObjectCount = sum.Count });
        string file = Path.ChangeExtension(path, ".types.xml");
        _exportTypeSummary(all, file);
        return file;
    }

    // ---- the objects of a class ----

    /// <summary>The largest first.</summary>
    internal static void _exportTypeSummary(TypeMemorySummary summary, string path) {
        summary.Instances.Sort(static (a, b) => b.Size.CompareTo(a.Size));
        using var file = CreateFile(path);
        file.WriteLine("<?xml version=\"1.0\" encoding=\"UTF-8\"?>");
        file.WriteLine($"<TypeMemoryAnalysis type=\"{Clean(summary.TypeName)}\" instanceCount=\"{summary.InstanceCount}\" "
            + $"totalSize=\"{summary.TotalSize}\" timestamp=\"{XmlExporter.Now}\">");
        foreach (var one in summary.Instances) file.WriteLine($"  <Instance name=\"{Clean(one.Name)}\" size=\"{one.Size}\" "
            + $"objectCount=\"{one.ObjectCount}\" sizeFormatted=\"{_formatSize(one.Size)}\"/>");
        file.WriteLine("</TypeMemoryAnalysis>");

        static string Clean(string text) => _escapeXml(XmlExporter._removeInvalidXmlChars(text));
    }

    /// <summary>
    /// The ampersand goes first; later it would change the entities just made, and a quote mark
    /// would end up escaped twice.
    /// </summary>
    static string _escapeXml(string text) =>
        text.Replace("&", "&amp;").Replace("<", "&lt;").Replace(">", "&gt;").Replace("\"", "&quot;").Replace("'", "&apos;");

    static string _formatSize(long bytes) => XmlExporter._formatSize(bytes);

    // ---- files ----

    /// <summary>Texts of the memory may be secret: only who runs the game can read a report.</summary>
    static StreamWriter CreateFile(string path) {
        if (Path.GetDirectoryName(path) is { Length: > 0 } folder) Directory.CreateDirectory(folder);
        File.Delete(path);                              // an older file would keep its own rights
        var options = new FileStreamOptions { Mode = FileMode.Create, Access = FileAccess.Write };
        if (!OperatingSystem.IsWindows()) options.UnixCreateMode = UnixFileMode.UserRead | UnixFileMode.UserWrite;
        // No byte order mark, since the file of trees is copied into the middle of another.
        return new(path, new UTF8Encoding(false), options);
    }

    static string _getFullHeapPath() => PathOf("FullHeap");
    static string _getDefaultPath(object target) => PathOf(target.GetType().Name);
    static string _getTypeSummaryPath(Type type) => PathOf("TypeSummary_" + type.Name);

    static string PathOf(string name) {
        string folder = Path.Combine(Folders.Persistent, "MemoryAnalysis");
        Directory.CreateDirectory(folder);
        return Path.Combine(folder, $"{name}_{DateTime.Now.ToString("yyyyMMdd_HHmmss", CultureInfo.InvariantCulture)}.xml");
    }
}

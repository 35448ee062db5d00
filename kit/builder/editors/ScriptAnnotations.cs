/*
 * Reads the exports of a built program from its compiled assemblies and writes them as Lua
 * annotation files. Every export list is first read into one dictionary, which the later steps
 * share. Each type without an `Into` then goes through a `TypeWriter` that fills its annotation,
 * and the annotations are gathered by namespace. Files are written last, so a failure before that
 * leaves the old ones as they were.
 */
using System.Text;
using Client.Scripts;
using Client.Scripts.Generator;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp;

namespace Builder;

/// <summary>What scripts can call, as files that editors of Lua read: a file for each namespace of the program.</summary>
static class ScriptAnnotations {
    public static void Write(string program, string target, CodeSummaries summaries) {
        string[] libraries = ((string)AppContext.GetData("TRUSTED_PLATFORM_ASSEMBLIES")!).Split(Path.PathSeparator);
        // `DistinctBy` keeps the first of each file name, so the program's own copy of a library
        // wins over the one this process runs on.
        var files = Directory.EnumerateFiles(Path.GetDirectoryName(program)!, "*.dll").Concat(libraries)
            .DistinctBy(Path.GetFileName).Where(static f => !f.Contains("Native")).Select(static f => MetadataReference.CreateFromFile(f));
        // Has no sources: it only turns the references into symbols that can be walked.
        var compilation = CSharpCompilation.Create("Annotations", [], files);
        var exported = new Dictionary<INamedTypeSymbol, Exported>(SymbolEqualityComparer.Default);
        foreach (var assembly in compilation.SourceModule.ReferencedAssemblySymbols)
            foreach (var list in ExportGenerator.ListsOf(assembly)) ExportGenerator.Read(list, isOwn: true, exported);

        var forms = new ValueForms(exported);
        var additions = new Additions(exported);
        var withheld = new WithheldList(compilation);
        var texts = new SortedDictionary<string, StringBuilder>(StringComparer.Ordinal);
        var ignored = new StringBuilder();                  // the functions that the compiler gets
        foreach (var one in exported.Values.Where(static e => e.Into == null).OrderBy(static e => e.Name, StringComparer.Ordinal)) {
            var annotation = new ClassAnnotation(one, exported, summaries.Of);
            // Must run before the append below, since writing the type is what fills `annotation`.
            new TypeWriter(ignored.Clear(), one, new Offer(one, additions, forms, withheld).Find(), forms, annotation).Write("");
            string space = one.Type.ContainingNamespace.IsGlobalNamespace ? "Global" : one.Type.ContainingNamespace.ToDisplayString();
            if (!texts.TryGetValue(space, out var text)) texts[space] = text = new("---@meta _\n\n");
            text.Append(annotation);
        }
        // Vectors are scripts themselves, and annotated there.
        using (var values = new StreamReader(typeof(LuaEnv).Assembly.GetManifestResourceStream("values.lua")!))
            texts["Vectors"] = new("---@meta _\n\n" + values.ReadToEnd());
        Directory.CreateDirectory(target);
        // Removes files of namespaces that export nothing any more. Only the last extension is
        // cut, so "A.B.lua" is looked up as "A.B".
        foreach (string old in Directory.GetFiles(target, "*.lua")) if (!texts.ContainsKey(Path.GetFileNameWithoutExtension(old))) File.Delete(old);
        foreach (var (space, text) in texts) File.WriteAllText(Path.Combine(target, space + ".lua"), text.ToString());
    }
}

/*
 * Compiles the C# shown in docs/inside.md in memory and fails on what the compiler or the source
 * generators say against it. One test builds the fenced blocks of the page as one program; the
 * other inserts the page's lines into the sources of src/bay as they were read and builds those.
 * Both pass their texts to FaultsIn, which runs the generators first and then collects the
 * diagnostics of the whole. The files on disk stay as they are.
 */
using System.Text.RegularExpressions;
using Client.Scripts.Generator;
using Engine.Generator;
using Format.Generator;
using Kestrix.Generator;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp;
using Microsoft.CodeAnalysis.Text;
using RecordGenerator = Format.Generator.RecordGenerator;

namespace Kit.Tests;

/// <summary>Whoever copies a recipe of docs/inside.md gets what builds.</summary>
public sealed partial class DocumentedCodeTests {
    // What every project has without saying so.
    const string Usual = """
        global using System;
        global using System.Collections.Generic;
        global using System.IO;
        global using System.Linq;
        global using System.Threading;
        global using System.Threading.Tasks;
        """;

    /// <summary>
    /// Shared by the parsed sources and the generator driver: Roslyn refuses a compilation whose
    /// syntax trees differ in language version.
    /// </summary>
    static readonly CSharpParseOptions newest = new(LanguageVersion.Preview);

    [Fact]
    public void The_recipes_build_as_they_stand() {
        string page = File.ReadAllText(Path.Combine(DocumentedExamplesTests.Project, "docs/inside.md"));
        var code = Code().Matches(page).Select(static block => block.Groups[1].Value).ToList();
        // Keeps the test from passing on next to nothing when the page's fences change and the
        // pattern stops matching.
        Assert.True(code.Count > 5);
        string bench = Path.Combine(DocumentedExamplesTests.Project, "bench");
        // The recipes use these classes of the bench project, so their sources are compiled along
        // with the blocks.
        code.AddRange(from file in (string[])["BenchAttribute", "BenchReport", "Figure"] select File.ReadAllText(Path.Combine(bench, file + ".cs")));

        // Under a name that may use what each area keeps from others.
        Assert.Empty(FaultsIn("Bench", OutputKind.ConsoleApplication, code, new Given("recipes.records", Record().Match(page).Value)));
    }

    [Fact]
    public void Lines_for_several_files_build_where_they_belong() {
        string page = File.ReadAllText(Path.Combine(DocumentedExamplesTests.Project, "docs/inside.md"));
        // Keyed as the page writes paths, from the project folder and with forward slashes, so
        // that a path taken from the page finds its source on Windows too.
        var files = Directory.GetFiles(Path.Combine(DocumentedExamplesTests.Project, "src/bay"), "*.cs", SearchOption.AllDirectories)
            .ToDictionary(static path => Path.GetRelativePath(DocumentedExamplesTests.Project, path).Replace('\\', '/'), File.ReadAllText);
        var pieces = Piece().Matches(page);
        Assert.True(pieces.Count > 3);
        foreach (Match piece in pieces) {
            string path = piece.Groups["path"].Value;
            // The lines go before the last closing brace of the text, inside whatever it closes. A
            // second piece for the same path lands after the first, and a path outside src/bay
            // throws here.
            files[path] = files[path].Insert(files[path].LastIndexOf('}'), piece.Groups["lines"].Value);
        }
        Assert.Empty(FaultsIn("Bay", OutputKind.DynamicallyLinkedLibrary, files.Values, new Given("direct-calls.txt", "")));
    }

    /// <summary>
    /// Returns warnings as well as errors, since a reader who copies a recipe would see both. Notes
    /// of lower severity are dropped.
    /// </summary>
    static IEnumerable<Diagnostic> FaultsIn(string name, OutputKind kind, IEnumerable<string> code, AdditionalText beside) {
        // The sample game comes as code, and means a class by "Json".
        var references = ((string)AppContext.GetData("TRUSTED_PLATFORM_ASSEMBLIES")!).Split(Path.PathSeparator)
            .Where(static path => Path.GetFileName(path).Split('.')[0] is not ("Bay" or "Json" or "JsonSchema" or "JsonPointer"))
            .Select(static path => MetadataReference.CreateFromFile(path));
        var program = CSharpCompilation.Create(name, code.Prepend(Usual).Select(static text => CSharpSyntaxTree.ParseText(text, newest)), references,
            new(kind, allowUnsafe: true, nullableContextOptions: NullableContextOptions.Enable));
        IIncrementalGenerator[] generators = [
            new StoredGenerator(), new RenewGenerator(), new RecordGenerator(), new ExportGenerator(), new PropertyGenerator(),
            new DirectCallGenerator(), new HidingGenerator()
        ];
        CSharpGeneratorDriver.Create(generators.Select(GeneratorExtensions.AsSourceGenerator), [beside], newest)
            .RunGeneratorsAndUpdateCompilation(program, out var whole, out var told);
        // The generators' own diagnostics come apart from those of the compilation, which by now
        // includes the generated sources, so both lists are needed.
        return told.Concat(whole.GetDiagnostics()).Where(static fault => fault.Severity >= DiagnosticSeverity.Warning);
    }

    [GeneratedRegex("```csharp\n(.*?)```", RegexOptions.Singleline)]
    private static partial Regex Code();

    [GeneratedRegex(@"^record \w+ \{.*?^\}", RegexOptions.Singleline | RegexOptions.Multiline)]
    private static partial Regex Record();

    // The path of a file, what it is for, and what belongs there.
    [GeneratedRegex(@"^(?<path>src/\S+\.cs) .*\n(?<lines>(    .*\n)+)", RegexOptions.Multiline)]
    private static partial Regex Piece();

    /// <summary>
    /// An additional file that exists in memory alone, because generators read such files through
    /// this type and not from disk.
    /// </summary>
    sealed class Given(string name, string text) : AdditionalText {
        public override string Path => name;
        public override SourceText GetText(CancellationToken cancelled = default) => SourceText.From(text);
    }
}

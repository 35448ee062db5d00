/*
 * Runs the source generators in memory, on sample code and file paths that need not exist on disk.
 * Generate feeds AreaGenerator one path per area plus a list of storeys, then compiles the sample
 * together with the generated tree. It hands back the generated text and the compiler's errors, so
 * a test can check both the order of the calls and whether they compile. The export test needs
 * just the run itself and calls Run directly.
 */
using Client.Scripts.Generator;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp;
using Microsoft.CodeAnalysis.Text;

namespace Kit.Tests;

/// <summary>A new area is a folder: nothing else has to name it.</summary>
public sealed class AreaTests {
    /// <summary>
    /// Join is declared without a body, and the generator supplies it. Each sample area has a start
    /// class whose Join takes the shared steps.
    /// </summary>
    const string Code = """
        namespace Client.Base { public class AreaSteps; }
        namespace Client.Tides { public static class TidesStart { public static void Join(Base.AreaSteps steps) { } } }
        namespace Client.Sky { public static class SkyStart { public static void Join(Base.AreaSteps steps) { } } }
        namespace Client.Bay { public static class BayStart { public static void Join(Base.AreaSteps steps) { } } }
        namespace Client.Game {
            public static partial class Areas {
                static partial void Join(Base.AreaSteps steps);
            }
        }
        """;

    [Fact]
    public void Areas_join_by_their_folders_and_lowest_first() {
        // The paths come in another order than the expected calls, so keeping the input order
        // would fail.
        var (source, faults) = Generate(Code, "/home/src/bay/BayStart.cs", "/home/src/tides/TidesStart.cs", "/home/src/sky/SkyStart.cs");
        Assert.Empty(faults);
        // All but the sky have no entry, and come after the rest.
        string[] calls = ["SkyStart.Join(", "BayStart.Join(", "TidesStart.Join("];
        var places = calls.Select(call => source.IndexOf(call, StringComparison.Ordinal)).ToList();
        // Needed before the order is checked: a missing call gives -1, and if that were the first
        // one, -1 would still count as sorted.
        Assert.DoesNotContain(-1, places);
        Assert.Equal(places.Order(), places);
    }

    /// <summary>
    /// The sample has no Client.Moon, so the call generated for this folder can't compile, and the
    /// error names the missing part.
    /// </summary>
    [Fact]
    public void One_with_a_wrong_name_stops_the_build() =>
        Assert.Contains("'Moon'", Assert.Single(Generate(Code, "/home/src/moon/MoonStart.cs").Faults));

    /// <summary>A list that the compiler refuses: its own error is the one that tells why.</summary>
    [Fact]
    public void A_list_of_exports_that_is_refused_leaves_the_rest_alone() {
        const string list = "namespace Client.Scripts { class ExportAttribute(params System.Type[] types) : System.Attribute; " +
            "[Export(3)] static partial class Exports; }";
        // The number 3 is no System.Type, so the attribute is an error in the sample itself. The
        // driver catches what a generator throws and keeps it in the result, so a crash shows only
        // here.
        Assert.All(Run(list, new ExportGenerator()).GetRunResult().Results, static result => Assert.Null(result.Exception));
    }

    static (string Source, List<string> Faults) Generate(string code, params string[] starts) {
        var ran = Run(code, new AreaGenerator(),
            [.. starts.Select(static path => new Text(path, "")), new("/home/kit/storeys.txt", "features: src/sky | src\ngame: src/game")]);
        var made = ran.GetRunResult().GeneratedTrees.Single();
        // The generated tree is added to a fresh compilation, because running the driver leaves
        // the one it was given unchanged. Warnings are passed over.
        var errors = Compile(code).AddSyntaxTrees(made).GetDiagnostics().Where(static d => d.Severity == DiagnosticSeverity.Error);
        return (made.ToString(), [.. errors.Select(static d => d.GetMessage())]);
    }

    /// <summary>
    /// A driver is immutable: RunGenerators returns a new one that holds the results, and that is
    /// the one to return.
    /// </summary>
    static GeneratorDriver Run(string code, IIncrementalGenerator generator, params Text[] files) =>
        CSharpGeneratorDriver.Create([generator.AsSourceGenerator()], files).RunGenerators(Compile(code));

    /// <summary>
    /// Built as a library, since a program without a Main would add an error of its own. Dynamic
    /// assemblies are left out because they have no file to reference.
    /// </summary>
    static CSharpCompilation Compile(string code) => CSharpCompilation.Create("sample", [CSharpSyntaxTree.ParseText(code)],
        AppDomain.CurrentDomain.GetAssemblies()
            .Where(static a => !a.IsDynamic && a.GetName().Name is "System.Private.CoreLib" or "System.Runtime")
            .Select(static a => MetadataReference.CreateFromFile(a.Location)),
        new(OutputKind.DynamicallyLinkedLibrary));

    sealed class Text(string path, string text) : AdditionalText {
        public override string Path => path;
        public override SourceText GetText(CancellationToken cancelled = default) => SourceText.From(text);
    }
}

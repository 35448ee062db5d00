using System.Text.RegularExpressions;
using Client.Scripts.Generator;
using Engine.Generator;
using Format.Generator;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp;
using Microsoft.CodeAnalysis.Text;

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
        """;

    static readonly CSharpParseOptions newest = new(LanguageVersion.Preview);

    [Fact]
    public void The_recipes_build_as_they_stand() {
        string page = File.ReadAllText(Path.Combine(DocumentedExamplesTests.Project, "docs/inside.md"));
        var code = Code().Matches(page).Select(static block => block.Groups[1].Value).ToList();
        Assert.True(code.Count > 5);
        string bench = Path.Combine(DocumentedExamplesTests.Project, "bench");
        code.AddRange(from file in (string[])["BenchAttribute", "BenchReport", "Figure"] select File.ReadAllText(Path.Combine(bench, file + ".cs")));

        // As one program, under a name that may use what each area keeps from others.
        var libraries = ((string)AppContext.GetData("TRUSTED_PLATFORM_ASSEMBLIES")!).Split(Path.PathSeparator);
        var references = libraries.Select(static path => MetadataReference.CreateFromFile(path));
        var recipes = CSharpCompilation.Create("Bench", code.Prepend(Usual).Select(static text => CSharpSyntaxTree.ParseText(text, newest)), references,
            new(OutputKind.ConsoleApplication, allowUnsafe: true, nullableContextOptions: NullableContextOptions.Enable));
        IIncrementalGenerator[] generators = [new StoredGenerator(), new RenewGenerator(), new RecordGenerator(), new ExportGenerator()];
        CSharpGeneratorDriver.Create(generators.Select(GeneratorExtensions.AsSourceGenerator), [new Records(Record().Match(page).Value)], newest)
            .RunGeneratorsAndUpdateCompilation(recipes, out var whole, out var told);
        Assert.Empty(told.Concat(whole.GetDiagnostics()).Where(static fault => fault.Severity == DiagnosticSeverity.Error));
    }

    [GeneratedRegex("```csharp\n(.*?)```", RegexOptions.Singleline)]
    private static partial Regex Code();

    [GeneratedRegex(@"^record \w+ \{.*?^\}", RegexOptions.Singleline | RegexOptions.Multiline)]
    private static partial Regex Record();

    sealed class Records(string text) : AdditionalText {
        public override string Path => "recipes.records";
        public override SourceText GetText(CancellationToken cancelled = default) => SourceText.From(text);
    }
}

/*
 * Turns the .proto files among the compiler's additional files into C# sources. Generate goes over
 * the schemas twice: first it parses them, then it resolves type names, for which the imports must
 * already be parsed, and emits the code of messages, enums and holder. Both passes run through
 * Try, which reports a SchemaError as a compiler error at its place in the schema.
 */
using System;
using System.Collections.Generic;
using System.Collections.Immutable;
using System.IO;
using System.Linq;
using System.Threading;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.Text;

namespace Kestrix.Generator;

/// <summary>One class for each message of the .proto files given to the compiler, and one descriptor holder for each file.</summary>
[Generator]
public sealed class MessageGenerator : IIncrementalGenerator {
    static readonly DiagnosticDescriptor s_badSchema = new("KESTRIX1", "Schema error", "{0}", "Schema", DiagnosticSeverity.Error, true);

    public void Initialize(IncrementalGeneratorInitializationContext context) {
        // Collect hands over all schemas as one array, because resolving a file needs the ones it
        // imports.
        IncrementalValueProvider<ImmutableArray<AdditionalText>> schemas = context.AdditionalTextsProvider
            .Where(file => file.Path.EndsWith(".proto", StringComparison.Ordinal)).Collect();
        context.RegisterSourceOutput(schemas, Generate);
    }

    static void Generate(SourceProductionContext context, ImmutableArray<AdditionalText> schemas) {
        var files = new List<SchemaFile>();
        foreach (AdditionalText schema in schemas) Try(context, schema, text => files.Add(SchemaParser.Parse(Path.GetFileName(schema.Path), text)));
        // A schema that failed to parse has added no file. Going on would only report its types as
        // missing wherever it is imported.
        if (files.Count != schemas.Length) return;
        foreach (AdditionalText schema in schemas) Try(context, schema, _ => {
            SchemaFile file = files.Single(file => file.Name == Path.GetFileName(schema.Path));
            SchemaParser.Resolve(file, files);
            foreach (Message message in file.Messages) context.AddSource(message.Name + ".g.cs", MessageCode.Of(file, message));
            foreach (EnumType type in file.Enums) context.AddSource(type.Name + ".g.cs", MessageCode.Of(type));
            context.AddSource(file.Holder + ".g.cs", HolderCode.Of(file, files));
        });
    }

    static void Try(SourceProductionContext context, AdditionalText schema, Action<string> action) {
        SourceText text = schema.GetText(CancellationToken.None) ?? SourceText.From("");
        try {
            action(text.ToString());
        } catch (SchemaError error) {
            // An empty span marks just a position, which may also be the very end of the text.
            var span = new TextSpan(error.Position, 0);
            context.ReportDiagnostic(Diagnostic.Create(s_badSchema, Location.Create(schema.Path, span, text.Lines.GetLinePositionSpan(span)), error.Message));
        }
    }
}

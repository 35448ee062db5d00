/*
 * Turns .records files into C# source while the compiler runs. Initialize gathers the files, and
 * Generate reads them all into one Schema, has it place the fields, and then adds one source for
 * each enum and record, with the text from RecordCode. A SchemaError on the way becomes a compiler
 * error at its line, and no source is added.
 */
using System;
using System.Collections.Immutable;
using System.Linq;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.Text;

namespace Format.Generator;

/// <summary>Views, type infos, job layouts and writing forms for the records of all .records files given to the compiler.</summary>
[Generator]
public sealed class RecordGenerator : IIncrementalGenerator {
    static readonly DiagnosticDescriptor s_badSchema = new("FORMAT1", "Record error", "{0}", "Records", DiagnosticSeverity.Error, true);

    public void Initialize(IncrementalGeneratorInitializationContext context) {
        // Collected into one array, because a record may name types from another file.
        IncrementalValueProvider<ImmutableArray<AdditionalText>> files = context.AdditionalTextsProvider
            .Where(file => file.Path.EndsWith(".records", StringComparison.Ordinal)).Collect();
        context.RegisterSourceOutput(files, Generate);
    }

    static void Generate(SourceProductionContext context, ImmutableArray<AdditionalText> files) {
        var schema = new Schema();
        try {
            // Sorted by path, so that the order in which the compiler lists the files doesn't
            // change the result.
            foreach (AdditionalText file in files.OrderBy(file => file.Path, StringComparer.Ordinal))
                schema.Read(file.Path, file.GetText(context.CancellationToken)!.ToString());
            schema.Place();
        } catch (SchemaError error) {
            // Both count lines from 0, so the number goes over unchanged.
            var place = new LinePosition(error.Line, 0);
            context.ReportDiagnostic(Diagnostic.Create(s_badSchema, Location.Create(error.File, default, new LinePositionSpan(place, place)), error.Message));
            return;
        }
        foreach (EnumType type in schema.Enums) context.AddSource(type.Name + ".g.cs", RecordCode.Of(type));
        foreach (Record record in schema.Records.Values) context.AddSource(record.Name + ".g.cs", RecordCode.Of(record));
    }
}

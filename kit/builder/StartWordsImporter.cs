using System.Text.Json;
using Client.Base;

namespace Builder;

/// <summary>What players read before the game: the table for the program itself, and a file for each language for the screens of updates.</summary>
sealed class StartWordsImporter : IImporter {
    public const string Table = "builtin/start.txt";

    public int Version => 1;
    public bool Takes(string path) => path == Table;

    public void Import(Source file) {
        var faults = new List<TextTable.Fault>();
        var all = StartWords.Read(file.Text, faults);
        file.Notes.AddRange(faults.Select(f => new Fault(file.Path, f.Line, f.Text)));
        file.Add(typeof(Engine.Assets.TextAsset), file.Bytes, compress: true);
        foreach (var (language, own) in all) {
            // A key such as "Full.title" is the title of "Full".
            var cells = all["english"].GroupBy(static word => word.Key.Split('.')[0]).Select(cell =>
                cell.ToDictionary(static word => word.Key.Split('.') is [_, var part] ? part : "content", word => own.GetValueOrDefault(word.Key, word.Value))
                    .Append(new("key", cell.Key)).ToDictionary());
            file.AddText("builtin/" + StartWords.FileOf(language), JsonSerializer.Serialize(new { stageinfo = cells }));
        }
    }
}

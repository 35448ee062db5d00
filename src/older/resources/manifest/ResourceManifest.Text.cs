using System.Globalization;
using System.Text;

namespace Vexmoor.ZkAsset;

// As text, for people and for the tools of makers.
public sealed partial class ResourceManifest {
    public override string ToString() {
        var text = new StringBuilder($"{FILE_HEADER}|{FILE_FORMAT_VERSION}|{version.ToString(CultureInfo.InvariantCulture)}\n");
        foreach (string key in slots.Keys.Order(StringComparer.Ordinal)) slots[key].ToString(text);
        return text.ToString();
    }

    /// <summary>As <see cref="ToString"/> writes it, with slots of files. Throws for what is none.</summary>
    public static ResourceManifest ParseString(string content) {
        var lines = new Lines(content);
        string[] head = lines.Next().Split('|');
        if (head[0] != FILE_HEADER || head.Length < 3) throw new FormatException("Not a valid manifest file");
        if (head[1] != FILE_FORMAT_VERSION) throw new FormatException($"Unexpected manifest version, got: {head[1]}, expect {FILE_FORMAT_VERSION}");
        var slots = new Dictionary<string, AssetManifestSlot>();
        while (!lines.IsOver) {
            var slot = ReadSlot(lines);
            slots.Add(slot.GetSlotName(), slot);
        }
        return new(AppVersion.ConvertNumVersion(head[2]), slots);
    }

    /// <summary>A slot of names and paths, as it writes itself. Throws for what is none.</summary>
    public static ResourceManifestSlot ReadIndexSlot(string content) {
        var lines = new Lines(content);
        string key = lines.Next();
        var paths = new Dictionary<string, string>();
        for (int i = lines.Count(); i > 0; i--) if (lines.Next().Split('=') is [var name, var path, ..]) paths[name] = path;
        var atlases = new Dictionary<string, string[]>();
        for (int i = lines.Count(); i > 0; i--) {
            string[] parts = lines.Next().Split(':');
            atlases[parts[0]] = parts.Length < 2 || parts[1].Length == 0 ? [] : parts[1].Split('*');
        }
        return new(key, paths, atlases);
    }

    static AssetManifestSlot ReadSlot(Lines lines) {
        string name = FileNames.Check(lines.Next());
        var records = new FileMeta[lines.Count()];
        for (int i = 0; i < records.Length; i++) records[i] = FileMeta.ParseString(lines.Next());
        var depends = new Dictionary<string, string[]>();
        for (int i = lines.Count(); i > 0; i--) {
            string[] parts = lines.Next().Split(':');
            if (parts.Length > 1 && parts[0] == parts[1]) continue;             // written for a bundle that the slot doesn't have
            string[] needed = parts.Length < 2 || parts[1].Length == 0 ? [] : parts[1].Split('*');
            depends[records[Place(parts[0])].name] = Array.ConvertAll(needed, place => records[Place(place)].name);
        }
        var atlas = new Dictionary<string, string>();
        for (int i = lines.Count(); i > 0; i--) {
            string[] parts = lines.Next().Split(':');
            foreach (string picture in parts.Length < 2 || parts[1].Length == 0 ? [] : parts[1].Split('*')) atlas.Add(picture, parts[0]);
        }
        return new(name, records, depends, atlas, AssetManifestSlot.NumberNames(records));

        int Place(string text) => int.TryParse(text, NumberStyles.None, CultureInfo.InvariantCulture, out int place) && place < records.Length
            ? place : throw new FormatException($"Slot {name} has no record {text}");
    }

    sealed class Lines(string text) {
        readonly string[] all = text.Split(['\r', '\n'], StringSplitOptions.RemoveEmptyEntries);
        int at;

        public bool IsOver => at >= all.Length;
        public string Next() => IsOver ? throw new FormatException("The manifest ends too early") : all[at++];
        public int Count() {
            int count = int.Parse(Next(), NumberStyles.None, CultureInfo.InvariantCulture);
            return count <= all.Length - at ? count : throw new FormatException($"The manifest has no {count} lines after line {at}");
        }
    }
}

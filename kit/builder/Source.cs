using System.Security.Cryptography;
using System.Text;
using Engine;
using Engine.Assets;

namespace Builder;

/// <summary>A file of the content folder while it is imported. Paths count from that folder, with "/".</summary>
sealed class Source(string root, string path, byte[]? made = null, string? cacheFolder = null, ImportCache? cache = null, string importer = "") {
    public readonly List<Stamp> Read = [Stamp.Of(root, path)];
    public readonly List<Output> Outputs = [];
    public readonly List<Reference> References = [];
    public readonly List<Fault> Faults = [];

    /// <summary>Parts that are kept by themselves.</summary>
    public readonly List<Imported> Parts = [];

    /// <summary>What this part of an import has for the others.</summary>
    public byte[] Kept = [];

    /// <summary>What is wrong, but doesn't keep the rest from being used.</summary>
    public readonly List<Fault> Notes = [];

    public string Path => path;

    public byte[] Bytes => field ??= made ?? File.ReadAllBytes(System.IO.Path.Combine(root, path));

    public string Text => Encoding.UTF8.GetString(Bytes.AsSpan().StartsWith(Encoding.UTF8.Preamble) ? Bytes.AsSpan(3) : Bytes);

    /// <summary>The file as JSON.</summary>
    public ContentNode Node => field ??= ContentNode.Read(path, Bytes);

    /// <summary>Where another file or folder lies on the disk.</summary>
    public string PlaceOf(string other) => System.IO.Path.GetFullPath(System.IO.Path.Combine(root, other));

    /// <summary>Another file, whose changes count from now on as those of this one; none when it is missing.</summary>
    public byte[]? Open(string other) => Open(other, false);

    /// <summary>Likewise a scene or an object, for what stands where: other names in there change nothing.</summary>
    public byte[]? OpenNameless(string other) => Open(other, true);

    byte[]? Open(string other, bool isNameless) {
        if (other.Contains('\0')) return null;          // no file can have such a name
        string full = PlaceOf(other);
        if (!full.StartsWith(System.IO.Path.GetFullPath(root) + System.IO.Path.DirectorySeparatorChar, StringComparison.Ordinal)) return null;
        Read.Add(Stamp.Of(root, other) with { IsNameless = isNameless });
        return File.Exists(full) ? File.ReadAllBytes(full) : null;
    }

    /// <summary>
    /// A part of the import that is made again only when a file that it reads itself says something else, or the key does. Gives what it keeps for the
    /// other parts.
    /// </summary>
    public byte[] Part(string name, string key, Action<Source> make) {
        string by = $"{importer} {name} {key}";
        if (cache?.Find($"{path}#{name}", by) is not { } part) {
            var source = new Source(root, path, made, cacheFolder);
            make(source);
            if (cache == null || source.Faults.Count + source.Notes.Count > 0) {        // told in each build, until it is mended
                Take(source);
                return source.Kept;
            }
            part = cache.Save(source, by, name);
        }
        Parts.Add(part);
        return part.Kept;
    }

    void Take(Source part) {
        Read.AddRange(part.Read);
        Outputs.AddRange(part.Outputs);
        References.AddRange(part.References);
        Faults.AddRange(part.Faults);
        Notes.AddRange(part.Notes);
    }

    /// <summary>
    /// A step that takes long. What it gave is kept, and used again as long as the key is the same: that says all that the step depends on.
    /// It may belong to another file, whose importers then share it.
    /// </summary>
    public byte[] Once(string step, string key, Func<byte[]> make, string? of = null) => Pieces(step, [key], _ => make(), of)[0];

    /// <summary>The same for a step of many pieces, each with a key of its own: only those that have changed are made again, at once.</summary>
    public byte[][] Pieces(string step, IReadOnlyList<string> keys, Func<int, byte[]> make, string? of = null) {
        var kept = new KeptPieces(cacheFolder == null ? null : System.IO.Path.Combine(cacheFolder, $"{of ?? path}.{step}"));
        return kept.Take(keys, make);
    }

    /// <summary>What a step has noted the last time, so that it can go on from there; nothing when it hasn't.</summary>
    public byte[] Noted(string step) => NoteOf(step) is { } note && File.Exists(note) ? File.ReadAllBytes(note) : [];

    public void Note(string step, byte[] notes) {
        if (NoteOf(step) is not { } note) return;
        Directory.CreateDirectory(System.IO.Path.GetDirectoryName(note)!);
        File.WriteAllBytes(note + ".new", notes);
        WholeFile.Replace(note + ".new", note);
    }

    string? NoteOf(string step) => cacheFolder == null ? null : System.IO.Path.Combine(cacheFolder, $"{path}.{step}");

    /// <summary>Adds an asset. One of several in a file has a part name. It is asked for by its path without ending, unless given here.</summary>
    public void Add(Type kind, byte[] data, string? part = null, string? requestName = null, bool compress = false) =>
        AddFor(path, kind, data, part, requestName, compress);

    /// <summary>Adds a text that others could have written into a file of this path, and that is checked as if they had.</summary>
    public void AddText(string other, string text) {
        var written = new Source(root, other, Encoding.UTF8.GetBytes(text));
        new TextImporter().Import(written);
        Outputs.AddRange(written.Outputs);
        References.AddRange(written.References.Select(r => r with { Line = 1, By = other }));
        Faults.AddRange(written.Faults.Select(f => new Fault(path, 1, f.Text)));
        Notes.AddRange(written.Notes.Select(f => new Fault(path, 1, f.Text)));
    }

    /// <summary>Likewise in place of another file, which gives no such asset itself.</summary>
    public void AddFor(string other, Type kind, byte[] data, string? part = null, string? requestName = null, bool compress = false) =>
        Outputs.Add(new(part == null ? other : $"{other}#{part}", requestName ?? AssetData.RequestNameOf(other), kind.Name, compress, data));
}

/// <summary>What a file looked like when it was read, and whether names in there counted; length -1 when there was none.</summary>
readonly record struct Stamp(string Path, long Length, long Written, bool IsNameless = false) {
    public static Stamp Of(string root, string path) =>
        new FileInfo(System.IO.Path.Combine(root, path)) is { Exists: true } file ? new(path, file.Length, file.LastWriteTimeUtc.Ticks) : new(path, -1, 0);
}

/// <summary>An asset as it goes into a bundle.</summary>
sealed record Output(string Path, string RequestName, string Kind, bool Compress, byte[] Data);

/// <summary>A text in a file that names an asset of some class. Only one of the file's own assets may need it: the one that is named then.</summary>
sealed record Reference(int Line, string Text, string Kind, string By = "") {
    /// <summary>The kind of a script, which is found by its module's name and needs no bundle.</summary>
    public const string Script = "script";
}

/// <summary>Something that is wrong in a file.</summary>
sealed record Fault(string File, int Line, string Text);

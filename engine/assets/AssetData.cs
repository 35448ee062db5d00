namespace Engine.Assets;

/// <summary>What was read of an asset on some thread, until the main thread makes the asset out of it.</summary>
abstract class AssetData {
    /// <summary>What it refers to.</summary>
    public readonly List<(string Text, Type Type)> References = [];

    /// <summary>On the main thread: the asset itself, which others may refer to from now on.</summary>
    public abstract Asset Create();

    /// <summary>On the main thread: fills it, until the time is up; true when it is whole.</summary>
    public virtual bool Fill(Asset asset, LoadTime time) => true;

    /// <summary>Nobody wants it any more.</summary>
    public virtual void Drop() { }

    /// <summary>Any thread. Throws when the data are broken.</summary>
    public static AssetData Read(string path, Type kind, ReadOnlyMemory<byte> data, ContentVisitor? visitor = null) {
        if (kind == typeof(TextAsset)) return new Plain(data);
        return AssetReader.Of(kind) is { } reader ? new Decoded(reader, path, data, visitor) : new Record(ContentNode.Read(path, data), kind, visitor);
    }

    /// <summary>What a file is asked for by, unless the builder was told otherwise: its path without ending.</summary>
    public static string RequestNameOf(string path) {
        int dot = path.IndexOf('.', path.LastIndexOf('/') + 2);
        return dot < 0 ? path : path[..dot];
    }

    /// <summary>What bundles call the kind of a file that they hold as it is: an object, a scene, a data asset by its "type", else a text.</summary>
    public static string KindOf(string path, ReadOnlyMemory<byte> data) {
        if (path.EndsWith(".object.json", StringComparison.Ordinal)) return BundleFile.Template;
        if (path.EndsWith(".scene.json", StringComparison.Ordinal)) return BundleFile.Scene;
        if (!path.EndsWith(".json", StringComparison.Ordinal) || ContentNode.Read(path, data).Get("type") is not { } type) return nameof(TextAsset);
        if (StoredType.FindClass(type.Text, typeof(Asset)) is { } known) return known.Name;
        throw type.Fault($"there is no asset class \"{type.Text}\"{Spelling.Hint(type.Text, StoredType.ClassNamesOf(typeof(Asset)))}");
    }

    /// <summary>The name of a file without folder and ending, or that of a part of it.</summary>
    public static string NameOf(string path) {
        int part = path.LastIndexOf('#');
        if (part >= 0) return path[(part + 1)..];
        string name = path[(path.LastIndexOf('/') + 1)..];
        int dot = name.IndexOf('.', Math.Min(1, name.Length));
        return dot < 0 ? name : name[..dot];
    }

    sealed class Plain(ReadOnlyMemory<byte> data) : AssetData {
        public override Asset Create() => new TextAsset(data.ToArray());
    }

    sealed class Decoded : AssetData {
        readonly AssetReader reader;
        readonly object decoded;

        public Decoded(AssetReader reader, string path, ReadOnlyMemory<byte> data, ContentVisitor? visitor) {
            this.reader = reader;
            decoded = reader.Decode(path, data, visitor ?? new Gatherer(References));
        }

        public override Asset Create() => reader.Create(decoded);
        public override bool Fill(Asset asset, LoadTime time) => reader.Fill(asset, decoded, time);
        public override void Drop() => reader.Drop(decoded);
    }

    sealed class Record : AssetData, IContentReader {
        readonly ContentNode file;
        readonly Type kind;

        public Record(ContentNode file, Type kind, ContentVisitor? visitor) {
            (this.file, this.kind) = (file, StoredRecord.ClassOf(file, kind));
            StoredRecord.Visit(this.kind, file, visitor ?? new Gatherer(References), "type");
        }

        public override Asset Create() => (Asset)StoredRecord.New(file, kind);

        public override bool Fill(Asset asset, LoadTime time) {
            StoredRecord.Fill(asset, file, this);
            return true;
        }

        public EngineObject? Find(ContentNode reference, Type type) => AssetIndex.Find(reference, type);
        public void Warn(string text) => Log.Warning(text);
    }
}

/// <summary>Notes what a file refers to, so that it can be loaded first.</summary>
sealed class Gatherer(List<(string Text, Type Type)> into) : ContentVisitor {
    readonly HashSet<(string, Type)> seen = [];

    public override void Reference(ContentNode node, Type type) { if (!node.IsPlace && seen.Add((node.Text, type))) into.Add((node.Text, type)); }

    public override void Fault(ContentException fault) => Log.Warning(fault.Message);
}

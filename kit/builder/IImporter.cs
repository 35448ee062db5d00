namespace Builder;

/// <summary>Turns source files of one kind into assets.</summary>
interface IImporter {
    /// <summary>Rises when the same file gives something else than before. What the program itself says of forms is in <see cref="StoredForms"/>.</summary>
    int Version { get; }

    /// <summary>What else the result depends on, beside the files that it reads.</summary>
    string KeyOf(string path) => "";

    /// <summary>It makes engine objects on the way. All others import several files at once.</summary>
    bool NeedsMainThread => false;

    /// <summary>Whether a file of this path is for it; the first importer that says so gets the file.</summary>
    bool Takes(string path);

    /// <summary>Adds the assets of a file. A fault is thrown, or noted when there may be several.</summary>
    void Import(Source file);
}

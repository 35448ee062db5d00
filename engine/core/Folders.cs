namespace Engine;

/// <summary>Where files lie. All of these exist; "/" separates, none stands at the end.</summary>
public static class Folders {
    /// <summary>Writable, kept between runs.</summary>
    public static string Persistent { get; private set; } = "";

    /// <summary>Writable and kept between runs, for what has no place in <see cref="Persistent"/>.</summary>
    public static string Private { get; private set; } = "";

    /// <summary>Writable, may be emptied between runs.</summary>
    public static string Cache { get; private set; } = "";

    /// <summary>Read only: what came with the program.</summary>
    public static string Shipped { get; private set; } = "";

    /// <summary>Where the program itself lies.</summary>
    public static string Program { get; } = Plain(AppContext.BaseDirectory);

    internal static void Start(AppOptions options) {
        try {
            string root = options.PersistentFolder
                ?? Path.Combine(
                    Environment.GetFolderPath(Environment.SpecialFolder.LocalApplicationData, Environment.SpecialFolderOption.Create), options.Identifier);
            Persistent = Made(Path.Combine(root, "data"));
            Private = Made(Path.Combine(root, "private"));
            Cache = Made(Path.Combine(root, "cache"));
            WholeFile.Aside = Path.Combine(root, "replaced");
            Shipped = Plain(options.ShippedFolder ?? Path.Combine(AppContext.BaseDirectory, "content"));
            if (options.ShippedFolder == null) Directory.CreateDirectory(Shipped);
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            throw new StartException($"There is no place for the files of the program ({e.Message}). Make that folder writable, or free some room.");
        }
    }

    static string Made(string path) => Plain(Directory.CreateDirectory(path).FullName);

    static string Plain(string path) => Path.GetFullPath(path).Replace('\\', '/').TrimEnd('/');
}

namespace Client.Content;

/// <summary>
/// What was found out about the content folders, for classes whose members are static. Made when it is first asked for;
/// another run of the program, or other folders, begin with a new one. Any thread.
/// </summary>
sealed class PerContent<T>(Func<T> make) where T : class {
    readonly Lock making = new();
    volatile Found? found;

    public T Value {
        get {
            var folders = RuntimeConst.Folders;
            if (found is { } known && known.In == folders) return known.Value;
            lock (making) {
                if (found is { } made && made.In == folders) return made.Value;
                return (found = new(folders, make())).Value;
            }
        }
    }

    sealed record Found(ContentFolders In, T Value);
}

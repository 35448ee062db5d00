using Engine;
using Vexmoor.Base;

namespace Client.Base;

/// <summary>Owns the folder in which the scripts keep their tables, one file a database.</summary>
public class SqliteManager : SingletonBehaviour<SqliteManager> {
    public string? dbFolderPath;
    public readonly Dictionary<string, SqliteAccess> dbMap = [];

    /// <summary>Opens every database of the folder that is not open yet.</summary>
    public override void Init() {
        MakeFolder();
        foreach (var file in Directory.EnumerateFiles(dbFolderPath!))
            if (file.EndsWith(".db", StringComparison.Ordinal)) ConnectOrCreateDataBase(Path.GetFileName(file));
    }

    /// <summary>Opens a database, which is made when missing. The name is a plain file name.</summary>
    public void ConnectOrCreateDataBase(string dbName) {
        if (!IsFileName(dbName)) {
            Log.Error($"Database [{dbName}] was refused: a plain file name is needed.");
            return;
        }
        if (dbMap.ContainsKey(dbName)) return;
        MakeFolder();
        var access = Open(dbName);
        if (!access.Share()) {
            access.CloseSqlConnection();
            DatabaseFile.PutAside(dbFolderPath + dbName);
            Log.Warning($"Database [{dbName}] is damaged and begins anew; what it held is in {dbName}.broken");
            access = Open(dbName);
            access.Share();
        }
        dbMap.Add(dbName, access);
    }

    SqliteAccess Open(string dbName) => new($"{SqliteAccess.FileScheme}{dbFolderPath}{dbName}", dbName);

    public SqliteAccess? OpenDataBase(string dbName) {
        if (dbMap.TryGetValue(dbName, out var access)) return access;
        Log.Error($"Database [{dbName}] has not created or loaded.");
        return null;
    }

    public void CloseDataBase(string dbName) {
        if (dbMap.Remove(dbName, out var access)) access.CloseSqlConnection();
        else Log.Warning($"{dbName} is not connecting.");
    }

    /// <summary>Closes everything; the scripts call it.</summary>
    public void OnDestory() {
        foreach (var access in dbMap.Values) access.CloseSqlConnection();
        dbMap.Clear();
    }

    protected override void OnDestroyed() {
        OnDestory();
        base.OnDestroyed();
    }

    void MakeFolder() {
        dbFolderPath = Folders.Persistent + "/SQLiteDB/";
        Directory.CreateDirectory(dbFolderPath);
    }

    static bool IsFileName(string? name) =>
        !string.IsNullOrEmpty(name) && name is not ("." or "..") && !name.AsSpan().ContainsAny("/\\:\0");
}

namespace Client.Content;

/// <summary>The Lua library that compiled scripts are made for, by the digest of its desktop file. It changes with the package.</summary>
public static class PlayerLua {
    public const string FileName = "lua54.dll", Sha256 = "2d563db79f53acca0164fa0c0d53f99e2d1bd0d50b427b85c7cc2b2158657833";
}

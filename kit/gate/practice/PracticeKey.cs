namespace Gate;

/// <summary>What practice gates have in place of keys of their own. Everybody knows it, so a town that others reach does not open with it.</summary>
static class PracticeKey {
    /// <summary>What logins are signed with.</summary>
    public const string LoginSecret = "everybody knows this secret";

    /// <summary>The key pair.</summary>
    public static string Pem {
        get {
            using var file = new StreamReader(typeof(PracticeKey).Assembly.GetManifestResourceStream("practice-key.pem")!);
            return file.ReadToEnd();
        }
    }
}

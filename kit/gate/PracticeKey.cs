using System.Security.Cryptography;

namespace Gate;

/// <summary>The key pair of practice gates. Everybody knows it, so no real gate may use it and no client of players may trust it.</summary>
static class PracticeKey {
    public static RSA Load() {
        using Stream file = typeof(PracticeKey).Assembly.GetManifestResourceStream("practice-key.pem")!;
        var key = RSA.Create();
        key.ImportFromPem(new StreamReader(file).ReadToEnd());
        return key;
    }

    /// <summary>What a client needs in its configuration to talk to a practice gate.</summary>
    public static string PublicPem {
        get {
            using RSA key = Load();
            return key.ExportRSAPublicKeyPem();
        }
    }
}

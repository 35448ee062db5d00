using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;
using Client.Content;
using Tq5.Security;

namespace Builder;

/// <summary>
/// The pair of keys for patches and script hotfixes. Whoever has the private half can change every game that trusts the
/// other, so it lies in no repository: a pair is made when content is first built, among the build's output. What goes to
/// players is built and signed with a pair of the deployment's own.
/// </summary>
sealed class PatchKeys {
    readonly RSA rsa = RSA.Create();

    /// <summary>Takes a PEM file, of which the public half is enough to build a game; without one, the pair of this machine, which builds have made.</summary>
    public PatchKeys(string? file = null) {
        file ??= OwnFile;
        if (!File.Exists(file)) throw new FileNotFoundException($"There is no key {file}: --key names the one that players' games trust");
        rsa.ImportFromPem(File.ReadAllText(file));
        if (rsa.KeySize != PatchManifestVerifier.ModulusBits)
            throw new CryptographicException($"{file}: patches are signed with RSA keys of {PatchManifestVerifier.ModulusBits} bits, not {rsa.KeySize}");
    }

    /// <summary>For a build: the first one on a machine makes the pair.</summary>
    public static PatchKeys ForBuild(string? file) {
        if (file == null && !File.Exists(OwnFile)) MakeOwnPair();
        return new(file);
    }

    // Every program of the build lies three folders below its output.
    static string OwnFile => Path.GetFullPath(Path.Combine(AppContext.BaseDirectory, "../../../keys/patch-key-private.pem"));

    static void MakeOwnPair() {
        string file = OwnFile;
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        string made = $"{file}.{Environment.ProcessId}";
        using (var pair = RSA.Create(PatchManifestVerifier.ModulusBits)) {
            var access = new FileStreamOptions { Mode = FileMode.Create, Access = FileAccess.Write };
            if (!OperatingSystem.IsWindows()) access.UnixCreateMode = UnixFileMode.UserRead | UnixFileMode.UserWrite;
            using var to = new StreamWriter(made, access);
            to.Write(pair.ExportPkcs8PrivateKeyPem());
        }
        // Another build may have been faster, and its pair is the one then.
        try { File.Move(made, file); } catch (IOException) when (File.Exists(file)) { File.Delete(made); }
    }

    string PublicHalf => rsa.ExportSubjectPublicKeyInfoPem() + "\n";

    /// <summary>Throws unless the game with this content takes what these keys sign.</summary>
    public void MustFit(string content) => MustFit(File.ReadAllText(Path.Combine(content, PatchKey.FileName)), content);

    /// <summary>The same for a game that trusts this public key.</summary>
    public void MustFit(string trusted, string content) {
        if (trusted == PublicHalf) return;
        throw new CryptographicException($"Players' games would refuse this: {content} trusts another key than the one that this is signed with. "
            + "--key names the private half of theirs");
    }

    /// <summary>Puts the public half into a content folder, for the game to trust.</summary>
    public void WritePublicHalf(string content) {
        Write(Path.Combine(content, PatchKey.FileName), PublicHalf);
        Write(Path.Combine(content, PatchKey.PinFileName), Convert.ToHexStringLower(SHA256.HashData(rsa.ExportSubjectPublicKeyInfo())) + "\n");
    }

    // A file that is written anew has the whole content checked again.
    static void Write(string file, string text) { if (!File.Exists(file) || File.ReadAllText(file) != text) File.WriteAllText(file, text); }

    // Games know the keys. When one was made says nothing, and clocks may be wrong on either side.
    static readonly DateTimeOffset begins = new(2020, 1, 1, 0, 0, 0, default), ends = new(2100, 1, 1, 0, 0, 0, default);

    /// <summary>Shows games which server is theirs.</summary>
    public X509Certificate2 MakeCertificate() {
        var wish = new CertificateRequest("CN=delivery", rsa, HashAlgorithmName.SHA256, RSASignaturePadding.Pkcs1);
        using var made = wish.CreateSelfSigned(begins, ends);
        return X509CertificateLoader.LoadPkcs12(made.Export(X509ContentType.Pkcs12), null);
    }

    /// <summary>
    /// A key for a server's connections, with a certificate by which games know it. So nothing lies where everybody knocks that could sign for them.
    /// </summary>
    public string MakeServerKey() {
        using var own = ECDsa.Create(ECCurve.NamedCurves.nistP256);
        var wish = new CertificateRequest("CN=delivery", own, HashAlgorithmName.SHA256);
        using var made = wish.Create(new("CN=patches"), X509SignatureGenerator.CreateForRSA(rsa, RSASignaturePadding.Pkcs1),
            begins, ends, RandomNumberGenerator.GetBytes(16));
        return $"{own.ExportPkcs8PrivateKeyPem()}\n{made.ExportCertificatePem()}\n";
    }

    /// <summary>Reads such a key.</summary>
    public static X509Certificate2 ReadServerKey(string file) {
        try {
            using var read = X509Certificate2.CreateFromPemFile(file);
            return X509CertificateLoader.LoadPkcs12(read.Export(X509ContentType.Pkcs12), null);
        } catch (Exception e) when (e is CryptographicException or IOException or UnauthorizedAccessException) {
            throw new CryptographicException($"{file}, the key by which games know this server, must have a private key and its certificate: {e.Message}", e);
        }
    }

    public byte[] Sign(byte[] data) => rsa.SignData(data, HashAlgorithmName.SHA256, RSASignaturePadding.Pkcs1);

    /// <summary>A script with its number and signature, as the game takes it.</summary>
    public byte[] SignHotfix(int number, byte[] script) => SignedLuaHotfix.WrapEnvelope(number, script, Sign(SignedLuaHotfix.SignedMessage(number, script)));
}

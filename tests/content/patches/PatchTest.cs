/*
 * Prepares a shipped folder with a public key and its pin, points the game at a patch folder in
 * the test's temporary folder, and sets the local version. Derived tests fill the patch folder
 * with Put and get matching lists and signatures from Sign, which uses the private half of the
 * same key. The key pair and the shipped path are static, so two tests alive at once in a process
 * would share the folder that Dispose deletes.
 */
using System.Security.Cryptography;
using System.Text;
using Client.Content;
using Engine;
using Engine.Tests;
using Tq5.Security;

namespace Client.Tests;

/// <summary>A game of version 1.1 whose patch folder a test fills as a download would, with a key of the test's own.</summary>
public abstract class PatchTest : EngineTest {
    /// <summary>
    /// Made once per process, since creating a 3072-bit key is slow.
    /// </summary>
    static readonly RSA pair = RSA.Create(3072);
    static readonly string shipped = Path.Combine(Path.GetTempPath(), $"patch-test-{Environment.ProcessId}");

    protected readonly List<string> Lines = [];

    protected PatchTest() : base(new AppOptions { Mode = AppMode.Headless, ShippedFolder = shipped }) {
        Directory.CreateDirectory(shipped);
        File.WriteAllText(Path.Combine(shipped, PatchKey.FileName), pair.ExportSubjectPublicKeyInfoPem());
        // The pin is the digest of the key's binary form, not of the PEM text written above.
        File.WriteAllText(Path.Combine(shipped, PatchKey.PinFileName), Convert.ToHexStringLower(SHA256.HashData(pair.ExportSubjectPublicKeyInfo())));
        RuntimeConst.SetFolders(Path.Combine(shipped, "VFS"), Patch);
        RuntimeUtils.IsLauncherStage = true;
        GameVersionProxy.SetImplementHandler(new Version());
        Log.Written += (text, _, _) => Lines.Add(text);
    }

    public override void Dispose() {
        // The cache is a singleton and would carry this test's patch into the next one.
        PatchedCache.Instance.ClearCache();
        base.Dispose();
        Directory.Delete(shipped, true);
    }

    protected string Patch => Path.Combine(TemporaryFolder, "patch");

    protected void Put(string path, byte[] bytes) {
        string full = Path.Combine(Patch, path);
        Directory.CreateDirectory(Path.GetDirectoryName(full)!);
        File.WriteAllBytes(full, bytes);
    }

    protected void Put(string path, string text) => Put(path, Encoding.UTF8.GetBytes(text));

    /// <summary>The signed list of a patch, and its signature.</summary>
    protected static (byte[] List, byte[] Signature) Sign(int patch, IEnumerable<KeyValuePair<string, string>> files) {
        // Sorted by ordinal value, so the list does not depend on the order of the dictionary.
        var members = files.OrderBy(static file => file.Key, StringComparer.Ordinal)
            .Select(static file => {
                // The digest covers the UTF-8 bytes, but size counts characters. They agree for
                // ASCII texts, which the contents therefore have to be: "trees" gives 5. Paths go
                // in unescaped and must be free of quotes and backslashes.
                string digest = Convert.ToHexStringLower(SHA256.HashData(Encoding.UTF8.GetBytes(file.Value)));
                return $$"""{"path":"{{file.Key}}","size":{{file.Value.Length}},"sha256":"{{digest}}"}""";
            });
        byte[] list = Encoding.ASCII.GetBytes(
            $$"""{"schema":"{{PatchManifest.SchemaV1}}","version":"1.1.{{patch}}","patch":{{patch}},"members":[{{string.Join(',', members)}}]}""");
        // The signature covers these exact bytes, so the list must be stored unchanged.
        return (list, pair.SignData(list, HashAlgorithmName.SHA256, RSASignaturePadding.Pkcs1));
    }

    sealed class Version : GameVersion {
        public override void LoadVersion() => (LocalEngineVersion, LocalGameVersion) = (1, 1);
    }
}

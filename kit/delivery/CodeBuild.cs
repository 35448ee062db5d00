using System.Buffers.Binary;
using System.Globalization;
using System.IO.Compression;
using System.Security.Cryptography;
using System.Text;
using System.Text.Json.Nodes;
using Builder;
using Engine;
using Tq5.Security;
using Vexmoor.Tidecore;

namespace Delivery;

/// <summary>
/// Makes an update of code: assemblies in one package, the signed list of them, and what tells games of it. A server may offer the
/// folder meanwhile: that is written last.
/// </summary>
sealed class CodeBuild(string folder, PatchKeys keys, IReadOnlyList<string> servers, string zone, string channel) {
    const string Package = "code.pkg", List = "csharp_check_info.bytes";

    readonly List<(string Name, byte[] Data)> files = [];

    /// <summary>Adds an assembly for the builds that have this mark; others go on with their own.</summary>
    public void Add(string name, byte[] assembly, byte[] mark) {
        if (!PatchPathRules.IsAllowed(name)) throw new FormatException($"Games would refuse \"{name}\": use only letters from A to Z, digits and # + - . @ _ in its name");
        files.Add((name + ".dll.bytes", assembly));
        files.Add((name + ".mv.bytes", mark));
    }

    /// <summary>Games whose version begins with the main number take it. Versions only rise.</summary>
    public void Write(uint main, uint version) {
        string target = FolderOf(main, version);
        Directory.CreateDirectory(target);
        var writer = new ByteBufferWriter();
        writer.WriteUInt32((uint)files.Count);
        using (var package = File.Create(Path.Combine(target, Package)))
            foreach (var (name, data) in files) {
                var packed = new MemoryStream();
                using (var gzip = new GZipStream(packed, CompressionLevel.Optimal, leaveOpen: true)) gzip.Write(data);
                byte[] stored = packed.Length == data.Length ? data : packed.ToArray();         // what has its full length counts as not packed
                byte[] digest = MD5.HashData(data);
                new HotfixUpdateMeta {
                    FileName = name, FileSize = (uint)data.Length,
                    Checksum1 = BinaryPrimitives.ReadUInt64BigEndian(digest), Checksum2 = BinaryPrimitives.ReadUInt64BigEndian(digest.AsSpan(8)),
                    MainVersion = main, HotUpdateVersion = version, PackageName = Package, Offset = package.Position, CompressedSize = stored.Length
                }.WriteBuffer(writer);
                package.Write(stored);
            }
        Sign(main, version, writer.GetOutByteBuffer());
        var config = new JsonObject {
            ["csharp_hotfix_url_list"] = string.Join(';', servers),
            ["csharp_hotfix_ver"] = version.ToString(CultureInfo.InvariantCulture)
        };
        string feed = Path.Combine(folder, zone, channel);
        Directory.CreateDirectory(feed);
        string text = Convert.ToBase64String(Encoding.UTF8.GetBytes(config.ToJsonString()));
        WholeFile.Write(Path.Combine(feed, "clientconfig.json"), Encoding.ASCII.GetBytes(text));
    }

    internal void Sign(uint main, uint version, byte[] list) {
        string file = Path.Combine(FolderOf(main, version), List);
        File.WriteAllBytes(file, list);
        File.WriteAllBytes(file + ".sig", keys.Sign(list));
    }

    internal string FolderOf(uint main, uint version) => Path.Combine(folder, HotUpdateConfig.GetVersionBaseCDN(version, main, zone));
}

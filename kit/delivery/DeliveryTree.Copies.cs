using System.Text;
using Builder;
using Client.Content;
using Engine;
using Tq5.Security;

namespace Delivery;

// What is made here goes to the server as a copy of the folder, which may have ended in the middle.
sealed partial class DeliveryTree {
    const string ListFile = "files.txt";

    /// <summary>Notes what is here, and signs that: by it a copy is seen to be whole.</summary>
    public void List(PatchKeys keys) {
        var names = Directory.EnumerateFiles(folder, "*", SearchOption.AllDirectories).Select(file => Path.GetRelativePath(folder, file).Replace('\\', '/'))
            .Where(static name => name[0] != '.' && name != ListFile && Path.GetExtension(name) is not (New or ".pem" or ".tmp"));
        byte[] list = Encoding.UTF8.GetBytes(string.Concat(
            names.Order(StringComparer.Ordinal).Select(name => $"{ContentTree.DigestOf(Path.Combine(folder, name))} {name}\n")));
        WholeFile.Write(Path.Combine(folder, ListFile), [.. Encoding.ASCII.GetBytes(Convert.ToBase64String(keys.Sign(list)) + "\n"), .. list]);
    }

    /// <summary>
    /// Takes over what was made elsewhere, and gives the number of files that were new. Nothing changes unless all of it is there and right: from then on it
    /// is for everybody.
    /// </summary>
    public int Take(string from) {
        var files = ReadList(from);
        List<string> coming = [], bad = [];
        try {
            foreach (var (name, digest) in files) {
                string target = Path.Combine(folder, name), source = Path.Combine(from, name);
                if (Path.GetRelativePath(folder, target).Replace('\\', '/') != name)
                    throw new FormatException($"{from} has a file that leads elsewhere: {name}");
                if (IsSo(target, digest)) continue;
                Directory.CreateDirectory(Path.GetDirectoryName(target)!);
                coming.Add(target);
                if (File.Exists(source)) File.Copy(source, target + New, overwrite: true);
                if (!IsSo(target + New, digest)) bad.Add(name);
            }
            if (bad.Count > 0)
                throw new FormatException(
                    $"{from} isn't whole, so nothing has changed here. Copy it once more; "
                    + $"{bad[0]}{(bad.Count > 1 ? $" and {bad.Count - 1} more" : "")} didn't come as it is");
            if (coming.Any(file => IsFeed(file) && PatchIn(file + New) < PatchIn(file)))
                throw new FormatException(
                    $"{from} is older than what is offered here, and games that have that refuse it. The way back is a patch with an older game");
            if (coming.Count > 0) DropReplaced(files.ContainsKey);
            if (coming.Contains(FeedFile)) KeepOffer(files);
            ProgramSettings.GiveToOwner(folder, folder);
            foreach (string file in coming.OrderBy(IsFeed)) WholeFile.Replace(file + New, file);           // whoever hears of a patch finds it
            return coming.Count;
        } finally { foreach (string file in coming) File.Delete(file + New); }
    }

    // Another maker may know nothing of the game that the last patch was for. Whoever has that game goes on with what there is for it.
    void KeepOffer(Dictionary<string, string> coming) {
        if (!File.Exists(FeedFile) || BaseOf(FeedFile) is var game && game == BaseOf(FeedFile + New)) return;
        string own = $"{FeedFile}.{game}";
        if (!coming.ContainsKey(Path.GetRelativePath(folder, own).Replace('\\', '/'))) File.Copy(FeedFile, own, overwrite: true);
    }

    bool IsFeed(string file) => Path.GetFileName(file).StartsWith(Path.GetFileName(FeedFile), StringComparison.Ordinal);

    static bool IsSo(string file, string digest) => File.Exists(file) && ContentTree.DigestOf(file) == digest;

    // The digests of all files by their names.
    Dictionary<string, string> ReadList(string from) {
        string file = Path.Combine(from, ListFile);
        byte[] all;
        try { all = File.ReadAllBytes(file); } catch (UnauthorizedAccessException e) {
            throw new FormatException($"{e.Message} {ProgramSettings.HowToGive(from)}");
        } catch (IOException) when (Directory.Exists(from)) {
            throw new FormatException($"{from} is no whole copy of a folder \"patches\" that this release has made: it has no {ListFile}");
        }
        int end = Array.IndexOf(all, (byte)'\n') + 1;
        var list = all.AsSpan(end);
        string[] keys = [.. Known.Select(static game => game.Key).Distinct()];
        var signature = new byte[PatchManifestVerifier.SignatureLength];
        bool isSigned = Convert.TryFromBase64String(Encoding.ASCII.GetString(all, 0, end).Trim(), signature, out _);
        byte[] message = list.ToArray();
        if (!isSigned || keys.Length > 0 && !keys.Any(key => RsaPkcs1Sha256.Verify(RsaPublicKey.FromPem(key), message, signature)))
            throw new FormatException($"{file} is damaged, or signed with another key than the one that players' games trust: nothing has changed here");
        return Encoding.UTF8.GetString(list).Split('\n', StringSplitOptions.RemoveEmptyEntries)
            .ToDictionary(static line => line[(line.IndexOf(' ') + 1)..], static line => line[..line.IndexOf(' ')], StringComparer.Ordinal);
    }

    /// <summary>
    /// Deletes patches that no game hears of any more. Somebody may still be fetching the one that is replaced now, so this comes before the next is offered.
    /// </summary>
    public void DropReplaced(Func<string, bool>? stays = null) {
        var offered = Feeds.Select(PatchIn).ToHashSet();
        if (!Directory.Exists(Zone)) return;
        foreach (string patch in Directory.GetDirectories(Zone).SelectMany(static game => Directory.GetDirectories(game, "P*"))) {
            string records = Path.GetRelativePath(folder, Path.Combine(patch, "Package", PatchMetaContainer.FileName)).Replace('\\', '/');
            if (NumberOf(patch) is > 0 and var number && !offered.Contains(number) && stays?.Invoke(records) != true) Directory.Delete(patch, recursive: true);
        }
    }
}

using System.Net;
using System.Net.Http.Headers;
using ZkAsset;

namespace Client.Content;

/// <summary>The delivery network: one server, whose address the build setting "content_server" gives.</summary>
static class PatchServer {
    const int Block = 1 << 16;

    public static string Address => LauncherConfig.GetBuildConfig("content_server").TrimEnd('/');

    /// <summary>Saves a whole file, or a range of it, and throws when that doesn't come.</summary>
    public static async Task Save(string name, string path, long offset, long length, CancellationToken cancel) {
        if (Address.Length == 0) throw new IOException("no content server is set");
        if (length == 0) {                              // no range means nothing
            Directory.CreateDirectory(Path.GetDirectoryName(path)!);
            File.Create(path).Dispose();
            return;
        }
        var range = length < 0 ? null : new RangeHeaderValue(offset, offset + length - 1);
        string address = string.Join('/', name.Split('/').Select(Uri.EscapeDataString));
        using var answer = await MultiCdnGateRouter.SharedInstance.ReqDataAsync($"{Address}/{address}", range, cancel).ConfigureAwait(false);
        if (answer.StatusCode != (range == null ? HttpStatusCode.OK : HttpStatusCode.PartialContent)) throw new IOException($"{name}: the server answered {(int)answer.StatusCode}");
        Directory.CreateDirectory(Path.GetDirectoryName(path)!);
        using var from = await answer.Content.ReadAsStreamAsync(cancel).ConfigureAwait(false);
        using var to = File.Create(path);
        var buffer = new byte[Block];
        long got = 0;
        while (await from.ReadAsync(buffer, cancel).ConfigureAwait(false) is > 0 and int count) {
            if (length >= 0 && got + count > length) throw new IOException($"{name}: more came than was asked for");
            await to.WriteAsync(buffer.AsMemory(0, count), cancel).ConfigureAwait(false);
            got += count;
        }
        if (length >= 0 && got != length) throw new IOException($"{name}: {got} of {length} bytes came");
    }
}

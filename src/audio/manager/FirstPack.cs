using System.Text.Json;
using Engine;
using Vexmoor;

namespace Client.Audio;

/// <summary>The sounds that came with the installed package, without endings.</summary>
sealed class FirstPack {
    public readonly HashSet<string> Banks = [], Wems = [];

    /// <summary>Without the list, or with half of it, nothing else is known to be there.</summary>
    public static FirstPack Load() {
        var pack = new FirstPack();
        string path = Path.Combine(Folders.Shipped, "Audio", "WwiseFirstPackFiles.json");
        string text;
        try { text = File.ReadAllText(path); } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            GS_Debug.LogError("[AD_WwiseManager] [Android] 首包文件清单加载失败: {0}", e.Message);
            return pack;
        }
        try {
            using var file = JsonDocument.Parse(text);
            foreach (var (member, into) in new[] { ("Banks", pack.Banks), ("Wems", pack.Wems) })
                if (file.RootElement.TryGetProperty(member, out var names)) foreach (var name in names.EnumerateArray()) into.Add(name.GetString() ?? "");
        } catch (Exception e) when (e is JsonException or InvalidOperationException) { GS_Debug.LogError("[AD_WwiseManager] 解析首包文件清单失败: {0}", e.Message); }
        return pack;
    }
}

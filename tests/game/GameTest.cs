using Client.Content;
using Engine;
using Engine.Tests;

namespace Client.Tests;

/// <summary>A game whose content is an empty index, and whatever a test writes into the folder.</summary>
public abstract class GameTest : EngineTest {
    protected static readonly string Shipped = Directory.CreateTempSubdirectory("shipped").FullName;

    // Errors with these words tell what this content hasn't. Some come once for all tests.
    static readonly string[] missing = [
        "找不到资源：", "RD_ShaderManager: UI材质球加载失败", "[Tq5StartupProcess] Failed to load gfxlod", "[Tq5StartupProcess] 加载 dualkawaseblur.mat"
    ];

    readonly List<ulong> usualBundles = [.. RuntimeConst.PreLoadBundle];
    protected readonly List<string> Lines = [];

    protected GameTest() : base(new AppOptions { Mode = AppMode.Headless, ShippedFolder = Shipped }) {
        Directory.CreateDirectory(Path.Combine(Shipped, "Recovery/LuaPayload"));
        Directory.CreateDirectory(Path.Combine(Shipped, "VFS"));
        File.WriteAllBytes(Path.Combine(Shipped, "VFS", AssetMetaMapper.FileName), new byte[12]);
        File.WriteAllBytes(Path.Combine(Shipped, "VFS", Tq5Manifest.FileName), new byte[4]);
        RuntimeConst.SetFolders(Path.Combine(Shipped, "VFS"), Path.Combine(TemporaryFolder, "patch"));
        RuntimeConst.PreLoadBundle.Clear();
        Log.Written += (text, _, _) => {
            Lines.Add(text);
            if (Array.Exists(missing, text.Contains)) Errors.Remove(text);
        };
    }

    public override void Dispose() {
        RuntimeConst.PreLoadBundle.AddRange(usualBundles);
        Directory.Delete(Shipped, true);
        base.Dispose();
    }
}

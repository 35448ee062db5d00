using Client.Game;

namespace Client;

/// <summary>An empty folder that goes with the program.</summary>
sealed class FreshFolder : IDisposable {
    public string Path { get; } = Directory.CreateTempSubdirectory(Product.Identifier).FullName;

    public void Dispose() => Directory.Delete(Path, true);
}

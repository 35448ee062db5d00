/*
 * Builds a made-up film into a bundle and loads it again, to show that the builder passes its
 * bytes on unchanged.
 */
using Builder;
using Engine;
using Engine.Assets;
using Engine.Videos;

namespace Kit.Tests;

public sealed class FilmBuildTests : IDisposable {
    readonly string folder = Directory.CreateTempSubdirectory("films").FullName;

    public FilmBuildTests() => App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = folder + "/user", ShippedFolder = folder + "/out" });

    public void Dispose() {
        App.Stop();
        Directory.Delete(folder, true);
    }

    [Fact]
    public void A_film_comes_out_of_its_bundle_as_it_was() {
        Directory.CreateDirectory(folder + "/in/films");
        // The cast wraps at 256, so byte 37 is 259 - 256 = 3. Shifted or cut data would differ,
        // and no real film is needed.
        byte[] film = [.. Enumerable.Range(0, 5000).Select(static i => (byte)(i * 7))];
        File.WriteAllBytes(folder + "/in/films/harbour.webm", film);
        Assert.Empty(new ContentBuild(folder + "/in", folder + "/out", folder + "/cache", "", static _ => { }).Run());
        Assert.Equal(film, Bundle.Open(folder + "/out/films.bundle")!.Load<VideoClip>("films/harbour")!.File);
    }
}

/*
 * Gives video tests their films and stands between the game and its resource loader. The
 * constructor wraps the loader in Network, which answers requests for clips and for files under
 * Videos/ from the test's dictionaries and hands other calls on, apart from unloading. A test
 * either fills Films beforehand or takes the callback from OnTheirWay and answers when it likes.
 */
using System.Reflection;
using Builder;
using Client.Tests.Audio;
using Engine;
using Engine.Scenes;
using Engine.Videos;
using Vexmoor.Base;

namespace Client.Tests.Video;

/// <summary>Small films, and a delivery network that has them when the test says so.</summary>
public abstract class VideoTest : AudioTest {
    /// <summary>Where each film lies; empty when it can't be had. Others are still on their way.</summary>
    protected readonly Dictionary<string, string> Films = [];
    /// <summary>
    /// Asked keeps the whole path, such as "Videos/b.avi", while Films and OnTheirWay use the name
    /// without the folder.
    /// </summary>
    protected readonly List<string> Asked = [], Told = [];
    protected readonly Dictionary<string, Action<string>> OnTheirWay = [];
    /// <summary>
    /// A name that isn't in here loads as null, which stands for a clip that is missing.
    /// </summary>
    protected readonly Dictionary<string, VideoClip?> Clips = [];

    protected VideoTest() => CoreSetting.m_kResourceLoader = Network.Over(this, CoreSetting.m_kResourceLoader!);

    /// <summary>Red above, green below; a tone of 440 Hz.</summary>
    protected static byte[] Film(int pictures, int width = 32, int height = 20, int rate = 10) {
        var colours = new (byte, byte, byte)[256];
        (colours[1], colours[2]) = ((200, 0, 0), (0, 200, 0));
        return FilmFile.Make(width, height, rate, pictures, colours, static (_, pixels) => {
            // The first half of the pixels is the lower half of the picture, since rows run from
            // the bottom up.
            for (int p = 0; p < pixels.Length; p++) pixels[p] = (byte)(p < pixels.Length / 2 ? 2 : 1);
        }, static s => (short)(12000 * Math.Sin(s * 440 * Math.Tau / FilmFile.SampleRate)));
    }

    protected string Save(string name, byte[] film) {
        string path = Path.Combine(TemporaryFolder, name);
        File.WriteAllBytes(path, film);
        return path;
    }

    protected Action Tell(string what) => () => Told.Add(what);

    /// <summary>
    /// Sounds move on only when AudioManager is updated, so it is done before each look at the
    /// condition.
    /// </summary>
    protected static bool Until(Func<bool> done) => App.RunUntil(() => { Client.Audio.AudioManager.Update(); return done(); });

    /// <summary>
    /// DispatchProxy creates the object itself through an empty constructor, so Over fills in the
    /// fields afterwards.
    /// </summary>
    public class Network : DispatchProxy {
        VideoTest test = null!;
        IResourceLoad others = null!;

        public static IResourceLoad Over(VideoTest test, IResourceLoad others) {
            var made = Create<IResourceLoad, Network>();
            (((Network)(object)made).test, ((Network)(object)made).others) = (test, others);
            return made;
        }

        protected override object? Invoke(MethodInfo? method, object?[]? arguments) {
            // The handle 1 returned for clips belongs to nothing in the real loader, so unloading
            // stops here.
            if (method!.Name == nameof(IResourceLoad.UnLoadUObjectByID)) return null;
            if (method.Name == nameof(IResourceLoad.LoadUObjectAsync)) {
                ((Action<EngineObject?>)arguments![1]!)(test.Clips.GetValueOrDefault((string)arguments[0]!));
                return 1L;
            }
            if (arguments![0] is not string file || !file.StartsWith("Videos/", StringComparison.Ordinal)) return method.Invoke(others, arguments);
            test.Asked.Add(file);
            var answer = (Action<string>)arguments[2]!;
            // A known film is answered within the call itself. Otherwise the callback is kept, and
            // a later request for the same name replaces it.
            if (test.Films.TryGetValue(file["Videos/".Length..], out var path)) answer(path); else test.OnTheirWay[file["Videos/".Length..]] = answer;
            return null;
        }
    }
}

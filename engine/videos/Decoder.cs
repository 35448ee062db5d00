using System.Reflection;
using System.Runtime.InteropServices;
using LibVLCSharp.Shared;

namespace Engine.Videos;

/// <summary>Finds the library that decodes films, which players install for themselves.</summary>
static class Decoder {
    const string Name = "libvlc";

    static readonly HashSet<Assembly> users = [];
    static readonly Lazy<nint> library = new(Find);
    static readonly Lazy<LibVLC> instance = new(static () => {
        Share(typeof(LibVLC).Assembly);
        // Pictures are needed in memory; what its own log says is told by events too. It reads ahead for 0.3 s, not for a whole one, which takes ten
        // pictures fewer.
        return new("--quiet", "--no-lua", "--aout=dummy", "--avcodec-hw=none", "--no-video-title-show", "--no-sub-autodetect-file", "--file-caching=300");
    });

    public const string Missing = "there is no decoder on this computer";

    /// <summary>The first who asks has it said in the log what to install. Films need not repeat it.</summary>
    public static bool IsThere => library.Value != 0;

    /// <summary>Made at the first use, on a worker: that takes a tenth of a second.</summary>
    public static LibVLC Instance => instance.Value;

    /// <summary>Imports of "libvlc" in this assembly find the same library.</summary>
    public static void Share(Assembly user) {
        lock (users) if (users.Add(user)) NativeLibrary.SetDllImportResolver(user, static (name, _, _) => name == Name ? library.Value : 0);
    }

    static nint Find() {
        foreach (string place in Places()) if (NativeLibrary.TryLoad(place, out nint found)) return found;
        string packages = OperatingSystem.IsWindows() ? "" : " (on Debian the packages libvlc5 and vlc-plugin-base)";
        Log.Warning($"Films can't be shown: no decoder was found on this computer. Install VLC media player{packages}");
        return 0;
    }

    static IEnumerable<string> Places() {
        if (!OperatingSystem.IsWindows()) return ["libvlc.so.5", "libvlc.so"];
        string?[] folders = [
            AppContext.BaseDirectory, Environment.GetEnvironmentVariable("ProgramW6432"), Environment.GetEnvironmentVariable("ProgramFiles")
        ];
        return folders.Where(static f => !string.IsNullOrEmpty(f))
            .Select(static (f, i) => Path.Combine(f!, i == 0 ? "" : "VideoLAN/VLC", "libvlc.dll")).Where(File.Exists);
    }
}

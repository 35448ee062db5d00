/*
 * Binds the native libvlc functions that VlcMediaPlayer calls, with handles as bare nint where 0
 * means none. IsThere comes first, because it hands this assembly to the engine before an import
 * has to find the library. An instance makes media and players, a player is given a media, and its
 * callbacks are set before it plays. Nothing here is freed by the garbage collector: what a new or
 * retain call gives needs one release.
 */
using System.Runtime.InteropServices;
using Engine.Videos;

namespace orvel.libvlc.Core;

/// <summary>The functions of the decoder that players call.</summary>
static unsafe class LibVlc {
    const string Name = "libvlc";

    /// <summary>
    /// The kind of event that SetupCallbacks attaches OnError to. The number belongs to the
    /// library's own list of events, so it can't be chosen freely.
    /// </summary>
    public const int EncounteredError = 0x10A;

    /// <summary>To be asked before any other call. It is the decoder that the engine has found.</summary>
    public static bool IsThere {
        get {
            // Must stand before the question below, and before the first import runs.
            VideoPlayer.ShareDecoder(typeof(LibVlc).Assembly);
            return VideoPlayer.Available;
        }
    }

    /// <summary>
    /// The count must be the length of the array, as the native side can't see it. Gives 0 on
    /// failure.
    /// </summary>
    [DllImport(Name)] public static extern nint libvlc_new(int count, [MarshalAs(UnmanagedType.LPArray, ArraySubType = UnmanagedType.LPStr)] string[] options);
    /// <summary>
    /// One more owner. Halt takes one so that the copy it disposes of doesn't take the instance
    /// away from the player that goes on.
    /// </summary>
    [DllImport(Name)] public static extern void libvlc_retain(nint instance);
    [DllImport(Name)] public static extern void libvlc_release(nint instance);
    /// <summary>
    /// A pointer and not a string: the marshaller would free a returned string, but this text
    /// belongs to the library.
    /// </summary>
    [DllImport(Name)] public static extern nint libvlc_errmsg();

    /// <summary>
    /// For text with "://" in it; Open sends everything else to the path function below.
    /// </summary>
    [DllImport(Name)] public static extern nint libvlc_media_new_location(nint instance, [MarshalAs(UnmanagedType.LPUTF8Str)] string location);
    [DllImport(Name)] public static extern nint libvlc_media_new_path(nint instance, [MarshalAs(UnmanagedType.LPUTF8Str)] string path);
    [DllImport(Name)] public static extern void libvlc_media_add_option(nint media, [MarshalAs(UnmanagedType.LPUTF8Str)] string option);
    [DllImport(Name)] public static extern void libvlc_media_retain(nint media);
    [DllImport(Name)] public static extern void libvlc_media_release(nint media);
    /// <summary>
    /// Comes back at once. UpdateUrlSmooth then asks for the status up to 50 times, 10 milliseconds
    /// apart.
    /// </summary>
    [DllImport(Name)] public static extern void libvlc_media_parse_async(nint media);
    [DllImport(Name)] public static extern libvlc_media_parsed_status_t libvlc_media_get_parsed_status(nint media);
    [DllImport(Name)] public static extern long libvlc_media_get_duration(nint media);
    /// <summary>
    /// Writes the address of an array of pointers into the caller's variable. The array goes back
    /// through the release below, with the same count.
    /// </summary>
    [DllImport(Name)] public static extern uint libvlc_media_tracks_get(nint media, libvlc_media_track_t*** tracks);
    [DllImport(Name)] public static extern void libvlc_media_tracks_release(libvlc_media_track_t** tracks, uint count);

    [DllImport(Name)] public static extern nint libvlc_media_player_new(nint instance);
    [DllImport(Name)] public static extern void libvlc_media_player_release(nint player);
    [DllImport(Name)] public static extern void libvlc_media_player_set_media(nint player, nint media);
    [DllImport(Name)] public static extern int libvlc_media_player_play(nint player);
    /// <summary>
    /// Waits until playing has ended, which is why Dispose calls it on a worker.
    /// </summary>
    [DllImport(Name)] public static extern void libvlc_media_player_stop(nint player);
    [DllImport(Name)] public static extern void libvlc_media_player_set_pause(nint player, int on);
    [DllImport(Name)] public static extern libvlc_state_t libvlc_media_player_get_state(nint player);
    [DllImport(Name)] public static extern int libvlc_media_player_is_playing(nint player);
    [DllImport(Name)] public static extern int libvlc_media_player_is_seekable(nint player);
    [DllImport(Name)] public static extern long libvlc_media_player_get_time(nint player);
    [DllImport(Name)] public static extern void libvlc_media_player_set_time(nint player, long time);
    /// <summary>
    /// In milliseconds, and negative while unknown; GetDuration turns that into 0.
    /// </summary>
    [DllImport(Name)] public static extern long libvlc_media_player_get_length(nint player);
    [DllImport(Name)] public static extern float libvlc_media_player_get_position(nint player);
    [DllImport(Name)] public static extern void libvlc_media_player_set_position(nint player, float position);
    [DllImport(Name)] public static extern int libvlc_media_player_set_rate(nint player, float rate);
    [DllImport(Name)] public static extern nint libvlc_media_player_event_manager(nint player);
    /// <summary>
    /// The key comes back as the second argument of the call, and leads to the managed player.
    /// Static function pointers need no delegate that is kept alive.
    /// </summary>
    [DllImport(Name)] public static extern int libvlc_event_attach(nint manager, int kind, delegate* unmanaged[Cdecl]<void*, nint, void> call, nint key);

    [DllImport(Name)] public static extern void libvlc_video_set_callbacks(nint player, delegate* unmanaged[Cdecl]<nint, nint*, nint> toLock, delegate* unmanaged[Cdecl]<nint, nint, nint*, void> unlock, delegate* unmanaged[Cdecl]<nint, nint, void> display, nint key);
    /// <summary>
    /// The first argument of shape points to the key, unlike the calls above, which get the key
    /// itself.
    /// </summary>
    [DllImport(Name)] public static extern void libvlc_video_set_format_callbacks(nint player, delegate* unmanaged[Cdecl]<nint*, byte*, uint*, uint*, uint*, uint*, uint> shape, void* end);
}

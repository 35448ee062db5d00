/*
 * Turns the command line into one record of settings, and holds the help text for them. Read asks
 * for the flags and the options with values first, and only then for plain words, of which the
 * first is the scene. Sizes and frame counts go through one helper that accepts whole numbers
 * above 0. Values that don't fit, or a second scene, end in a FormatException that the caller has
 * to handle.
 */
using System.Globalization;
using Kit;

namespace Client;

/// <summary>What the command line asks for.</summary>
sealed record PlayOptions {
    public const string Help = """
        ./play [scene] [options]

          scene              the game without it; showcase/NAME for one showcase
          --frames N         ends after N frames, or with the first error; the exit code tells whether one was logged
          --picture FILE     draws without a display, in exact frames, and writes the last one as a PNG
          --quick            saves work until the last frames of a picture, as a check may
          --tour FOLDER      plays the game by itself, without a display, and keeps pictures of the way
          --phone            as on a phone: fingers, or the mouse in their place, hold the stick on the screen
          --headless         draws nothing; a scene ends with its first error, a tour keeps no pictures
          --showcases        F1 opens the list of all showcases, as it always does where the game is made
          --keep             goes on with the player's own settings and saves, which --picture, --tour and --headless else leave alone
          --join HOST:PORT   plays in the town of a server, with all others who are there; port 20000 without one
          --name NAME        who plays there
          --figures          prints how long the start and the frames took, and whose time it was
          --times FILE       writes for each frame how many milliseconds it took of a processor, and by the clock
          --size WxH         pixels of the window or picture, 1280x720 without it
        """;

    /// <summary>The same by the name of the program that runs: players have no "./play".</summary>
    public static string OwnHelp =>
        Path.GetFileNameWithoutExtension(Environment.ProcessPath) is { } name and not "dotnet" ? Help.Replace("./play", name, StringComparison.Ordinal) : Help;

    public string? Scene;
    /// <summary>
    /// Stays 0 when --frames isn't given; a 0 can't come from the command line, since Number
    /// refuses it.
    /// </summary>
    public int Frames;
    public string? Picture, Tour, Times, Join, Name;
    public bool Headless, ShowHelp, HasSize, Figures, IsPhone, IsQuick, Keeps, HasShowcases;
    public int Width = 1280, Height = 720;

    public static PlayOptions Read(string[] args) {
        var words = new Arguments([.. args.Where(static word => !word.Contains("tq5ml") && !word.Contains("customacc"))]);      // the game itself reads these
        // The single | asks for both spellings of help, even when the first one is there; || would
        // skip the second call.
        var read = new PlayOptions {
            ShowHelp = words.Flag("--help") | words.Flag("-h"),
            Figures = words.Flag("--figures"), IsPhone = words.Flag("--phone"), Headless = words.Flag("--headless"), IsQuick = words.Flag("--quick"),
            Keeps = words.Flag("--keep"), HasShowcases = words.Flag("--showcases"),
            Picture = words.Option("--picture"), Tour = words.Option("--tour"), Times = words.Option("--times"),
            Join = words.Option("--join"), Name = words.Option("--name")
        };
        if (words.Option("--frames") is { } frames) read.Frames = Number(frames);
        if (words.Option("--size") is { } size) {
            // "800x600" gives two sides. "800" gives one and fails here; "800x" gives two, but
            // Number refuses the empty one.
            string[] sides = size.Split('x');
            if (sides.Length != 2) throw new FormatException("--size wants two numbers, such as 1280x720");
            (read.Width, read.Height, read.HasSize) = (Number(sides[0]), Number(sides[1]), true);
        }
        // Asking for a file of times turns the figures on too, without --figures.
        read.Figures |= read.Times != null;
        // Must come after the flags and options above, so that a value such as the N of --frames
        // isn't taken for the scene.
        read.Scene = words.Word();
        string? second = words.Word();
        words.End();                                    // first: the value of an option that nobody knows looks like a scene
        if (second != null) throw new FormatException($"One scene at a time, not also {second}");
        return read;
    }

    /// <summary>
    /// NumberStyles.None allows digits only: "+5", " 5" and "1,000" throw, and so do "0" and
    /// "3000000000", which is too large for an int.
    /// </summary>
    static int Number(string text) =>
        int.TryParse(text, NumberStyles.None, CultureInfo.InvariantCulture, out int n) && n > 0
            ? n
            : throw new FormatException($"\"{text}\" is no number above 0");
}

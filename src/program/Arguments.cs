/*
 * Turns the command line into one record, in a single pass from left to right. Options with a
 * value fetch it through Next, which moves the index on, and counts and sizes go through Number.
 * Whatever can't be understood ends in a FormatException whose message is fit for the user.
 */
using System.Globalization;

namespace Client;

/// <summary>What stands on the command line.</summary>
sealed record Arguments {
    public const string Help = """
        ./play [scene] [options]

          scene              the game without it; showcase/NAME for one showcase
          --frames N         ends after N frames; the exit code tells whether an error was logged
          --picture FILE     draws without a display, in exact frames, and writes the last one as a PNG
          --tour FOLDER      plays the game by itself, without a display, and keeps pictures of the way
          --phone            as on a phone: fingers, or the mouse in their place, hold the stick on the screen
          --headless         draws nothing
          --figures          prints how long the start and the frames took, and whose time it was
          --size WxH         pixels of the window or picture, 1280x720 without it
        """;

    public string? Scene;
    /// <summary>
    /// 0 means not given, since Number refuses a 0 that is typed.
    /// </summary>
    public int Frames;
    public string? Picture, Tour;
    /// <summary>
    /// HasSize tells a size that was asked for from the default one, even when the numbers are the
    /// same.
    /// </summary>
    public bool Headless, ShowHelp, HasSize, Figures, IsPhone;
    public int Width = 1280, Height = 720;

    /// <summary>
    /// An option given twice keeps its last value, but a second scene is refused.
    /// </summary>
    public static Arguments Read(string[] args) {
        var read = new Arguments();
        for (int i = 0; i < args.Length; i++)
            switch (args[i]) {
                case "--help" or "-h": read.ShowHelp = true; break;
                case "--figures": read.Figures = true; break;
                case "--phone": read.IsPhone = true; break;
                case "--headless": read.Headless = true; break;
                case "--frames": read.Frames = Number(Next(args, ref i)); break;
                case "--picture": read.Picture = Next(args, ref i); break;
                case "--tour": read.Tour = Next(args, ref i); break;
                case "--size":
                    // "800x600" gives two parts; "800" gives one and fails here, while "800x"
                    // gives an empty second part that Number refuses.
                    string[] size = Next(args, ref i).Split('x');
                    if (size.Length != 2) throw new FormatException("--size wants two numbers, such as 1280x720");
                    (read.Width, read.Height, read.HasSize) = (Number(size[0]), Number(size[1]), true);
                    break;
                // Must stand before the next two cases, else such an argument would be refused as
                // an option or taken for the scene.
                case var own when own.Contains("tq5ml") || own.Contains("customacc"): break;       // the game itself reads these
                case var option when option.StartsWith('-'): throw new FormatException($"There is no option {option}");
                case var scene when read.Scene == null: read.Scene = scene; break;
                default: throw new FormatException($"One scene at a time, not also {args[i]}");
            }
        return read;
    }

    /// <summary>
    /// Moves the caller's index onto the value, so that the loop doesn't read it again as an
    /// argument. With "--frames" last, the index runs past the end and the message names the option
    /// before it.
    /// </summary>
    static string Next(string[] args, ref int i) => ++i < args.Length ? args[i] : throw new FormatException($"{args[i - 1]} wants something after it");

    /// <summary>
    /// Digits only: signs, spaces and separators fail, as do 0 and what is too large for an int.
    /// </summary>
    static int Number(string text) =>
        int.TryParse(text, NumberStyles.None, CultureInfo.InvariantCulture, out int n) && n > 0 ? n : throw new FormatException($"\"{text}\" is no number above 0");
}

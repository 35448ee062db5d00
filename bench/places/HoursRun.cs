/*
 * Plays the game at random for some minutes and prints a row of memory figures for each, so that a
 * leak shows as a column that keeps rising. PlacesRun.Start opens the game, runs the loop here and
 * closes the game again. Between rows, Act does one random thing and 20 frames follow. The seed is
 * fixed, but rows go by the clock, so a faster machine plays more between them.
 */
extern alias gate;

using System.Globalization;
using System.Runtime.InteropServices;
using Engine;
using Engine.Graphics;
using Engine.Inputs;
using gate::Kit;

namespace Bench.Places;

/// <summary>Whether memory stays level while somebody plays for hours.</summary>
public static class HoursRun {
    static readonly string[] places = ["town", "mill", "cove", "feast", "shrine", "tower"];
    static readonly Key[] keys = [Key.W, Key.A, Key.S, Key.D, Key.E, Key.Q, Key.I, Key.M, Key.J, Key.Space, Key.Escape];

    /// <summary>Plays at random. Behind "--" stands for how many minutes, 3 if nothing does.</summary>
    [Bench("one/hours", "this game played at random: megabytes of memory after each minute, and whose they are", NeedsPictures = true)]
    public static void Run(BenchReport report) => PlacesRun.Start(() => {
        // 0 gives just the row before any play. Text that isn't a whole number ends the bench with
        // an exception.
        int minutes = BenchReport.Words.Length > 0 ? int.Parse(BenchReport.Words[0], CultureInfo.InvariantCulture) : 3;
        App.QuitRequested += static () => false;                    // one of the buttons that are pressed leaves the game
        Screen.SetSize(640, 360);                                   // memory is the same, and more is played
        SpareMemory.GiveBack(1 << 20);                              // as the game does once it is shown
        var random = new Random(1);
        report.Line("minute  memory  collected  scripts  textures  targets  meshes  C library: used  free  pictures");
        long frames = 0, start = Environment.TickCount64;
        // Row 0 comes before anything is played, so 3 minutes give four rows.
        for (int minute = 0; minute <= minutes; minute++) {
            // Counts from the common start and not from the last row, so an act that runs over a
            // minute's end doesn't push back the later rows.
            while (Environment.TickCount64 - start < minute * 60_000L) {
                Act(random);
                App.RunFrames(20);
                frames += 20;
            }
            var (used, free) = Heap();
            var gpu = Gpu.LastFrame;
            // Lua counts in kilobytes, hence the division. Asking for the count collects nothing.
            double scripts = (double)PlacesRun.Do("return collectgarbage 'count'")![0]! / 1024;
            // Shifting by 20 turns bytes into whole megabytes, rounded down: 300,000,000 becomes
            // 286. The widths have to fit the heading above.
            report.Line(string.Create(CultureInfo.InvariantCulture,
                $"{minute,6}{Environment.WorkingSet >> 20,8}{GC.GetTotalMemory(false) >> 20,11}{scripts,9:0}{gpu.TextureBytes >> 20,10}"
                + $"{gpu.TargetBytes >> 20,9}{gpu.BufferBytes >> 20,8}{used >> 20,17}{free >> 20,6}{frames,10}"));
        }
    });

    static void Act(Random random) {
        // Of 40 numbers, one travels, one changes the time of day, one the weather, 13 (3 to 15)
        // click somewhere and 24 (16 to 39) press a key.
        int what = random.Next(40);
        if (what == 0) PlacesRun.Do($"local coast = require('bay.coast') if not coast.isAway() then coast.travel '{places[random.Next(places.Length)]}' end");
        else if (what == 1) PlacesRun.Do($"require('bay.day').chooseTime({random.Next(1, 5)})");
        else if (what == 2) PlacesRun.Do($"require('bay.day').chooseWeather({random.Next(1, 5)})");
        else if (what < 16) SimulatedInput.Click(random.Next(Screen.Width), random.Next(Screen.Height));
        else {
            var key = keys[random.Next(keys.Length)];
            SimulatedInput.Press(key);
            // Holds the key for 1 to 19 frames, so the game runs at least one frame with it down.
            App.RunFrames(random.Next(1, 20));
            SimulatedInput.Release(key);
        }
    }

    // What the C library has given out, and what it keeps for later.
    static (long Used, long Free) Heap() {
        if (!OperatingSystem.IsLinux()) return default;
        var heap = Told();
        // Large blocks that the C library maps on their own aren't part of its used figure, so
        // they are added.
        return ((long)(heap.Used + heap.Mapped), (long)heap.Free);
    }

    [DllImport("libc", EntryPoint = "mallinfo2")]
    static extern HeapFigures Told();

    /// <summary>
    /// Has to match the C struct field for field: ten numbers of pointer size in this order. The
    /// library returns it by value, so a missing or moved field would shift the figures or let it
    /// write past the end.
    /// </summary>
    [StructLayout(LayoutKind.Sequential)]
    struct HeapFigures {
        public nuint Arena, Blocks, FastBlocks, MappedBlocks, Mapped, Most, FastFree, Used, Free, Top;
    }
}

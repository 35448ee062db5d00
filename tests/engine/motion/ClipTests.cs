/*
 * Checks how motion text becomes a clip, how the clip survives its binary form, how values run
 * between keys and which faults bad text gives. Each text is imported from memory under one file
 * name, which the fault test expects to get back. Curves are sampled straight from the clip's
 * pictures, without a scene.
 */
using System.Numerics;
using System.Text;
using Engine.Motion;

namespace Engine.Tests;

public sealed class ClipTests : EngineTest {
    static MotionData Read(string text) => MotionImporter.Read(ContentNode.Read("walk.motion.json", Encoding.UTF8.GetBytes(text)));

    /// <summary>
    /// Looks at the first target only. A Position of 0 or more is a byte offset into both pictures,
    /// whose values are mixed by part; a negative one means that the value is kept once, in
    /// FixedPosition.
    /// </summary>
    static unsafe Vector3 At(MotionData clip, double time) {
        var (a, b, part) = clip.At(time);
        ref var t = ref clip.Targets[0];
        return t.Position >= 0 ? MotionData.Vector((byte*)a + t.Position, (byte*)b + t.Position, part) : t.FixedPosition;
    }

    [Fact]
    public void The_binary_form_says_the_same() {
        var clip = Read("""
            { "duration": 1.01, "loops": true, "curves": {
                "Hips": { "position": [[0, 0, 0.9, 0], [0.5, 0, 0.95, 0], [1.01, 0, 0.9, 0]], "rotation": [[0, 10, 20, 30]] },
                "Hips/Bein ä": { "rotation": [[0, 30, 0, 0], [0.5, -30, 0, 0], [1.01, 30, 0, 0]], "scale": [[0, 1, 2, 3]] } },
              "events": [ { "time": 0.5, "call": "Step", "argument": -7 }, { "time": 1, "call": "PlaySound", "argument": 4294967295 } ] }
            """);
        var bytes = MotionFile.Write(clip);
        var read = MotionFile.Read(bytes);
        Assert.Equal(bytes, MotionFile.Write(read));
        Assert.Equal((1.01f, true, 31, 20, "Hips/Bein ä", new Vector3(1, 2, 3)),
            (read.Duration, read.Loops, read.PictureCount, read.PictureBytes, read.Targets[1].Path, read.Targets[1].FixedScale));
        // 4294967295 has the same 32 bits as -1, so an argument written unsigned is read back as
        // signed.
        Assert.Equal([("Step", -7), ("PlaySound", -1)], read.Events.Select(static e => (e.Method, e.Argument)));
        foreach (int length in new[] { 5, 31, 60, bytes.Length - 1 }) Assert.Throws<InvalidDataException>(() => MotionFile.Read(bytes.AsSpan(0, length)));
        bytes[20]++;                                    // the bytes of a picture
        Assert.Throws<InvalidDataException>(() => MotionFile.Read(bytes));
    }

    [Fact]
    public void Keys_are_joined_smoothly_and_never_overshoot() {
        var clip = Read("""
            {
                "duration": 2, "loops": true, "rate": 60,
                "curves": { "": { "position": [[0, 0, 0, 0], [0.5, 0, 1, 0], [1, 0, 1, 5], [1, 3, 1, 5], [2, 0, 0, 0]] } }
            }
            """);
        Assert.Equal(1, At(clip, 0.75).Y, 0.0001f);     // level between equal keys
        Assert.InRange(At(clip, 0.25).Y, 0.4f, 0.6f);
        // Two keys stand at 1 s, with X 0 and 3. At 60 pictures a second 59/60 is the last one
        // before them, so it must not yet lean towards 3.
        Assert.Equal(0, At(clip, 59.0 / 60).X, 0.001f); // a jump
        Assert.Equal(3, At(clip, 1).X, 0.001f);
        // 90 in 0.25 s and 270 in 0.75 s are both 360 a second, so the smooth curve has to be a
        // straight line. The steps of 0.1 add up to just under 1, where X must be near 360 and not
        // back at 0.
        var turning = Read("""{ "duration": 1, "loops": true, "curves": { "": { "position": [[0, 0, 0, 0], [0.25, 90, 0, 0], [1, 360, 0, 0]] } } }""");
        for (double t = 0; t <= 1; t += 0.1) Assert.Equal(t * 360, At(turning, t).X, 0.01);        // also where it begins again
    }

    [Theory]
    [InlineData("""{ "duration": 1,""" + "\n" + """ "curves": { "": { "rotation": [[2, 0, 0, 0]] } } }""", 2, "2 s of 1")]
    [InlineData("""{ "duration": 1, "curves": { "": { "turn": [] } } }""", 1, "turn")]
    [InlineData("""{ "duration": 1, "curves": { "": { "scale": [[1, 0, 0, 0], [0, 0, 0, 0]] } } }""", 1, "order")]
    [InlineData("""{ "duration": -1, "curves": { } }""", 1, "seconds")]
    [InlineData("""{ "duration": 1 }""", 1, "curves")]
    public void Faults_are_found_with_their_line(string text, int line, string what) {
        var fault = Assert.Throws<ContentException>(() => Read(text));
        Assert.Equal(("walk.motion.json", line), (fault.File, fault.Line));
        Assert.Contains(what, fault.Text);
    }
}

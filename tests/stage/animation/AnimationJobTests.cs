/*
 * Runs the low-level pieces of animation directly, without a manager or frames: curve evaluation,
 * the job that advances a part and collects its events, and the texture that holds skin matrices.
 * The inputs are built by hand in stack or native memory, so a wrong result points at the piece
 * itself. The expected numbers follow from the keys, times and sizes given in each test.
 */
using System.Numerics;
using Engine.Maths;
using Engine.Native;
using Format;
using Vexmoor.DOTSAnimation;

namespace Stage.Tests.Animation;

public sealed unsafe class AnimationJobTests {
    [Theory]
    [InlineData(-1, 1)]                                 // before the first key
    [InlineData(0.5f, 2)]
    [InlineData(1, 3)]
    [InlineData(1.9f, 3)]                               // endless tangents: it steps
    [InlineData(2, 7)]
    [InlineData(2.5f, 7)]                               // two keys at one time jump
    [InlineData(4, 5)]
    [InlineData(9, 5)]
    public void A_curve_is_right_wherever_it_was_before(float time, float value) {
        // From 0 to 1 the slope 2 at both ends gives a straight line, so 0.5 yields 2. The
        // infinite tangent holds 3 until the key at 2, and outside the keys the first or last
        // value holds.
        var keys = stackalloc KeyframeInfo.Unmanaged[] {
            new() { time = 0, value = 1, outTangent = 2 }, new() { time = 1, value = 3, inTangent = 2, outTangent = float.PositiveInfinity },
            new() { time = 2, value = 7 }, new() { time = 3, value = 7 }, new() { time = 3, value = 5 }, new() { time = 4, value = 5 }
        };
        // The cached index is a mere hint: with six keys, -1 and 6 to 8 are out of range and must
        // still give the right value. A copy is passed because the evaluator may write to it.
        for (short index = -1; index < 9; index++) {
            short before = index;
            Assert.Equal(value, AnimationCurveEvaluator.EvaluateFloatCurveWithCache(keys, 6, time, ref before), 1e-5f);
        }
    }

    [Theory]
    [InlineData(0.95f, 0.1f, 1, "97 3")]                // over the end
    [InlineData(0.95f, 0.01f, 1, "")]
    [InlineData(0.02f, 0.02f, 1, "3")]
    [InlineData(0.04f, 0.02f, -1, "3")]                 // backwards it is no new pass
    [InlineData(0.02f, 0.06f, -1, "97")]                // but this is
    [InlineData(0.45f, 0.1f, 1, "50")]                  // within a while
    public void What_lies_on_the_way_is_told_once(float from, float step, float speed, string told) {
        // With a length of one second, seconds and normalized time are the same number: 0.95 + 0.1
        // ends at 0.05 in the next pass, crossing 0.97 and 0.03 but not 0.9. Backwards, 0.02 -
        // 0.06 ends at 0.96 and crosses 0.97.
        var clip = new AnimationClipInfo.Unmanaged { time = 1 };
        using var events = new NativeArray<AnimationEvent>(4);
        events[0] = new() { NormalizeTime = 0.03f, Value1 = 3, IsLoopTrigger = true };
        events[1] = new() { NormalizeTime = 0.9f, Value1 = 90, IsLoopTrigger = true };
        events[2] = new() { NormalizeTime = 0.97f, Value1 = 97, IsLoopTrigger = true };
        events[3] = new() { NormalizeTime = 0.5f, NormalizeEndTime = 0.6f, Value1 = 50, IsContinuousTrigger = true };
        var part = new ProxyData { Clip = &clip, AnimationTime = from, AnimationSpeed = speed, IsLoop = true, Events = events };
        // The job expects an array of pointers to parts; the address of this one variable serves
        // as an array of length one.
        var (pointer, counter) = ((nint)(&part), 0);
        var happened = stackalloc PendingAnimationEvent[8];
        new ProxyAnimationStateJob {
            Proxies = (ProxyData**)&pointer, DeltaTime = step, PendingEvents = happened, EventRoom = 8, EventCounter = &counter,
        }.Run(0);
        // Both sides are sorted, so the order of events is left open, but a doubled or missing one
        // fails.
        Assert.Equal(
            told.Split(' ', StringSplitOptions.RemoveEmptyEntries).Order(),
            Enumerable.Range(0, counter).Select(i => happened[i].Value1.ToString()).Order());
    }

    [Fact]
    public void Bones_of_those_who_have_gone_make_room_and_a_larger_texture_keeps_the_others() {
        // A matrix takes 3 pixels in a row, and matrices run down 16 rows before the next column:
        // number 15 is at 15 * 1023, number 16 at pixel 3. A group holds 341 * 16 = 5456, so
        // number 5456 begins row 16.
        Assert.Equal([0, 15345, 3, 16368], new[] { 0, 15, 16, 5456 }.Select(m => SkinMatricesTextureLayout.ComputePixelIndex(m, 1023, 16)));
        using var texture = new SkinMatricesTextureWrapper(1024, 16);
        // The width of 1024 comes out as 1023, a multiple of 3. Twelve groups of 16 rows give 12 *
        // 5456 = 65472 matrices.
        Assert.Equal((1023, 192, 65472), (texture.Texture.Width, texture.Texture.Height, texture.CapacityInMatrices));
        var first = texture.Allocate(40);
        texture.Free(first);
        Assert.NotEqual(first.Offset, texture.Allocate(19).Offset);     // too small for it
        Assert.Equal(first, texture.Allocate(30));
        texture.Pixels[3] = new(7);
        // Together with the blocks still in use this is more than the capacity, so EnsureCapacity
        // has to grow the texture. The width stays, so pixel 3 keeps its index and its value.
        texture.Allocate(65472);
        texture.EnsureCapacity();
        Assert.Equal((240, new Vector4(7)), (texture.Texture.Height, texture.Pixels[3]));
    }
}

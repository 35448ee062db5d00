/*
 * Checks how animation data is read: controller files built byte by byte, effects with curves,
 * speed texts and the side a figure shows. Bytes writes the pieces of such files, so a test can
 * lay out older or broken ones that a serializer would not produce. Errors that are expected are
 * fetched with TakeError.
 */
using System.Text;
using Client.Stage;
using Engine.Maths;
using Engine.Tests;
using MemoryPack;

namespace Stage.Tests.Figures;

public sealed class AnimationDataTests : EngineTest {
    /// <summary>
    /// Numbers go out little-endian, a text as its count of characters and then UTF-16. A bare 5
    /// would be written as an int of four bytes, so member counts need the cast to byte.
    /// </summary>
    static byte[] Bytes(params object[] parts) {
        var all = new MemoryStream();
        var to = new BinaryWriter(all);
        foreach (object part in parts)
            if (part is byte one) to.Write(one);
            else if (part is int number) to.Write(number);
            else if (part is float real) to.Write(real);
            else if (part is bool flag) to.Write(flag);
            else if (part is string text) { to.Write(text.Length); to.Write(Encoding.Unicode.GetBytes(text)); }
        return all.ToArray();
    }

    [Fact]
    public void Files_of_any_age_are_read() {
        const byte none = 255;
        // The first byte counts the members that follow; those absent from the shorter form keep
        // their defaults. Its text is UTF-8, marked by the complement of the byte count, ~6, and
        // then the count of characters.
        var (whole, old) = (Bytes((byte)5, 7, 1.5f, "a.anim", 3, true), Bytes((byte)3, 8, 2f, ~6, 6));
        old = [.. old, .. "b.anim"u8];                  // the other form of a text
        // Idle comes twice and the later entry wins, which gives hash 8 and b.anim.
        byte[] file = [2, .. Bytes(3), .. Bytes("Idle"), .. whole, .. Bytes("Walk"), .. whole, .. Bytes("Idle"), .. old, 0];
        var read = MemoryPackSerializer.Deserialize<RD_AnimationControllerData>(file)!;
        Assert.False(read.m_bUseClipPlayable);
        RD_AnimationStateData idle = read.m_kStateDataMap!["Idle"]!, walk = read.m_kStateDataMap["Walk"]!;
        Assert.Equal(("b.anim", 8, 0, false), (idle.m_kClipPath, idle.m_iStateNameHash, idle.m_iSpeedMultiplier, idle.m_bPreloadClip));
        Assert.Equal(("a.anim", 3, true), (walk.m_kClipPath, walk.m_iSpeedMultiplier, walk.m_bPreloadClip));
        Assert.Null(MemoryPackSerializer.Deserialize<RD_AnimationControllerData>([none]));
        Assert.True(MemoryPackSerializer.Deserialize<RD_AnimationControllerData>([0])!.m_bUseClipPlayable);
        // The key's length is 0x80000000, the complement of 2147483647, so it claims far more
        // bytes than there are. It must end in an exception, like the file cut short and the map
        // that announces 2147483647 entries.
        byte[] endlessText = [2, 1, 0, 0, 0, 0, 0, 0, 128, 255, 255, 255, 255, .. "Idle"u8, 0, 0, 0, 0];
        foreach (byte[] broken in (byte[][])[[3, 0, 0, 0, 0, 1], file[..20], [1, 255, 255, 255, 127], endlessText])
            Assert.ThrowsAny<Exception>(() => MemoryPackSerializer.Deserialize<RD_AnimationControllerData>(broken));
    }

    [Fact]
    public void Effects_keep_their_curves() {
        var effect = new RD_Animation_Event_AttachGFX {
            m_kAnimationDataList_1D = [
                new() {
                    m_kDataName = "Transform|PosY",
                    m_k1DCurveData = new(new CurveKey(0, 1), new CurveKey(1, 3)) { After = CurveWrap.Repeat },
                },
                new() { m_kDataName = "Transform|Speed" },
                new() { m_kDataName = "PosX" },
            ],
        };
        var read = MemoryPackSerializer.Deserialize<RD_Animation_Event_AttachGFX>(MemoryPackSerializer.Serialize(effect))!;
        read.Init();
        // Init picks the member by the word after the bar; PosX has no bar and is refused. At time
        // 1 the last key's 3 counts, although the curve repeats.
        Assert.Equal((3, CurveWrap.Repeat), (read.m_kAnimationData_PosY!.SampleData(1), read.m_kAnimationData_PosY.m_k1DCurveData!.After));
        Assert.Null(read.m_kAnimationData_PosX);
        Assert.Contains("Have Error Name PosX", TakeError());
    }

    /// <summary>
    /// A count comes first, then groups of three that begin with a whole number. Fewer groups than
    /// announced still give the announced length, and -1 here means that the parser returned null.
    /// </summary>
    [Theory]
    [InlineData("2|0,0.5,2|1,1.5,0.5", 2)]
    [InlineData("2|0,0.5,2", 2)]
    [InlineData("1|0,0.5,2|1,1.5,0.5", -1)]             // more than announced
    [InlineData("2|0.5,0.5,2", -1)]
    [InlineData("2|0,1", -1)]
    [InlineData("x|0,1,2", -1)]
    [InlineData("2000000000|0,1,2", -1)]
    public void Speeds_come_as_a_text(string text, int steps) {
        Assert.Equal(steps, RD_Animation_Utils.ParseMultiStepSpeedString(text)?.Length ?? -1);
        if (steps < 0) Assert.Contains(text, TakeError());
    }

    /// <summary>
    /// Each side is 45 degrees wide and owns its lower edge, so 22.5 is TopRight already. The
    /// camera's yaw is subtracted and the result wrapped: 0 - 90 becomes 270, which is Left.
    /// </summary>
    [Theory]
    [InlineData(22.4f, 0, Visible_Toward_Enum.Top)]
    [InlineData(22.5f, 0, Visible_Toward_Enum.TopRight)]
    [InlineData(337.5f, 0, Visible_Toward_Enum.Top)]
    [InlineData(10, 190, Visible_Toward_Enum.Bottom)]
    [InlineData(0, 90, Visible_Toward_Enum.Left)]
    public void A_figure_shows_one_of_eight_sides(float yaw, float camera, Visible_Toward_Enum side) =>
        Assert.Equal(side, RD_VisibleBase.TowardOf(yaw, camera));
}

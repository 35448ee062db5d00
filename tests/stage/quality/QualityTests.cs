/*
 * Checks how a device is graded by its graphics card, how the render level treats picture size and
 * cameras, how render textures are pooled and how profiler samples are counted. The constructor
 * swaps the static JSON loader for one that hands out the table below, so it must run before a
 * QS_DevicesLevel is built; Dispose clears that static again. Some tests also change App.Device or
 * LeastRenderScale, which are static too.
 */
using Client.Base;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.Tests;
using ZkQS;
using ZkQS.Render;

namespace Stage.Tests.Quality;

public sealed class QualityTests : EngineTest {
    /// <summary>
    /// The bounds are compared with the number read from the card's name: 7814 lies above highBound
    /// 7800 and gives grade 3, 52 lies under midBound 7000 and gives 0. For RTX the -1 leaves high
    /// open to lower numbers, so 2060 is 3, and 4060 goes past maxBound 3070 and is 4.
    /// </summary>
    const string Table = """
        { "GPUInfo": [ { "Name": "llvmpipe" }, { "Name": "mali-g", "midBound": 7000, "highBound": 7800 }, { "Name": "RTX", "highBound": -1, "maxBound": 3070 }, { "Name": "UHD", "lowBound": 630 } ] }
        """;

    public QualityTests() {
        SceneLayers.Register();
        QS_LoadJson.LoadStringFromFile = static _ => Table;
    }

    /// <summary>
    /// Both members are static and would outlive this test object, so they are cleared before the
    /// base class tears down the engine.
    /// </summary>
    public override void Dispose() {
        (QS_LoadJson.LoadStringFromFile, QS_DevicesLevel.m_kLog) = (null, null);
        base.Dispose();
    }

    /// <summary>
    /// The eleven digits after UHD don't fit into an int: the text is kept as it is and the grade
    /// is 0. A card that is missing from the table gets 1 and no digits.
    /// </summary>
    [Theory]
    [InlineData("llvmpipe", 0, "0")]
    [InlineData("Mali-G78 MP14", 3, "7814")]            // all digits after the name are one number
    [InlineData("Mali-G52", 0, "52")]
    [InlineData("NVIDIA GeForce RTX 4060", 4, "4060")]
    [InlineData("NVIDIA GeForce RTX 2060", 3, "2060")]
    [InlineData("Intel UHD Graphics 99999999999", 0, "99999999999")]
    [InlineData("Nobody's Card", 1, "")]
    public void A_machine_is_graded_by_the_name_of_its_graphics_card(string name, int grade, string digits) {
        App.Device = App.Device with { GraphicsName = name, MemoryMegabytes = 2100 };
        var device = new QS_DevicesLevel();
        // Tuple elements are evaluated from left to right, so gpuID is read after the grade has
        // been asked for.
        Assert.Equal(((QualityGradeType)grade, digits, false), (device.GetQualityLevel(), device.gpuID, device.IsMemoryVeryLow()));
    }

    [Fact]
    public void Whoever_chooses_a_grade_is_heard_once_and_advice_changes_it_no_more() {
        // An empty name gives None, unlike an unknown name, which gives Low.
        App.Device = App.Device with { GraphicsName = "" };
        var device = new QS_DevicesLevel();
        var heard = new List<int>();
        device.QualityChange += heard.Add;
        Assert.Equal(QualityGradeType.None, device.GetQualityLevel());
        // 7 is no grade and is passed over without an event; 4 is taken and heard. The advice of 1
        // afterwards changes the advised grade alone.
        device.SetHardwareLevel(7);
        device.SetHardwareLevel(4);
        device.SetAdeviceHardwareLevel(1);
        Assert.Equal([4], heard);
        Assert.Equal((QualityGradeType.VeryHigh, QualityGradeType.Low), (device.GetQualityLevel(), device.GetAdviceQualityLevel()));
    }

    [Fact]
    public void Without_a_table_a_machine_is_simple_and_the_log_says_why() {
        // Replaces the constructor's table with JSON that breaks off, before the device below is
        // built.
        QS_LoadJson.LoadStringFromFile = static _ => "{ \"GPUInfo\": [";
        App.Device = App.Device with { GraphicsName = "Any" };
        Assert.Equal(QualityGradeType.Low, new QS_DevicesLevel().GetQualityLevel());
        Assert.Contains("gpu info json error", TakeError());
    }

    [Fact]
    public void The_picture_changes_its_size_within_a_second_and_never_below_the_least() {
        var level = new QS_RenderLevel();
        level.Init();
        try {
            // 0.05 lies under the least scale of 1.5, so the picture stands at 1.5 without a frame
            // being run.
            level.SetTargetRenderScale(0.05f);
            Assert.Equal(1.5f, RenderPipeline.Current.Scale);
            QS_RenderLevel.LeastRenderScale = 0.5f;
            // The request for 3 ends at 2. After three frames the scale must be on its way,
            // neither still at 1.5 nor already there.
            level.SetTargetRenderScale(3);
            App.RunFrames(3);
            level.UpdateRenderScaleInterpolation();
            Assert.InRange(RenderPipeline.Current.Scale, 1.501f, 1.999f);
            // The limit of 200 rounds lets a scale that never arrives fail at the next assertion
            // instead of hanging the run.
            for (int i = 0; i < 200 && RenderPipeline.Current.Scale < 2; i++) { App.RunFrames(1); level.UpdateRenderScaleInterpolation(); }
            Assert.Equal(2, RenderPipeline.Current.Scale);
        } finally {
            // LeastRenderScale is static, so it goes back to 1.5 even if an assertion above
            // throws.
            QS_RenderLevel.LeastRenderScale = 1.5f;
            level.UnInit();
        }
    }

    [Fact]
    public void Scripts_that_end_behind_a_window_leave_the_camera_as_they_found_it() {
        var level = new QS_RenderLevel();
        var eye = new SceneObject("Eye").Add<Camera>();
        // Remembered before the level touches the camera, to compare with what UnInit leaves
        // behind.
        int layers = eye.Layers.Bits;
        level.Init();
        (level.m_kMainCamera, level.m_kUICamera) = (eye, new SceneObject("Panels").Add<Camera>());
        level.HideUnitsExceptPlayer();
        level.CloseMainCamera(true);
        level.ClosePostProcess(false);
        // Sets the same camera again while it is switched off: the level must not take this state
        // for the one to restore.
        level.m_kMainCamera = eye;
        Assert.False(eye.Enabled);
        level.UnInit();
        Assert.Equal((true, true, layers), (eye.Enabled, eye.PostProcessing, eye.Layers.Bits));
    }

    [Fact]
    public void Textures_to_draw_into_are_lent_again_for_a_while() {
        var pool = new QS_RenderLevel_RT();
        var first = pool.NewRenderTexture(0, 0);
        // A size of zero by zero is answered with 512 by 512, which is why the later request for
        // 512 by 512 can get the same texture.
        Assert.Equal((512, 512), (first.Width, first.Height));
        Assert.True(pool.ReturnNewRenderTexture(first, false));
        Assert.False(pool.ReturnNewRenderTexture(first, false));                // else two would get it
        Assert.Same(first, pool.NewRenderTexture(512, 512, 16));
        // The first texture is on loan again here, so this request has to get another one.
        Assert.NotSame(first, pool.NewRenderTexture(512, 512, 40));
        pool.ReturnNewRenderTexture(first, false);
        // Tick is given the time, so no waiting is needed: a returned texture outlives 14 and is
        // destroyed by 16.
        pool.Tick(Time.Real + 14);
        Assert.True(first.Alive());
        pool.Tick(Time.Real + 16);
        Assert.False(first.Alive());
        Assert.False(pool.ReturnNewRenderTexture(null, false));
        pool.UnInit();
    }

    [Fact]
    public void Recorders_take_a_sample_for_each_window() {
        var record = QS_ProfilerRecord.Instance;
        var group = new RecorderGroup();
        group.AddRecorder(1, ProfilerRecordType.Fps, ProfilerIntervalUnit.Frame, 5);
        group.AddRecorder(2, ProfilerRecordType.Temperature, ProfilerIntervalUnit.Frame, 1);
        record.StartRecord("walk", group);
        // Before the first sample the average answers false and -1, while the maximum answers true
        // with double.MinValue, the value it starts from.
        Assert.Equal((false, -1), (record.TryGetRecorderAvg("walk", 1, out double early), early));
        Assert.Equal((true, double.MinValue), (record.TryGetRecorderMax("walk", 1, out double none), none));
        App.RunFrames(1);
        // No engine frame runs between these calls, so it is the calls of Update that count as
        // frames. Twelve of them fill two windows of five, with two left over, and twelve windows
        // of one.
        for (int i = 0; i < 12; i++) record.Update();
        Assert.Equal((2, 12), (group.GetRecorder(1)!.GetTotalTimes(), group.GetRecorder(2)!.GetTotalTimes()));
        Assert.True(record.TryGetRecorderMin("walk", 2, out double cold) && cold == -1);
        record.StopRecord("walk");
        record.Update();
        Assert.Equal(12, group.GetRecorder(2)!.GetTotalTimes());
        // The maximum answered true even without a sample; it answers false now because the whole
        // record is gone.
        record.ClearAllRecords();
        Assert.False(record.TryGetRecorderMax("walk", 1, out _));
    }
}

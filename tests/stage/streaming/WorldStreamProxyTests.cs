/*
 * Drives the static WS_WorldStreamProxy and reads the results from the WorldStreamFacade
 * singleton: the quality that follows from the device grade, the position that a callback
 * supplies, and the view ranges that are stacked for a view index. This state outlives a test, so
 * Dispose resets the callback, stacks, views, hardware level and switches.
 */
using System.Numerics;
using Client.Stage;
using Engine.Tests;
using Vexmoor.GPUDrivenTerrain;
using ZkQS;

namespace Stage.Tests;

public sealed class WorldStreamProxyTests : EngineTest {
    static WorldStreamFacade Facade => WorldStreamFacade.Instance;

    /// <summary>
    /// Index 0 is removed until no view is left, so the loop ends only because RemoveView lowers
    /// NumViews at each call.
    /// </summary>
    public override void Dispose() {
        WS_WorldStreamProxy.CustomTracePosition = null;
        WS_WorldStreamProxy.ClearViewRangeStacks(-1);
        while (Facade.NumViews > 0) WS_WorldStreamProxy.RemoveView(0);
        QS_DevicesLevel.GetInstance().SetHardwareLevel((int)QualityGradeType.High);
        TerrainSwitches.Forget();
        base.Dispose();
    }

    [Theory]
    [InlineData("ATI Technologies Inc.", true)]
    [InlineData("AMD Radeon RX 7600", true)]
    [InlineData("NVIDIA Corporation", false)]
    [InlineData("", false)]
    public void Makers_of_graphics_cards(string name, bool isAmd) => Assert.Equal(isAmd, WS_WorldStreamProxy._matchesAnyGpuToken(name));

    [Fact]
    public void The_device_sets_the_quality() {
        WS_WorldStreamProxy.Init();
        WS_WorldStreamProxy.Init();
        Assert.Equal((2, 1), (Facade.NumViews, Facade.Quality));
        // SetHardwareLevel alone must carry the grade through to the facade, with no further Init.
        foreach (var (grade, quality) in ((int, int)[])[(0, 0), (2, 1), (4, 2)]) {
            QS_DevicesLevel.GetInstance().SetHardwareLevel(grade);
            Assert.Equal(quality, Facade.Quality);
        }
        WS_WorldStreamProxy.SetLOD(-1);                 // there is no such level: the next world would have no objects
        Assert.Equal(2, Facade.Quality);
        WS_WorldStreamProxy.CustomTracePosition = static () => new(1, 2, 3);
        Assert.Equal(new(1, 2, 3), Facade.MainView!.GetViewPosition());
        WS_WorldStreamProxy.CustomTracePosition = static () => new(float.NaN);              // the world stays where it was
        Assert.Equal(new(1, 2, 3), Facade.MainView!.GetViewPosition());
        WS_WorldStreamProxy.CustomTracePosition = static () => throw new InvalidOperationException("nobody is there");
        Assert.Equal(new(1, 2, 3), Facade.MainView!.GetViewPosition());
        Assert.Contains("nobody is there", TakeError());
    }

    [Fact]
    public void Ranges_are_kept_and_come_back() {
        // The position read through the first index is that of the second call: 2, not 1.
        int view = WS_WorldStreamProxy.CreateStaticPointView(1, 0, 0), other = WS_WorldStreamProxy.CreateStaticPointView(2, 0, 0);
        Assert.Equal(new Vector3(2, 0, 0), Facade.GetViewByIndex(view)!.GetViewPosition());
        float First() => Facade.GetViewByIndex(other)!.GetLayerViewRange(0);
        // The first range goes 35 (pushed), 1 (pushed), 9, and the pops give back 1 and then 35. A
        // third pop finds the stack empty. After ClearViewRangeStacks(-1) the stack itself is
        // gone, which gives another message.
        WS_WorldStreamProxy.PushCurViewRange(other);
        WS_WorldStreamProxy.SetViewRange(other, 1, 2, 3, 4, 5);
        WS_WorldStreamProxy.PushCurViewRange(other);
        WS_WorldStreamProxy.SetViewRange(other, 9, 9, 9, 9, 9);
        WS_WorldStreamProxy.PopCurViewRange(other);
        Assert.Equal(1, First());
        WS_WorldStreamProxy.PopCurViewRange(other);
        Assert.Equal(35, First());
        WS_WorldStreamProxy.PopCurViewRange(other);
        Assert.Contains("已经清空", TakeError());
        WS_WorldStreamProxy.ClearViewRangeStacks(-1);
        WS_WorldStreamProxy.PopCurViewRange(other);
        Assert.Contains("不存在viewIndex=1", TakeError());
        // No view has index 7 here, and both calls need only return without throwing.
        WS_WorldStreamProxy.SetViewRange(7, 1, 1, 1, 1, 1);
        WS_WorldStreamProxy.RemoveView(7);
    }
}

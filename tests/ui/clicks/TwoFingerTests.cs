/*
 * Drives two simulated fingers, a mouse and its wheel over a pinch area and over a map whose
 * layers are zoomed through. Touch and Lift run frames themselves, so one call is one step of a
 * gesture. On the map, zooming past the range of a layer calls m_TransitionAction and locks the
 * scale; whoever is told must then call TransitionFinish before the map can be zoomed again. The
 * tests play that part by hand and check places, scales and slider values in between.
 */
using System.Numerics;
using Client.UI;
using Engine;
using Engine.Inputs;
using Engine.Scenes;
using Engine.Tests;
using Engine.UI;

namespace Client.Tests;

/// <summary>Two fingers on an area, and on a map of several layers.</summary>
public sealed class TwoFingerTests : EngineTest {
    readonly Canvas screen;
    readonly List<string> told = [];

    public TwoFingerTests() => screen = Mouse.NewCanvas();

    /// <summary>
    /// Touching again with the same finger ids moves the fingers, so calls in a row without Lift
    /// make one gesture.
    /// </summary>
    static void Touch(float x1, float x2, float y = 300) {
        SimulatedInput.Touch(0, x1, y);
        SimulatedInput.Touch(1, x2, y);
        App.RunFrames(1);
    }

    static void Lift() {
        SimulatedInput.Lift(0);
        SimulatedInput.Lift(1);
        App.RunFrames(2);
    }

    [Fact]
    public void Only_fingers_that_went_down_on_it_pinch_an_area() {
        var area = new SceneObject("area", screen.Transform).Add<CP_UIPinch>();
        (area.Rect.Size, area.Rect.Position) = (new(200), new(400, 300, 0));
        area.OnPinch = (x, y, change) => told.Add($"{x} {y} {change}");
        Touch(380, 420);
        // The fingers go from 40 to 60 apart around 400, which is told as a change of 20. The next
        // step of 0.05 is too small to be told.
        Touch(370, 430);
        Touch(370, 430.05f);
        Lift();
        // The area reaches from 300 to 500, so one finger goes down outside. Moving it in
        // afterwards doesn't make it a pinch.
        Touch(100, 420);
        Touch(380, 420);
        Lift();
        Assert.Equal(["400 300 20"], told);

        var simulator = area.SceneObject.Add<UI_PinchInputSimulator>();
        (simulator.touch1Position, simulator.touch2Position, simulator.enableScaleSimulation, simulator.scaleSpeed) = (new(380, 300), new(420, 300), true, 600);
        simulator.StartSimulation();
        App.RunFrames(4);
        // One entry is left from the fingers above, so more than one means that the simulator has
        // pinched without real touches.
        Assert.True(told.Count > 1);
        simulator.StopSimulation();
        Assert.Equal(0, TouchInputProvider.touchCount);
    }

    SeasonMapInputer NewMap() {
        var map = new SceneObject("map", screen.Transform).Add<UIEmpty>().SceneObject.Add<SeasonMapInputer>();
        ((UIRect)map.Transform).Fill();
        map.m_MapTrans = [.. Enumerable.Range(0, 3).Select(i => Mouse.Plate(map.Transform, 400, 300, 4000, 3000, $"layer {i}"))];
        // Written as "from to region", so "1 2 42" is the way from layer 1 to layer 2 through
        // region 42.
        map.m_TransitionAction = (from, to, region) => told.Add($"{from} {to} {region}");
        return map;
    }

    [Fact]
    public void A_map_is_gone_through_layer_by_layer() {
        var map = NewMap();
        var region = Mouse.Plate(map.m_MapTrans[1]!, 500, 350, 50, 50);
        map.AddLayerSnapRegion(1, region, 42);
        map.SetInitLayer(1);
        map.Init();
        Assert.Equal([false, true, false], map.m_MapTrans.Select(layer => layer!.SceneObject.Active));

        float apart = 40;
        // The left operand is worked out first, so both fingers use the new distance: the first
        // round gives 46, with the fingers at 377 and 423. The limit of 200 keeps a map that never
        // changes layers from hanging the test.
        for (int i = 0; i < 200 && told.Count == 0; i++) Touch(400 - (apart += 6) / 2, 400 + apart / 2);
        Lift();
        Assert.Equal(("1 2 42", true, true), (told.Single(), map.ScaleLocked, map.m_MapTrans[2]!.SceneObject.Active));
        map.SetSlider(0);                               // not while it is between two layers
        // Ends the change: the layer that was left is hidden, and the new one stands in the middle
        // at its starting scale.
        map.TransitionFinish(2);
        Assert.Equal((false, 0.53f), (map.m_MapTrans[1]!.SceneObject.Active, map.m_MapTrans[2]!.LocalScale.X));
        Assert.Equal(default, map.m_MapTrans[2]!.LocalPosition);
        // Moved aside so that the last check can tell that the layer is centred again when it is
        // entered anew.
        map.m_MapTrans[2]!.LocalPosition = new(-900, 0, 0);

        SimulatedInput.MoveMouse(400, 300);
        // Turning the wheel back leads to the layer above, and the region it came through is told
        // again.
        for (int i = 0; i < 5 && told.Count == 1; i++) { SimulatedInput.TurnWheel(-1); App.RunFrames(1); }
        Assert.Equal("2 1 42", told[^1]);
        map.TransitionFinish(1);
        // Goes to the region and on into the next layer by itself, with no finger or wheel.
        map.SnapToTransform(1, region);
        App.RunFrames(100);
        Assert.Equal(("1 2 42", default), (told[^1], map.m_MapTrans[2]!.LocalPosition));
    }

    [Fact]
    public void A_layer_is_pulled_up_to_its_edge_and_the_slider_stands_where_it_is() {
        var map = NewMap();
        var slider = new List<float>();
        map.m_TransformScaleChangeAction = (_, value) => slider.Add(value);
        map.SetInitLayer(1);
        map.Init();
        App.RunFrames(1);
        Mouse.Press(100, 300);
        // Pulls far more to the right than the layer can go, back and forth, so that it is held
        // beyond its edge when the button is let go.
        for (int i = 0; i < 10; i++) { Mouse.Move(700, 300); Mouse.Move(100, 300); Mouse.Move(750, 300); }
        Mouse.Release();
        App.RunFrames(200);
        var layer = map.m_MapTrans[1]!;
        // Half of what the scaled layer is wider than the screen. Further out, a gap would show
        // beside it.
        float most = (layer.Size.X * layer.LocalScale.X - ((UIRect)screen.Transform).Size.X) / 2;
        Assert.InRange(layer.LocalPosition.X, most - 1, most + 0.1f);
        map.SetSlider(0.5f);
        // Values that are no number must be ignored, or the scale and place would be spoilt from
        // then on.
        map.SetSlider(float.NaN);
        map.SetTargetPos(float.NaN, 0);
        // Turned forth and back by the same amount, so the two cancel out.
        SimulatedInput.TurnWheel(3);                    // over the map
        SimulatedInput.TurnWheel(-3);
        var window = Mouse.Plate(Mouse.NewCanvas(9).Transform, 400, 300, 200, 200);
        SimulatedInput.MoveMouse(400, 300);
        App.RunFrames(1);
        // A window in front of the map takes the wheel. If it reached the map, the slider would
        // not end at 0.5.
        SimulatedInput.TurnWheel(3);                    // over a window before it
        App.RunFrames(1);
        window.SceneObject.DestroyNow();
        App.RunFrames(200);
        Assert.InRange(layer.LocalScale.X, 0.74f, 0.75f);
        Assert.Equal(0.5f, slider[^1], 0.01f);
    }
}

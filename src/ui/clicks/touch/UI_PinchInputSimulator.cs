/*
 * Moves two made-up touch points from frame to frame and hands them to TouchInputProvider, as long
 * as the simulation is on and a pinch target is alive. Velocities shift each point by itself, and
 * the scale option then pushes both along the line between them. OnGui draws the same two
 * positions over the screen and asks the target whether each lies on it. Positions are counted
 * from the bottom of the screen, so whatever is drawn turns Y over first.
 */
using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>Plays two fingers for a <see cref="CP_UIPinch"/> where there is no glass to touch, and shows where they are.</summary>
public sealed partial class UI_PinchInputSimulator : Component {
    static readonly Colour yellow = new(1, 0.92156863f, 0.015686275f);

    /// <summary>None: the one on its object.</summary>
    [Stored] public CP_UIPinch? TargetPinch;
    /// <summary>The fingers are there.</summary>
    [Stored] public bool enableSimulation {
        get;
        set {
            // Only the step from on to off clears the touches; setting false twice does nothing
            // more.
            if (field && !value) TouchInputProvider.ClearSimulatedTouches();
            field = value;
        }
    }
    /// <summary>Pixels, and pixels a second.</summary>
    [Stored] public Vector2 touch1Position = new(400, 500), touch1Velocity, touch2Position = new(600, 500), touch2Velocity;
    /// <summary>The fingers go apart, or together, by so many pixels a second.</summary>
    [Stored] public bool enableScaleSimulation;
    [Stored] public float scaleSpeed = 50;
    /// <summary>
    /// True moves the fingers apart, false together.
    /// </summary>
    [Stored] public bool scaleDirection = true;
    [Stored] public bool showGraphics = true;
    [Stored] public float pointSize = 40;
    [Stored] public Colour touch1Color = new(1, 0, 0), touch2Color = new(0, 0, 1), lineColor = yellow;
    [Stored] public bool showCoordinates = true, showDistance = true;

    double lastUpdateTime;

    /// <summary>The fingers are there.</summary>
    public void StartSimulation() => enableSimulation = true;

    /// <summary>The fingers are gone.</summary>
    public void StopSimulation() => enableSimulation = false;

    protected override void OnCreated() {
        // A living target set by hand is kept; otherwise the object itself is searched. With none,
        // OnUpdate sends no touches.
        if (!TargetPinch.Alive()) TargetPinch = SceneObject.Get<CP_UIPinch>();
        if (TargetPinch == null) Log.Warning("[UI_PinchInputSimulator] 未找到UI_ImagePinchZoom组件，请手动指定或添加到同一SceneNode上", this);
    }

    protected override void OnStart() => lastUpdateTime = Time.Game;

    protected override void OnUpdate() {
        if (!enableSimulation || !TargetPinch.Alive()) return;
        float delta = (float)(Time.Game - lastUpdateTime);
        lastUpdateTime = Time.Game;
        touch1Position += touch1Velocity * delta;
        touch2Position += touch2Velocity * delta;
        if (enableScaleSimulation) {
            // Each finger takes half of the change, in opposite directions, so the gap itself
            // changes by scaleSpeed: at 50 and a frame of 0.02 s each moves 0.5 pixels and the gap
            // grows by 1.
            var way = (touch2Position - touch1Position).Normalized() * (scaleSpeed * delta * (scaleDirection ? 0.5f : -0.5f));
            (touch1Position, touch2Position) = (touch1Position - way, touch2Position + way);
        }
        TouchInputProvider.SetSimulatedTouches(touch1Position, touch2Position);
    }

    /// <summary>
    /// The flag stays on, so updates send the touches again once the component is enabled.
    /// </summary>
    protected override void OnDisabled() { if (enableSimulation) TouchInputProvider.ClearSimulatedTouches(); }

    // ---- what is seen of it, counted from the top ----

    protected override void OnGui() {
        if (!showGraphics || !enableSimulation) return;
        ShowPoint(touch1Position, touch1Color, "触摸点1");
        ShowPoint(touch2Position, touch2Color, "触摸点2");
        ShowLine();
    }

    /// <summary>
    /// With a screen 1080 high, a touch at Y 500 is drawn at 580; at size 40 its name is centred at
    /// 545, its coordinates at 615 and the range verdict at 634.
    /// </summary>
    void ShowPoint(Vector2 at, Colour colour, string name) {
        float x = at.X, y = Screen.Height - at.Y;
        Square(x, y, pointSize, colour with { A = 0.3f });
        Square(x, y, pointSize / 2, colour);
        Text(x, y - pointSize / 2 - 15, 120, 14, colour, name);
        if (showCoordinates) Text(x, y + pointSize / 2 + 15, 120, 14, colour, $"({at.X:F0}, {at.Y:F0})");
        if (!TargetPinch.Alive()) return;
        bool isOn = TargetPinch.IsTouchOnRectTransform(at);
        Text(x, y + pointSize / 2 + 34, 120, 11, isOn ? new(0, 1, 0) : new(0.5f, 0.5f, 0.5f), isOn ? "✓ 在范围内" : "✗ 不在范围内");
    }

    void ShowLine() {
        float length = Vector2.Distance(touch1Position, touch2Position);
        // About one square every 3 pixels; being 4 wide, they overlap into a line. A gap of 200
        // gives 66 steps and 67 squares. The minimum of 20 also keeps the division below from
        // meeting zero.
        int count = Math.Max(20, (int)length / 3);
        for (int i = 0; i <= count; i++) {
            var at = Vector2.Lerp(touch1Position, touch2Position, (float)i / count);
            Square(at.X, Screen.Height - at.Y, 4, lineColor with { A = 0.6f });
        }
        if (!showDistance) return;
        var middle = (touch1Position + touch2Position) / 2;
        Gui.Colour = Colour.Black;
        Gui.Picture(new(middle.X - 70, Screen.Height - middle.Y - 12, 140, 24), Asset.BuiltIn<Texture2D>("White")!);
        Text(middle.X, Screen.Height - middle.Y, 140, 12, lineColor, $"距离: {length:F1}px");
    }

    static void Square(float x, float y, float edge, Colour colour) {
        Gui.Colour = colour;
        Gui.Picture(new(x - edge / 2, y - edge / 2, edge, edge), Asset.BuiltIn<Texture2D>("White")!);
        Gui.Colour = Colour.White;
    }

    static void Text(float x, float y, float width, float size, Colour colour, string text) {
        // The tint may still be black from the plate behind the distance; white lets the style's
        // own colour show.
        Gui.Colour = Colour.White;
        var style = new GuiStyle(GuiStyle.Label) {
            FontSize = size, Bold = true, Align = Align.MiddleCentre, Normal = new() { Text = colour }, Hovered = new() { Text = colour }
        };
        Gui.Label(new Rect(x - width / 2, y - 10, width, 20), text, style);
    }
}

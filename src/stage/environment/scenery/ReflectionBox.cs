using System.Numerics;
using Engine.Graphics;

namespace Client.Stage;

/// <summary>The room that a renderer mirrors, as a box round its middle.</summary>
static class ReflectionBox {
    static readonly ValueName min = "_BoxMin", max = "_BoxMax", position = "_BoxPosition";

    public static void Send(Renderer renderer, Vector3 size) {
        var middle = renderer.Bounds.Centre;
        renderer.Values.SetVector(min, new(middle - size / 2, 0));
        renderer.Values.SetVector(max, new(middle + size / 2, 0));
        renderer.Values.SetVector(position, new(middle, 0));
    }
}

/*
 * On enabling, hands the mesh renderer of its object a small texture made from both gradients, a
 * box for reflections and a fixed sorting order. The texture is made at the first need, kept
 * through later enablings and destroyed with the component.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>Gives a water surface its two ramps of colours, and the box in which it lies.</summary>
public sealed partial class RD_WaterColor : Component {
    const int GradientSize = 16, Order = -16380;
    const float BoxFactor = 300;

    static readonly ValueName rampName = "_WaterRampTexture";

    [Stored] public Gradient WaterGradient01 = new(), WaterGradient02 = new();
    [Stored] public Vector3 waterBoxSize;

    Texture2D? m_kRampTexture;

    protected override void OnEnabled() {
        if (SceneObject.Get<MeshRenderer>() is not { } renderer) return;
        renderer.Values.SetTexture(rampName, Ramp());
        // A box size of 0 and a scale of 1 give 300 a side, so 150 each way from the middle.
        ReflectionBox.Send(renderer, (waterBoxSize + Transform.LocalScale) * BoxFactor);
        renderer.SortingOrder = Order;
    }

    protected override void OnDestroyed() => m_kRampTexture?.DestroyNow();

    Texture2D Ramp() {
        // While the texture lives, changed gradients are not read again.
        if (m_kRampTexture.Alive()) return m_kRampTexture;
        m_kRampTexture = new(GradientSize, 2, TextureFormat.Rgba8) { Name = "Water", Wrap = TextureWrap.Clamp };
        for (int i = 0; i < GradientSize; i++) {
            // Runs from 0 to 1 with both ends included: pixel 3 reads the gradient at 0.2, pixel
            // 15 at 1.
            float at = i / (GradientSize - 1f);
            m_kRampTexture.SetPixel(i, 0, WaterGradient01.At(at));
            m_kRampTexture.SetPixel(i, 1, WaterGradient02.At(at));
        }
        m_kRampTexture.Upload();
        return m_kRampTexture;
    }
}

/*
 * Checks that the outline feature of the pipeline is active only while the registry has a renderer
 * to outline. The constructor puts a switched-off feature into the current pipeline, and the test
 * then registers and loses renderers and watches its Active flag.
 */
using Client.Base;
using Client.Stage;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.Tests;
using Vexmoor;

namespace Stage.Tests.Render;

/// <summary>Outlines are drawn while somebody has one, however he comes to lose it.</summary>
public sealed class OutlineTests : EngineTest {
    readonly AuraUV2OutlineRenderFeature outline;

    public OutlineTests() {
        SceneLayers.Register();
        // The mask lets through layer 11, the one Make gives its objects. Event begins as 100 and
        // has become 150 when the test reads it.
        outline = new() { Active = false, settings = { Event = 100, filterSettings = { LayerMask = 1 << 11 } } };
        RenderPipeline.Current = new() { Paths = [new() { Features = [outline] }] };
    }

    static (RD_Renderer Owner, MeshRenderer Shown) Make() {
        var o = new SceneObject("Somebody") { Layer = 11 };
        return (o.Add<RD_Renderer>(), o.Add<MeshRenderer>());
    }

    [Fact]
    public void It_goes_with_the_last_one() {
        var registry = OutlineRendererRegistry.Instance;
        var (a, b, stranger) = (Make(), Make(), Make());
        Assert.Equal(150, outline.settings.Event);
        // Taking out a renderer that was never registered must leave everything as it is.
        registry.Unregister(stranger.Shown);
        registry.Register(a.Owner, a.Shown);
        // Registered twice, yet a single Unregister has to be enough, or the list wouldn't be
        // empty at the end.
        registry.Register(a.Owner, a.Shown);
        registry.Register(b.Owner, b.Shown);
        Assert.True(outline.Active);
        a.Shown.SceneObject.Layer = 13;                 // hidden meanwhile
        registry.Unregister(a.Shown);
        Assert.True(outline.Active);
        // Destroyed without Unregister, so the registry must drop it by itself.
        b.Shown.SceneObject.DestroyNow();
        Assert.Empty(registry.GetRendererOwners());
        Assert.False(outline.Active);
    }
}

using System.Numerics;
using Client.Base;
using Engine.Graphics;

namespace Client.Stage;

/// <summary>For features that draw parts of the world by themselves.</summary>
static class WorldViews {
    /// <summary>Where the player is, as the main view of the world follows him. None without a view.</summary>
    public static Func<Vector3>? PlayerPlace { get; set; }

    /// <summary>False for cameras that only see the interface or models before it: nothing of the world has a place in their pictures.</summary>
    public static bool SeesWorld(this RenderView view) => (view.Camera.Layers.Bits & UT_Layer.MASK_DEFAULT) != 0;
}

using System.Numerics;
using Client.Stage;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.Tests;
using Client.Base;

namespace Stage.Tests.Render;

public sealed class RoleShadowTests : EngineTest {
    /// <summary>
    /// The scene layers are registered before each test, as xUnit makes a new instance for each.
    /// </summary>
    public RoleShadowTests() => SceneLayers.Register();

    sealed class Somebody(Transform? place, float alpha) : IRoleShadowObject {
        /// <summary>
        /// Neither a place nor the -1 that means none, so it shows if the manager has told nothing
        /// yet.
        /// </summary>
        public int Index = -2;
        public Vector3 ShadowPosition() => place!.Position;
        public Vector3 ShadowScale() => Vector3.One;
        public Vector3 ShadowEularAngles() => default;
        public Quaternion ShadowRotation() => Quaternion.Identity;
        public float ShadowAlpha() => alpha;
        public Transform? GetShadowTransform() => place;
        public void SetShadowIndex(int index) => Index = index;
    }

    static Somebody Stand(float x, float alpha = 1, int layer = 0) {
        var node = new SceneObject("Somebody") { Layer = layer, Transform = { Position = new(x, 0, 0), LocalScale = new(2, 4, 1) } };
        return new(node.Transform, alpha);
    }

    [Fact]
    public void Places_stay_without_gaps_and_tell_where_each_shadow_lies() {
        var (a, b, c) = (Stand(1, 0.1f), Stand(2, 0.2f), Stand(3, 0.3f));
        // Places are given in order. One who is in already and one without a transform both get
        // -1.
        Assert.Equal((0, 1, 2, -1, -1), (RoleShadowManager.AddTransform(a), RoleShadowManager.AddTransform(b), RoleShadowManager.AddTransform(c),
            RoleShadowManager.AddTransform(a), RoleShadowManager.AddTransform(new Somebody(null, 1))));
        RoleShadowManager.RemoveTransform(a);
        // The last one, c, moves from place 2 into the gap at 0, and b keeps its own. Each is told
        // its new index, a too.
        Assert.Equal((-1, 1, 0), (a.Index, b.Index, c.Index));
        RoleShadowManager.Instance.ScheduleCollect();
        var data = RoleShadowManager.Instance.GetRenderData();
        Assert.Equal(2, data.Length);
        // Place 0 now describes c: its position with the alpha as fourth number, then the scale of
        // its node, where the third number is 2 although the node has 1 there.
        Assert.Equal((new Vector4(3, 0, 0, 0.3f), new Vector4(2, 4, 2, 0)), (data[0].position, data[0].scale));
    }

    [Fact]
    public void Hidden_layers_give_their_places_back_and_get_new_ones() {
        var (near, far) = (Stand(1), Stand(2, layer: 9));
        RoleShadowManager.AddTransform(near);
        RoleShadowManager.AddTransform(far);
        // Only layer 9 is left in the mask, so near loses its place and far moves up to 0.
        RoleShadowManager.Instance.EnableLayerMask(1 << 9);
        Assert.Equal((-1, 0), (near.Index, far.Index));
        RoleShadowManager.Instance.EnableLayerMask(~0);
        // Which of the two comes first is left open: 0 and 1 add up to 1 either way.
        Assert.Equal(1, near.Index + far.Index);
    }

    /// <summary>What casts a shadow may lie on another layer than the shadow's own object.</summary>
    [Fact]
    public void Whoever_is_left_out_of_the_picture_has_no_shadow_in_it() {
        var figure = new SceneObject("Figure").Add<RD_VisibleBase>();
        var body = new SceneObject("Body", figure.Transform) { Layer = UT_Layer.ID_ROLE };
        (figure.m_kRenderer = body.Add<RD_Renderer>()).m_kRenderer = body.Add<MeshRenderer>();
        new SceneObject("Shadow", figure.Transform).Add<MeshRenderer>();
        figure.OnGetFromPool();
        int Shadows() => RoleShadowManager.Instance.GetOrderedShadowList().Count;
        Assert.Equal(1, Shadows());
        // The body's layer is masked out, while the shadow object lies on another one that is
        // still in the mask.
        RoleShadowManager.Instance.EnableLayerMask(~(1 << UT_Layer.ID_ROLE));
        Assert.Equal(0, Shadows());
        figure.SetDefaultRenderLayer(UT_Layer.ID_PLAYER);
        Assert.Equal(1, Shadows());
    }

    [Fact]
    public void A_figure_can_leave_the_shadows_of_all_for_one_of_its_own() {
        var figure = new SceneObject("Figure").Add<RD_VisibleBase>();
        var own = new SceneObject("Shadow", figure.Transform).Add<MeshRenderer>();
        own.Material = new(Shader.Find("Standard"));
        figure.OnGetFromPool();
        Assert.Equal((false, 1), (own.Enabled, RoleShadowManager.Instance.GetOrderedShadowList().Count));
        figure.m_bSupportInstShadow = false;
        figure.SetRenderColor(1, 1, 1, 0.5f);
        // The shared list is empty, the figure's own renderer is on, and the alpha reaches that
        // renderer's material.
        Assert.Equal((true, 0, 0.5f), (own.Enabled, RoleShadowManager.Instance.GetOrderedShadowList().Count, own.Material!.GetColour("_BaseColor").A));
        figure.SceneObject.DestroyNow();
        RoleShadowManager.Instance.EnableLayerMask(~0); // asks all who are left
    }

    [Fact]
    public void Who_found_no_place_gets_one_that_becomes_free() {
        // One more than the 512 places there are, so the last one gets -1 and has to wait.
        var all = Enumerable.Range(0, 513).Select(i => Stand(i)).ToList();
        Assert.Equal(-1, all.ConvertAll(RoleShadowManager.AddTransform)[^1]);
        RoleShadowManager.RemoveTransform(all[7]);
        // The holder of the last place fills the gap at 7, which frees 511 for the one who waited.
        Assert.Equal(511, all[512].Index);
    }
}

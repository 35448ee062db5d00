/*
 * Checks which CP_ColliderBase a collider belongs to, how its colliders and its unit number are
 * managed, and how CP_ObjectCollider bends a step that meets a wall. Mover and Touch serve the
 * contact tests: Mover opens the detection, and Touch hands a contact straight to the receiver, so
 * that no physics step is needed. One test runs the real physics instead. Dispose switches the
 * static Physics.AutoStep off, so that it doesn't reach the next test.
 */
using System.Numerics;
using Client.Base;
using Client.Stage;
using Engine;
using Engine.Collisions;
using Engine.Scenes;
using Engine.Tests;
using Game.Collider;

namespace Client.Tests.Stage;

public sealed class ColliderTests : EngineTest {
    public ColliderTests() => SceneLayers.Register();

    public override void Dispose() {
        Physics.AutoStep = false;
        base.Dispose();
    }

    [Fact]
    public void A_collider_knows_whose_it_is() {
        var rider = new SceneObject("Rider");
        var owner = rider.Add<CP_ColliderBase>();
        var body = new SceneObject("Body", rider.Transform);
        // The collider hangs three levels below the rider, under a mount and a seat, and must
        // still be traced to the rider.
        var seated = new SceneObject("Hit", new SceneObject("x DSeat", new SceneObject("Mount", rider.Transform).Transform).Transform).Add<SphereCollider>();
        Assert.Equal(owner, CP_ColliderBase.GetColliderBase(body.Add<SphereCollider>()));
        Assert.Equal(owner, CP_ColliderBase.GetColliderBase(seated));
        Assert.Null(CP_ColliderBase.GetColliderBase(new SceneObject("Alone").Add<SphereCollider>()));
        var free = new SceneObject("Free").Add<CP_ColliderBase>();
        Assert.Equal(free, CP_ColliderBase.GetColliderBase(free.SceneObject.Add<SphereCollider>()));
        // This object hangs under the rider too but has a component of its own, which goes before
        // the rider's.
        var simple = new SceneObject("Unit_Simple 3", rider.Transform);
        var own = simple.Add<CP_ColliderBase>();
        Assert.Equal(own, CP_ColliderBase.GetColliderBase(simple.Add<SphereCollider>()));
    }

    [Fact]
    public void Colliders_go_by_layers_and_the_unit_goes_with_its_number() {
        var figure = new SceneObject("Figure");
        var hand = new SceneObject("Hand", figure.Transform) { Layer = 9 }.Add<SphereCollider>();
        var foot = new SceneObject("Foot", figure.Transform) { Layer = 8 }.Add<SphereCollider>();
        var owner = figure.Add<CP_ColliderBase>();
        owner.m_kSelfCollider = figure.Add<CapsuleCollider>();
        // The last argument is a layer mask: bit 8 switches the foot off, while the hand on layer
        // 9 stays on. The 7 is the number under which RD_Utils finds the unit, and the first true
        // makes it the local player.
        owner.Build(7, 1, true, false, 1 << 8);
        Assert.Equal(
            (true, false, figure.Transform, figure.Transform),
            (hand.Enabled, foot.Enabled, RD_Utils.GetUnitInfo(7).kTransform, RD_Utils.GetLocalPlayerTrans()));
        owner.SetColliderEnable(1 << 9, false);
        owner.SetColliderEnable(1 << 8, true);
        Assert.Equal((false, true), (hand.Enabled, foot.Enabled));
        // Sizes come in hundredths: 180 and 40 become 1.8 and 0.4, and the centre goes to half the
        // height, 0.9, so that the capsule stands on its origin. The call also switches the foot
        // off again and leaves the self collider on.
        owner.SetSelfColliderSize(180, 40);
        var self = owner.m_kSelfCollider;
        Assert.Equal((1.8f, 0.4f, 0.9f, false, true), (self.Height, self.Radius, self.Centre.Y, foot.Enabled, self.Enabled));
        // Building again with another number has to drop the old one, or 7 would still lead to
        // this figure.
        owner.Build(8, 1, false, false, 0);
        Assert.Null(RD_Utils.GetUnitInfo(7).kTransform);
        owner.Release();
        Assert.Null(RD_Utils.GetUnitInfo(8).kTransform);

        var next = new SceneObject("Next").Add<CP_ColliderBase>();
        // Two owners take the number 9 in turn. The first is destroyed but torn down later, after
        // the second has registered, and this late end must not remove the newcomer's entry.
        owner.Build(9, 1, false, false, 0);
        figure.Destroy();                               // goes at the end of the frame
        next.Build(9, 1, false, false, 0);
        App.RunFrames(2);
        Assert.Equal(next.Transform, RD_Utils.GetUnitInfo(9).kTransform);
    }

    static CP_ObjectCollider Mover() {
        var mover = new SceneObject("Mover").Add<CP_ObjectCollider>();
        mover.OpenPhysicDetect(true);
        return mover;
    }

    /// <summary>
    /// A call without a collider makes a new wall, so two such calls are contacts with two
    /// different walls.
    /// </summary>
    static void Touch(
        CP_ObjectCollider mover, Vector3 normal, Vector3 impulse = default, ContactPhase phase = ContactPhase.Begin, Collider? other = null) {
        other ??= new SceneObject("Wall").Add<BoxCollider>();
        ((IContactReceiver)mover).OnContact(new() { Phase = phase, Other = other, Normal = normal, Impulse = impulse });
    }

    [Fact]
    public void A_step_into_a_wall_slides_along_it_or_ends_in_a_corner() {
        var mover = Mover();
        // Without a contact the answer is false and the step comes back unchanged.
        Assert.False(mover.GetCollisionOffset2D(2, 3, 1, out float x, out float z));
        Assert.Equal((2, 3), (x, z));
        // The normal points from the wall to the mover, so this wall stands ahead on z. Of the
        // direction (1, 0, 1) the z part is lost and x remains.
        Touch(mover, -Vector3.UnitZ);
        Assert.Equal(Vector3.UnitX, mover.GetAfterCollisionDir(new(1, 0, 1)));
        Assert.True(mover.GetCollisionOffset2D(0, 2, 1, out x, out z));
        // x must match exactly, while z is allowed a rounding error.
        Assert.Equal((0, -0.088f), (x, z), (a, b) => a.x == b.x && MathF.Abs(a.z - b.z) < 1e-5f);
        // The second wall blocks x as well, which was the way left by the first, so nothing
        // remains.
        Touch(mover, -Vector3.UnitX);
        Assert.Equal(Vector3.Zero, mover.GetAfterCollisionDir(new(1, 0, 1)));
    }

    [Fact]
    public void Somebody_who_is_moved_against_a_wall_feels_it_until_it_is_gone() {
        var wall = new SceneObject("Wall");
        // The wall is 1 thick, so its face is at z 1.5 and a ball of radius 0.5 touches it at z 1.
        wall.Transform.Position = new(0, 0, 2);
        wall.Add<BoxCollider>().Size = new(6, 4, 1);
        var body = new SceneObject("Mover").Add<SphereCollider>();
        body.Radius = 0.5f;
        var mover = body.SceneObject.Add<CP_ObjectCollider>();
        mover.OpenPhysicDetect(true);
        bool hasMet = false;
        // Unhindered, 120 steps would lead to x 1.2 and z 6, far behind the wall. The wall reaches
        // to x 3, so the mover can't slide past its end.
        for (int i = 0; i < 120; i++) {
            hasMet |= mover.GetCollisionOffset2D(0.01f, 0.05f, 0.1f, out float x, out float z);
            mover.Transform.Position += new Vector3(x, 0, z);
            App.RunFrames(1, 0.02f);
        }
        Assert.True(hasMet);
        Assert.InRange(mover.Transform.Position.Z, 0.5f, 1.2f);
        Assert.True(mover.Transform.Position.X > 0.5f);
        wall.Destroy();
        // Destroyed objects go at the end of a frame, so frames must run before the contact can be
        // forgotten.
        App.RunFrames(3, 0.02f);
        Assert.False(mover.CheckCollision());
    }

    [Fact]
    public void Who_closes_the_detection_lets_all_forget_their_walls() {
        CP_ObjectCollider one = Mover(), other = Mover();
        Touch(other, Vector3.UnitX);
        Assert.True(other.CheckCollision());
        // Closing the detection on one mover also clears the contacts of the other and stops the
        // automatic physics step.
        one.OpenPhysicDetect(false);
        Assert.False(other.CheckCollision() || Physics.AutoStep);
    }
}

/*
 * Runs the rigid body simulation on small scenes and checks where things end up, who is told of
 * contacts and which values are refused. Thing puts up a collider without a body and Body one with
 * it; Step then advances Physics by 0.02 s at a time, so 50 steps are one second. The tests of
 * triggers and of AutoStep go through App.RunFrames instead. A plain box or sphere is 1 m high
 * with its place at its centre, hence 0.5 for one that rests on ground at 0. Ears write down the
 * callbacks they get.
 */
using System.Numerics;
using Engine.Collisions;
using Engine.Scenes;

namespace Engine.Tests;

public sealed class BodyTests : CollisionTest {
    sealed class Ears : Component, IContactReceiver, ITriggerReceiver {
        public readonly List<Contact> Contacts = [];
        public readonly List<string> Triggers = [];
        public Action? Then;
        /// <summary>
        /// Recorded before Then runs, so the entry is there even if Then destroys one of the two.
        /// </summary>
        public void OnContact(Contact contact) { Contacts.Add(contact); Then?.Invoke(); }
        public void OnTrigger(Collider own, Collider other, bool entered) => Triggers.Add($"{(entered ? "in" : "out")} {other.GetType().Name}");
    }

    [Fact]
    public void Bodies_come_to_rest_on_solids_and_surfaces() {
        Thing<BoxCollider>(new(0, -0.5f, 0), b => b.Size = new(30, 1, 30));
        Thing<MeshCollider>(new(100, 0, 0), m => m.Mesh = Field(30, (_, _) => 0));
        var all = new List<(Transform Thing, float Height, Vector3 Place)>();
        foreach (int x in (int[])[0, 100]) {
            // Takes the height to fall from and the height of the centre at rest, and keeps the
            // starting place so that sideways drift shows as well.
            void Drop<T>(float dx, float height, float rests, Action<T>? set = null) where T : Collider, new() {
                var place = new Vector3(x + dx, height, 0.5f);
                var body = Body(place, set);
                // Upright it rests at 1, half its height; free to turn, it could tip over.
                if (typeof(T) == typeof(CapsuleCollider)) body.Frozen = BodyAxes.Turns;
                all.Add((body.Transform, rests, place));
            }
            // After 40 m things arrive at about 28 m/s, which is 0.56 m in a single step.
            Drop<SphereCollider>(-9, 40, 0.5f);
            Drop<SphereCollider>(-6, 40, 0.05f, s => s.Radius = 0.05f);            // passes its own size many times in a step
            Drop<CapsuleCollider>(-3, 2, 1);
            Drop<BoxCollider>(0, 1, 0.5f);
            Drop<BoxCollider>(0, 2.2f, 1.5f);
            Drop<BoxCollider>(6, 40, 0.1f, b => b.Size = new(2, 0.2f, 2));
        }
        Step(250);
        foreach (var (thing, height, place) in all) {
            Assert.Equal(height, thing.Position.Y, 0.02f);
            Assert.True(Vector2.Distance(new(thing.Position.X, thing.Position.Z), new(place.X, place.Z)) < 0.05f, $"from {place} to {thing.Position}");
        }
        Assert.Equal(0, LeastAllocated(() => Step(5)));
    }

    [Fact]
    public void A_column_of_ten_stands_until_somebody_pushes_it() {
        Thing<BoxCollider>(new(0, -0.5f, 0), b => b.Size = new(60, 1, 60));
        // The columns start differently: at x = 0 the boxes touch and are aligned, at 10 and 20
        // they have gaps of 2 and 4 cm and are turned by 5 and 10 degrees from one to the next.
        var columns = new[] { 0, 10, 20 }.Select(x => Enumerable.Range(0, 10)
            .Select(i => Body<BoxCollider>(new(x, 0.5f + i * (1 + x * 0.002f), 0), b => b.Transform.EulerAngles = new(0, i * x * 0.5f, 0)))
            .ToList()).ToList();
        Step(500);
        var before = columns.Select(static c => c[^1].Transform.Position).ToList();
        // Compared exactly below: after ten seconds to settle, a whole minute may not shift the
        // top boxes by the least bit.
        Step(3000);
        Assert.Equal(before, columns.Select(static c => c[^1].Transform.Position));
        Assert.All(columns, c => Assert.Equal(9.5f, c[^1].Transform.Position.Y, 0.1f));
        columns[0][0].SceneObject.DestroyNow();         // pulled away below the others
        columns[1][9].Velocity = new(0, 0, 3);
        // Flies level at 9, where the ninth and tenth box meet, and needs about half a second for
        // the 4 m to the column.
        var ball = Body<SphereCollider>(new(20, 9, -5));
        (ball.Mass, ball.UseGravity, ball.Velocity) = (5, false, new(0, 0, 8));
        Step(150);
        Assert.True(columns[0][9].Transform.Position.Y < 8.8f);
        Assert.All(columns.Skip(1), static c => Assert.True(c[9].Transform.Position.Y < 9));
    }

    [Fact]
    public void Things_go_along_with_what_carries_them_however_slowly() {
        var lift = Body<BoxCollider>(default, b => b.Size = new(6, 1, 6));
        lift.IsKinematic = true;
        var box = Body<BoxCollider>(new(0, 1, 0));
        var upper = Body<BoxCollider>(new(0, 2, 0));
        Step(100);
        for (int i = 0; i < 1000; i++) {
            // Only 0.4 mm sideways and 0.2 mm up in a step, but 1000 steps make 0.4 and 0.2 m,
            // which both boxes must have shared.
            lift.Transform.Position += new Vector3(0.02f, 0.01f, 0) * 0.02f;
            Step(1);
        }
        Assert.Equal(0.4f, box.Transform.Position.X, 0.04f);
        Assert.Equal(0.4f, upper.Transform.Position.X, 0.06f);
        Assert.Equal(1.2f, box.Transform.Position.Y, 0.02f);
    }

    [Fact]
    public void A_ball_rolls_over_a_plain_without_stumbling() {
        // Flat, but made of triangles: the ball crosses their edges all the way and must not catch
        // on one.
        Thing<MeshCollider>(default, m => m.Mesh = Field(60, (_, _) => 0));
        var ball = Body<SphereCollider>(new(-25, 0.5f, 0.3f));
        ball.Velocity = new(6, 0, 0.5f);
        float highest = 0;
        for (int i = 0; i < 300; i++) { Step(1); highest = Math.Max(highest, ball.Transform.Position.Y); }
        Assert.True(highest < 0.505f, $"hopped to {highest}");
        Assert.True(ball.Transform.Position.X > -5, $"came to {ball.Transform.Position}");
        // The ball may slow down but not turn: the way covered keeps the ratio of the starting
        // velocity, 0.5 / 6.
        Assert.Equal(1 / 12f, (ball.Transform.Position.Z - 0.3f) / (ball.Transform.Position.X + 25), 0.01f);
    }

    [Fact]
    public void Drag_gravity_and_frozen_axes_count_from_the_next_step() {
        var body = Body<SphereCollider>(default);
        Step(50);
        Assert.Equal(-9.81f, body.Velocity.Y, 0.01f);
        // The tolerance covers both the exact fall of 4.905 m and the 5.003 m that come of adding
        // up 50 steps at their new speeds.
        Assert.Equal(-5, body.Transform.Position.Y, 0.15f);
        (body.UseGravity, body.Velocity) = (false, new(3, 2, 1));
        body.Frozen = BodyAxes.MoveY | BodyAxes.Turns;
        float height = body.Transform.Position.Y;
        Step(50);
        Assert.Equal(height, body.Transform.Position.Y);
        Assert.Equal(3, body.Transform.Position.X, 0.001f);
        body.LinearDrag = 1;
        Step(50);
        // Drag works in proportion to the speed, so 1 for one second leaves e^-1 of it: 3 becomes
        // about 1.1.
        Assert.Equal(3 * MathF.Exp(-1), body.Velocity.X, 0.05f);
        // Whoever sets the transform puts the body there; it keeps its velocity.
        body.LinearDrag = 0;
        float speed = body.Velocity.X;
        body.Transform.Position = new(100, 50, 0);
        Step(50);
        Assert.Equal(100 + speed, body.Transform.Position.X, 0.01f);
        Assert.Equal(speed, body.Velocity.X, 0.001f);
        body.Frozen = BodyAxes.None;
        // In degrees per second: one second makes a quarter turn.
        body.AngularVelocity = new(0, 90, 0);
        body.AngularDrag = 0;
        Step(50);
        Assert.Equal(90, body.Transform.EulerAngles.Y, 0.5f);
    }

    [Fact]
    public void Frozen_bodies_give_way_along_the_axes_that_are_left() {
        Thing<BoxCollider>(new(0, -0.5f, 0), b => b.Size = new(40, 1, 40));
        Thing<BoxCollider>(new(6, 0, 0), b => b.Size = new(4, 4, 40)).Transform.EulerAngles = new(0, 0, 45);
        var ball = Body<SphereCollider>(new(0, 3, 0));
        ball.Frozen = BodyAxes.MoveX | BodyAxes.Turns;
        var walker = Body<SphereCollider>(new(0, 0.5f, 5));
        (walker.Frozen, walker.UseGravity) = (BodyAxes.MoveY | BodyAxes.Turns, false);
        // Set anew before each step, because the contact with the slope takes the speed away.
        for (int i = 0; i < 150; i++) { walker.Velocity = new(3, 0, 0); Step(1); }
        Assert.Equal(0.5f, ball.Transform.Position.Y, 0.01f);
        Assert.Equal(0.5f, walker.Transform.Position.Y);
        // Along the slope's normal the centre is 2 + 0.5 from the middle of the block: (6 - x +
        // 0.5) / √2 = 2.5 gives x = 2.96.
        Assert.Equal(6.5f - 2.5f * MathF.Sqrt(2), walker.Transform.Position.X, 0.05f);          // where a ball at that height touches it
    }

    [Fact]
    public void Who_is_set_into_a_wall_is_pushed_out_and_told_of_it() {
        var wall = Thing<BoxCollider>(default);
        // The capsule's radius and half the wall are 0.5 each and need 1 m between the centres, so
        // he starts 0.1 deep.
        var man = Body<CapsuleCollider>(new(0.9f, 0, 0));
        (man.Mass, man.UseGravity, man.Frozen) = (70, false, BodyAxes.MoveY | BodyAxes.Turns);
        var ears = man.SceneObject.Add<Ears>();
        var wallEars = wall.SceneObject.Add<Ears>();
        Step(1);
        var begin = Assert.Single(ears.Contacts);
        Assert.Equal((ContactPhase.Begin, wall), (begin.Phase, begin.Other));
        // The normal points from the other one towards the receiver.
        Assert.Equal(1, begin.Normal.X, 0.001f);
        // Divided by 70 kg this is a speed of about 0.8 to 1.1 m/s away from the wall.
        Assert.InRange(begin.Impulse.X, 55, 80);
        Assert.Equal(0.5f, begin.Point.X, 0.1f);
        // The wall has no body and still hears of the contact, with the impulse reversed.
        Assert.Equal(-begin.Impulse.X, wallEars.Contacts[0].Impulse.X, 0.01f);
        Step(60);
        Assert.Equal(1, man.Transform.Position.X, 0.01f);
        Assert.All(ears.Contacts.Skip(1), c => Assert.Equal(ContactPhase.Continue, c.Phase));

        // What has begun also ends, whatever became of the other one.
        wall.SceneObject.DestroyNow();
        // The end comes with the next step; it still names the destroyed wall but has no normal.
        Step(1);
        var end = ears.Contacts[^1];
        Assert.Equal((ContactPhase.End, wall, Vector3.Zero), (end.Phase, end.Other, end.Normal));
        int count = ears.Contacts.Count;
        Step(5);
        Assert.Equal(count, ears.Contacts.Count);
    }

    [Fact]
    public void Things_fall_when_the_ground_goes() {
        var ground = Thing<BoxCollider>(new(0, -0.5f, 0), b => b.Size = new(10, 1, 10));
        var body = Body<BoxCollider>(new(0, 0.5f, 0));
        Step(50);
        // The body has come to rest by now and must notice that its ground is gone; it lands 3 m
        // deeper, at 0.5 - 3.
        ground.Transform.Position -= new Vector3(0, 3, 0);
        Step(100);
        Assert.Equal(-2.5f, body.Transform.Position.Y, 0.02f);
        ground.Enabled = false;
        Step(50);
        Assert.True(body.Transform.Position.Y < -6);
    }

    [Fact]
    public void The_first_body_meets_what_was_there_before_it_as_it_is_now() {
        Thing<BoxCollider>(new(0, -0.5f, 0), b => b.Size = new(40, 1, 40));
        var table = Thing<BoxCollider>(new(8, 0.5f, 0));
        for (int i = 0; i < 3; i++) Thing<BoxCollider>(new(4, 0.5f, 0));        // in one place, of which the first goes
        var gone = Thing<BoxCollider>(new(-4, 0.5f, 0));
        // The ray asks Physics while the table is still at 8, so whatever it knows from then is
        // out of date when the first body comes.
        Assert.True(Physics.RayCast(new(new(8, 9, 0), -Vector3.UnitY), out _));
        table.Transform.Position = new(0, 0.5f, 0);
        gone.SceneObject.DestroyNow();
        Scene.FindAll<BoxCollider>().First(static b => b.Transform.Position.X == 4).SceneObject.DestroyNow();
        float[] places = [0, 4, -4, 8];
        var fallen = Array.ConvertAll(places, static x => Body<BoxCollider>(new(x, 2, 0)));
        Step(100);
        // The table now stands at 0 and two boxes are left at 4, so bodies rest on them at 1.5; at
        // -4 and 8 there is only the ground.
        Assert.Equal([1.5f, 1.5f, 0.5f, 0.5f], Array.ConvertAll(fallen, static b => MathF.Round(b.Transform.Position.Y, 1)));
    }

    [Fact]
    public void A_kinematic_body_follows_its_transform_and_pushes_others() {
        Thing<BoxCollider>(new(0, -0.5f, 0), b => b.Size = new(40, 1, 40));
        var pusher = Body<BoxCollider>(new(-2, 0.5f, 0));
        pusher.IsKinematic = true;
        var crate = Body<BoxCollider>(new(0, 0.5f, 0));
        for (int i = 0; i < 100; i++) {
            pusher.Transform.Position += new Vector3(0.04f, 0, 0);
            Step(1);
            float ahead = crate.Transform.Position.X - pusher.Transform.Position.X;
            // Checked after each step, as the crate must give way in the same one; 3 cm of overlap
            // are allowed.
            Assert.True(ahead > 0.97f, $"step {i}: {ahead}");
        }
        Assert.Equal(2, pusher.Transform.Position.X, 0.001f);
        Assert.Equal(3, crate.Transform.Position.X, 0.1f);
    }

    [Fact]
    public void A_body_has_the_colliders_below_it_down_to_the_next_body() {
        Thing<BoxCollider>(new(0, -0.5f, 0), b => b.Size = new(40, 1, 40));
        var table = new SceneObject("table");
        table.Transform.Position = new(0, 3, 0);
        for (int i = 0; i < 4; i++) {
            // i % 2 and i / 2 go through the four corners at ±0.5; the legs reach 1 m down, so the
            // table stands at 1.
            var leg = new SceneObject("leg", table.Transform).Add<BoxCollider>();
            (leg.Size, leg.Transform.LocalPosition) = (new(0.1f, 1, 0.1f), new(i % 2 - 0.5f, -0.5f, i / 2 - 0.5f));
        }
        var cup = new SceneObject("cup", table.Transform);
        cup.Transform.LocalPosition = new(0, 1, 0);
        cup.Add<SphereCollider>().Radius = 0.1f;
        // Its own body keeps the cup's sphere out of the table's, though it hangs below it: the
        // table falls from 3 to 1 and the cup stays at 4.
        cup.Add<RigidBody>().UseGravity = false;
        table.Add<RigidBody>();
        Step(150);
        Assert.Equal(1, table.Transform.Position.Y, 0.02f);
        Assert.Equal(4, cup.Transform.Position.Y, 0.02f);                       // carried by nobody, and not twice
        // Who stood on the ground before he got a body moves with it from then on.
        var crate = Thing<BoxCollider>(new(5, 0.5f, 0));
        var lid = Body<BoxCollider>(new(5, 1.5f, 0));
        Step(5);
        // To the lid the crate was fixed ground until now. Thrown up at 4 m/s it must lift the
        // lid, or the two would overlap by more than 2 cm.
        crate.SceneObject.Add<RigidBody>().Velocity = new(0, 4, 0);
        Step(10);
        Assert.InRange(lid.Transform.Position.Y - crate.Transform.Position.Y, 0.98f, 1.2f);
        Assert.True(lid.Transform.Position.Y > 1.6f);
        // Without its body the table stands, whatever falls on it.
        table.Get<RigidBody>()!.DestroyNow();
        cup.Get<RigidBody>()!.UseGravity = true;
        // Right above a leg, whose collider stays behind as a fixed one now that the body is gone.
        cup.Transform.Position = new(0.5f, 3, 0.5f);
        Step(100);
        Assert.Equal(1, table.Transform.Position.Y, 0.02f);
    }

    [Fact]
    public void Some_pass_through_each_other() {
        Thing<BoxCollider>(new(0, -0.5f, 0), b => b.Size = new(40, 1, 40)).SceneObject.Layer = 4;
        Thing<BoxCollider>(new(10, 1, 0), b => b.IsTrigger = true);
        var ghost = Body<BoxCollider>(new(0, 1, 0));
        ghost.SceneObject.Layer = 5;
        // A body whose collider is an open mesh finds no hold on the ground and falls through.
        var shell = Body<MeshCollider>(new(5, 1, 0), m => m.Mesh = Field(2, (_, _) => 0));
        var solid = Body<BoxCollider>(new(10, 3, 0));
        Physics.Ignore(5, 4);
        Step(100);
        Assert.True(ghost.Transform.Position.Y < -5);
        Assert.True(shell.Transform.Position.Y < -5);
        Assert.Equal(0.5f, solid.Transform.Position.Y, 0.02f);
        Assert.Throws<ArgumentOutOfRangeException>(() => Physics.Ignore(32, 0));
    }

    [Fact]
    public void Triggers_notice_bodies_once_each_way_without_a_simulation() {
        var room = Thing<BoxCollider>(default, b => (b.Size, b.IsTrigger) = (new(4), true)).SceneObject.Add<Ears>();
        Thing<SphereCollider>(default);                 // no body: nobody notices it
        var camera = new SceneObject("camera").Transform;
        camera.Position = new(10, 0, 0);
        var eye = new SceneObject("eye", camera).Add<SphereCollider>();
        eye.IsTrigger = true;
        var ears = camera.SceneObject.Add<Ears>();
        // The body sits on the camera and the collider on its child, so notices about the eye must
        // reach the receiver beside the body.
        camera.SceneObject.Add<RigidBody>().IsKinematic = true;
        // No Step here: frames alone must bring the notices, and five at a time show that staying
        // inside isn't reported again.
        App.RunFrames(5);
        Assert.Empty(room.Triggers);
        camera.Position = new(1, 0, 0);
        App.RunFrames(5);
        Assert.Equal(["in SphereCollider"], room.Triggers);
        Assert.Equal(["in BoxCollider"], ears.Triggers);
        camera.Position = new(5, 0, 0);
        App.RunFrames(5);
        camera.Position = default;
        App.RunFrames(5);
        camera.SceneObject.Active = false;
        App.RunFrames(5);
        Assert.Equal(["in SphereCollider", "out SphereCollider", "in SphereCollider", "out SphereCollider"], room.Triggers);
        Assert.Equal(["in BoxCollider", "out BoxCollider", "in BoxCollider", "out BoxCollider"], ears.Triggers);
    }

    [Fact]
    public void Bodies_move_by_themselves_only_when_told_to() {
        var body = Body<SphereCollider>(default);
        App.RunFrames(60);
        Assert.Equal(0, body.Transform.Position.Y);
        Physics.AutoStep = true;
        App.RunFrames(60);
        Assert.Equal(-5, body.Transform.Position.Y, 0.2f);
    }

    [Fact]
    public void A_body_that_was_endless_for_a_moment_comes_back() {
        var (ball, box) = (Body<SphereCollider>(new(0, 5, 0)), Body<BoxCollider>(new(9, 5, 0)));
        // One step with infinite or absurd sizes can spoil what is computed from them; nothing of
        // it may last once the sizes are normal again.
        ball.SceneObject.Get<SphereCollider>()!.Radius = float.PositiveInfinity;
        box.Transform.LocalScale = new(1e25f);
        Step(1);
        ball.SceneObject.Get<SphereCollider>()!.Radius = 0.5f;
        box.Transform.LocalScale = Vector3.One;
        ball.AngularVelocity = new(1e15f, 0, 0);
        foreach (var body in new[] { ball, box }) (body.UseGravity, body.Velocity, body.AngularVelocity) = (false, default, default);
        ball.Transform.Position = new(1, 2, 3);
        box.Transform.Position = new(9, 2, 3);
        Step(2);
        // A NaN in either place fails as well, since no comparison with it is true.
        Assert.True(
            Vector3.Distance(ball.Transform.Position, new(1, 2, 3)) < 0.1f && Vector3.Distance(box.Transform.Position, new(9, 2, 3)) < 0.1f,
            $"{ball.Transform.Position} {box.Transform.Position}");
        Warnings.Clear();
    }

    [Fact]
    public void A_body_pushed_to_infinity_stays_and_the_others_go_on() {
        Thing<BoxCollider>(new(0, -0.5f, 0), b => b.Size = new(40, 1, 40));
        var lost = Body<BoxCollider>(new(3, 0.5f, 0));
        var other = Body<BoxCollider>(new(0, 2, 0));
        lost.Velocity = new(float.PositiveInfinity, 0, 0);
        Assert.Equal(Vector3.Zero, lost.Velocity);
        Assert.Single(Warnings);
        Warnings.Clear();
        // Finite, but far too fast: the body must stay at 3, with a single warning for all 100
        // steps rather than one for each.
        lost.Velocity = new(1e30f, 0, 0);
        Step(100);
        Assert.Single(Warnings);
        Assert.Equal(3, lost.Transform.Position.X, 0.1f);
        Assert.Equal(0.5f, other.Transform.Position.Y, 0.02f);
        // Nor can it be put there.
        Warnings.Clear();
        lost.Transform.Position = new(float.NaN, 0, 0);
        Step(5);
        Assert.Single(Warnings);
        Assert.Equal(3, lost.Transform.Position.X, 0.1f);
        lost.Transform.SetPose(new(5, 0.5f, 0), Quaternion.Identity);
        Step(50);
        Assert.Equal(5, lost.Transform.Position.X, 0.1f);
        Assert.True(Physics.RayCast(new(new(5, 5, 0), -Vector3.UnitY), out _));
    }

    [Fact]
    public void Receivers_may_destroy_what_they_hear_of() {
        Thing<BoxCollider>(new(0, -0.5f, 0), b => b.Size = new(40, 1, 40));
        var first = Body<BoxCollider>(new(0, 0.5f, 0));
        var second = Body<BoxCollider>(new(0, 1.5f, 0));
        // Runs inside the contact callback and again with later contacts, so it asks first whether
        // second still lives. Setting the mass also changes a body while contacts are being
        // reported.
        first.SceneObject.Add<Ears>().Then = () => { if (second.Alive()) second.SceneObject.DestroyNow(); first.Mass = 3; };
        second.SceneObject.Add<Ears>();
        Step(20);
        Assert.False(second.Alive());
        Assert.Equal(0.5f, first.Transform.Position.Y, 0.02f);
    }
}

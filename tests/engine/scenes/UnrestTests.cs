/*
 * Throws random scene changes at the engine from inside its own callbacks and checks that each
 * component still gets them in a legal order. A frame calls a Restless, whose callback checks and
 * updates its flags and then goes through Act to Do, which may set off further callbacks before it
 * returns. The static fields are shared by all components: the list of those made, the random
 * source, the budget of actions and the nesting depth. Faults are gathered and judged at the end
 * of each seed.
 */
using System.Collections;
using Engine.Scenes;

namespace Engine.Tests;

/// <summary>Components that add, switch, move, copy and destroy at random in all their callbacks. Whatever they do, the order of callbacks holds.</summary>
public sealed class UnrestTests : EngineTest {
    /// <summary>
    /// Filled by the constructor and emptied per seed. Destroyed components stay in it, so that
    /// their flags can be examined at the end.
    /// </summary>
    static readonly List<Restless> all = [];
    static readonly List<string> faults = [];
    static Random random = new(0);
    /// <summary>
    /// The actions still allowed, and how many are nested at the moment. Zero in left makes the
    /// callbacks check without changing anything.
    /// </summary>
    static int left, depth;

    public sealed class Restless : Component {
        [Stored] public Restless? Friend;
        bool created, enabled, started, destroyed;
        int routines;

        public Restless() => all.Add(this);

        /// <summary>
        /// Notes the fault instead of throwing, since an exception would leave the callback before
        /// its flag is updated and bring on misleading faults later.
        /// </summary>
        void Expect(bool right, string what) { if (!right) faults.Add($"{Name}: {what}"); }

        /// <summary>Once all callbacks are over.</summary>
        public void Check() {
            var o = SceneObject;
            Expect(o.ActiveInTree == (o.Active && (o.Transform.Parent == null || o.Transform.Parent.SceneObject.ActiveInTree)), "not as active as its parent");
            Expect(o.Transform.Parent == null || o.Scene == o.Transform.Parent.SceneObject.Scene, "in another scene than its parent");
            // The flag follows the callbacks, the right side the switches. A component with
            // Enabled set below an inactive parent, for example, must have had its OnDisabled or
            // never an OnEnabled.
            Expect(enabled == (Enabled && o.ActiveInTree && o.Scene != null), "enabled, or not, against its switches");
            Expect(o.Transform.Parent == null || o.Transform.Parent.Child(o.Transform.SiblingIndex) == o.Transform, "not at its place among the children");
        }

        /// <summary>
        /// A component that got neither OnCreated nor OnDestroyed passes too: the two have to come
        /// as a pair or not at all.
        /// </summary>
        public bool IsWhole => destroyed == created && !enabled && routines == 0;

        /// <summary>
        /// Here and below, the flag changes before Act, because Act can re-enter the same
        /// component. If OnEnabled switches itself off, the nested OnDisabled already expects
        /// enabled to be true.
        /// </summary>
        protected override void OnCreated() { Expect(!created && !destroyed, "created twice"); created = true; Act(); }
        protected override void OnEnabled() { Expect(created && !enabled && !destroyed, "enabled out of turn"); enabled = true; Act(); }
        protected override void OnStart() { Expect(enabled && !started, "started out of turn"); started = true; Act(); }
        protected override void OnUpdate() { Expect(enabled && started && EnabledInTree, "updated out of turn"); Act(); }
        protected override void OnLateUpdate() { Expect(enabled && started && EnabledInTree, "updated late out of turn"); Act(); }
        protected override void OnDisabled() { Expect(enabled, "disabled out of turn"); enabled = false; Act(); }
        protected override void OnDestroyed() { Expect(created && !enabled && !destroyed, "destroyed out of turn"); destroyed = true; Act(); }
        protected override void OnParentChanged() { Expect(created && !destroyed, "told of a parent out of turn"); Act(); }
        protected override void OnChildrenChanged() { Expect(created && !destroyed, "told of children out of turn"); Act(); }

        /// <summary>
        /// Yields one to five times. The finally block also runs when a suspended iterator is
        /// disposed, so routines returns to zero only if stopped routines are disposed and not just
        /// dropped.
        /// </summary>
        IEnumerator Steps() {
            routines++;
            try {
                for (int i = random.Next(5); i >= 0; i--) {
                    yield return random.Next(3) switch { 0 => null, 1 => Wait.EndOfFrame, _ => Wait.Seconds(0.02f) };
                    Act();
                }
            } finally {
                routines--;
                Act();
            }
        }

        void Act() {
            // A third of the calls do nothing. The depth limit keeps callbacks that trigger one
            // another from exhausting the stack.
            if (left <= 0 || depth > 20 || random.Next(3) == 0) return;
            left--;
            depth++;
            try { Do(); } finally { depth--; }
        }

        void Do() {
            var other = Any();
            if (!other.Alive()) return;
            if (!other.SceneObject.Alive()) { faults.Add($"{other.Name} is there without its object"); return; }
            // Doubled labels double the chance: switching an object or a component comes up twice
            // in fifteen. Only 14 reaches the default.
            switch (random.Next(15)) {
                case 0:
                    var made = new SceneObject($"o{all.Count}", random.Next(2) == 0 ? other.Transform : null);
                    // The parent's callbacks run during construction and may already have
                    // destroyed the new object.
                    if (made.Alive()) made.Add<Restless>().Friend = this;
                    break;
                case 1: other.SceneObject.Add<Restless>(); break;
                case 2: case 3: other.SceneObject.Active = !other.SceneObject.Active; break;
                case 4: case 5: other.Enabled = !other.Enabled; break;
                case 6: other.DestroyNow(); break;
                case 7: other.SceneObject.Destroy(); break;
                case 8: other.SceneObject.DestroyNow(); break;
                // The limit of 20 keeps copies of copies from growing without bound. The target
                // isn't filtered, so it may lie within the copied tree.
                case 9: if (other.SceneObject.GetAllBelow<Restless>(true).Count < 20) other.SceneObject.Copy(Any()?.Transform); break;
                case 10: if (other.SceneObject.ActiveInTree && other.SceneObject.Scene != null) other.StartRoutine(other.Steps()); break;
                case 11: other.StopRoutines(); break;
                case 12: other.Transform.SiblingIndex = random.Next(4); break;
                case 13: if (other.Transform.Parent == null) other.SceneObject.Scene = random.Next(2) == 0 ? Scene.Persistent : Scene.Active; break;
                default:
                    var parent = Any();
                    // Walks up from the new parent and gives up if it meets the object itself, as
                    // that would close a loop. Without a parent the object becomes a root.
                    for (var t = parent?.Transform; t != null; t = t.Parent) if (t == other.Transform) return;
                    other.Transform.SetParent(parent?.Transform);
                    break;
            }
        }

        static Restless? Any() {
            // Dead components remain in the list, so five draws may all miss. Callers have to cope
            // with null.
            for (int i = 0; i < 5; i++) if (all[random.Next(all.Count)] is var one && one.Alive()) return one;
            return null;
        }
    }

    [Fact]
    public void Callbacks_come_in_order_whatever_happens_in_them() {
        for (int seed = 0; seed < 300; seed++) {
            random = new(seed);
            all.Clear();
            for (int frame = 0; frame < 20; frame++) {
                // With no budget the three new roots are set up undisturbed; the disturbance
                // begins with the frame.
                left = 0;
                for (int i = 0; i < 3; i++) new SceneObject($"r{i}").Add<Restless>();
                left = 60;
                App.RunFrames(1);
                foreach (var one in all) if (one.Alive()) one.Check();
            }
            left = 60;
            Scene.Load("Scenes/Empty")!.Finish();
            // The budget must be gone before the clearing, or callbacks could keep adding roots
            // and the loop below might not end.
            left = 0;
            foreach (var scene in new[] { Scene.Active, Scene.Persistent }) while (scene.RootCount > 0) scene.Root(0).DestroyNow();
            App.RunFrames(1);
            foreach (var one in all.Where(static a => a.Alive() || !a.IsWhole)) faults.Add($"{one.Name} {(one.Alive() ? "is left" : "isn't whole")}");
            // The seed fixes the sequence of random numbers, so a failure can be replayed by
            // starting from the seed in the message.
            Assert.True(faults.Count == 0, $"seed {seed}: {string.Join(", ", faults.Take(5))}");
            Assert.True(Errors.Count == 0, $"seed {seed}: {string.Join(", ", Errors.Take(5))}");
        }
    }
}

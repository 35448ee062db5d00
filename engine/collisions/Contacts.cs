using Engine.Scenes;
using Jitter2.Dynamics;

namespace Engine.Collisions;

/// <summary>Who touches whom, and the telling of it.</summary>
static class Contacts {
    static readonly Pairs pairs = new();
    static readonly List<(Contact Contact, SceneObject? Body)> reports = [];

    public static void Begin() {
        // What stood still for the solver has moved, or hangs on another body: points of the step before would hold things in the air.
        foreach (var pair in pairs.All)
            if (IsElsewhere(pair.A, pair.BodyA) || IsElsewhere(pair.B, pair.BodyB)) ForgetPoints(pair);
        foreach (var pair in pairs.All) pair.A.HasMoved = pair.B.HasMoved = false;
        pairs.Begin();
    }

    /// <summary>They touch in this step; the deepest point counts. The normal points from the first to the second.</summary>
    public static void Note(Proxy a, Proxy b, Vector3 point, Vector3 normal, float depth) {
        a.Carrier?.Touch(b);
        b.Carrier?.Touch(a);
        ref var pair = ref pairs.Note(a, b);
        if (depth > pair.Depth) (pair.Point, pair.Normal, pair.Depth) = (point, normal, depth);
    }

    public static void Report() {
        reports.Clear();
        foreach (var pair in pairs.All) {
            bool ended = pairs.HasEnded(pair);
            var phase = ended ? ContactPhase.End : pair.IsNew ? ContactPhase.Begin : ContactPhase.Continue;
            var contact = new Contact { Phase = phase, Own = pair.A.Collider, Other = pair.B.Collider };
            var push = ended ? default : Push(pair);
            if (!ended) (contact.Point, contact.Normal, contact.Impulse) = (pair.Point, -pair.Normal, -push);
            reports.Add((contact, pair.BodyA));
            (contact.Own, contact.Other, contact.Normal, contact.Impulse) = (contact.Other, contact.Own, -contact.Normal, push);
            reports.Add((contact, pair.BodyB));
            if (!ended) continue;
            ForgetPoints(pair);
            pairs.Drop(pair);
        }
        for (int i = 0; i < reports.Count; i++) {
            var (contact, body) = reports[i];
            Tell(contact.Own, body, contact, static (component, contact) => (component as IContactReceiver)?.OnContact(contact));
        }
    }

    public static void Stop() { pairs.Clear(); reports.Clear(); }

    /// <summary>Calls the components of a collider's object and of that of its body.</summary>
    public static void Tell<T>(Collider own, SceneObject? body, in T news, Action<Component, T> tell) {
        var home = own.SceneObject;
        Tell(home, news, tell);
        if (body != home && body.Alive()) Tell(body, news, tell);
    }

    static void Tell<T>(SceneObject to, in T news, Action<Component, T> tell) {
        for (int i = 0; i < to.Components.Count; i++) {
            var component = to.Components[i];
            if (!component.IsCreated || component.IsGone) continue;
            try { tell(component, news); } catch (Exception e) { Log.Exception(e, component); }
        }
    }

    static bool IsElsewhere(Proxy proxy, SceneObject? body) =>
        !proxy.IsIn || proxy.Carrier == null && proxy.HasMoved || proxy.Carrier?.Body.SceneObject != body;

    static void ForgetPoints(in Pair pair) { if (Colliders.World.GetArbiter(pair.A.Id, pair.B.Id, out var arbiter)) Colliders.World.Remove(arbiter); }

    // What the solver did to the speed of the second one, and what it did to get both out of each other.
    static Vector3 Push(in Pair pair) {
        if (!Colliders.World.GetArbiter(pair.A.Id, pair.B.Id, out var arbiter)) return default;
        ref var data = ref arbiter.Handle.Data;
        float give = (pair.A.Carrier?.Ease ?? 0) + (pair.B.Carrier?.Ease ?? 0);
        var push = Vector3.Zero;
        var apart = Vector3.Zero;                       // the points push together, but only as far as the deepest one wants to
        if ((data.UsageMask & ContactData.MaskContact0) != 0) Add(data.Contact0, ref push, ref apart);
        if ((data.UsageMask & ContactData.MaskContact1) != 0) Add(data.Contact1, ref push, ref apart);
        if ((data.UsageMask & ContactData.MaskContact2) != 0) Add(data.Contact2, ref push, ref apart);
        if ((data.UsageMask & ContactData.MaskContact3) != 0) Add(data.Contact3, ref push, ref apart);
        return give > 0 ? push + apart / give : push;
    }

    static void Add(in ContactData.Contact point, ref Vector3 push, ref Vector3 apart) {
        push += point.Normal.ToVector() * point.Impulse;
        if (point.PenaltyBias > apart.Length()) apart = point.Normal.ToVector() * point.PenaltyBias;
    }
}

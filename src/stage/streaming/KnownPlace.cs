using System.Numerics;
using Engine;

namespace Client.Stage;

/// <summary>Where somebody is, by a function that others give. While that fails, or names a place that is none, the last one counts.</summary>
struct KnownPlace {
    Vector3 last;
    bool isLost;

    public Vector3 Ask(Func<Vector3> find) {
        try {
            if (find() is var now && float.IsFinite(now.X + now.Y + now.Z)) (last, isLost) = (now, false);
        } catch (Exception e) {
            if (!isLost) Log.Exception(e);              // it may fail in each frame
            isLost = true;
        }
        return last;
    }
}

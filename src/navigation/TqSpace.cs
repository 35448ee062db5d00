using System.Numerics;
using Client;
using Client.Base;

namespace Client.Navigation;

/// <summary>Answers where one can walk in the present scene; none is loaded yet.</summary>
public static class TqSpace {
    const float NoHeight = -501;

    public static float GetNearlyWalkHeight(Vector3 pos, bool bSmooth) => StandIn.Answer(nameof(TqSpace), NoHeight);

    public static float GetBaseHeight(float x, float z) => StandIn.Answer(nameof(TqSpace), NoHeight);

    public static bool CheckIndirectPass(Vector3 from, Vector3 to, int passLevel) => StandIn.Answer(nameof(TqSpace), false);
}

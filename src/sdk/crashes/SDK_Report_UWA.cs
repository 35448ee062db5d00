using System.Numerics;

namespace Client.Sdk;

/// <summary>Takes figures of the game's speed for a service that this build doesn't have.</summary>
public sealed class SDK_Report_UWA {
    public void UWALuaAndWwise(int iLuaMemory, int iWwiseMemory) { }
    public void UWAFloatLogValue(string valueName, float value) { }
    public void UWAIntLogValue(string valueName, int value) { }
    public void UWABoolLogValue(string valueName, bool value) { }
    public void UWAVectorLogValue(string valueName, Vector3 value) { }
}

using Engine;

namespace Client.UI;

/// <summary>Keeps one property of an element for all its states. The first half serves the game, the second the tools that write states.</summary>
interface ISwitcherProcessor {
    /// <summary>The name of the property in stored states.</summary>
    string TypeName { get; }
    void Switch(int index, UIGraphicSwitch context);
    /// <summary>What it shows may be something else by now: the next state counts, also when it is the same.</summary>
    void Forget();
    int GetMaxStateCount();
    void Deserialize(string? jsonData, EngineObject?[]? references, int[]? referenceIndices);

    SwitchData Serialize(EngineObject?[] references);
    object? GetRealValue(int index);
    Type GetElementType();
    void SetValue(int index, object? value);
    void ResizeDataArray(int newSize);
    EngineObject?[]? GetReferences();
    /// <summary>What the element shows at this moment.</summary>
    object? GetCurrentValue(UIGraphicSwitch context);
}

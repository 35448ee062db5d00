using Engine;

namespace Client.UI;

/// <summary>Keeps an asset for each state: its place among the references of the element. A state without one leaves what is shown.</summary>
/// <param name="get">What the element shows.</param>
/// <param name="set">Shows another one.</param>
abstract class ReferenceSwitcherProcessor<T>(Func<UIGraphicSwitch, T?> get, Action<UIGraphicSwitch, T> set) : SwitcherProcessor<int> where T : EngineObject {
    T?[] references = [];

    /// <summary>The asset of a state.</summary>
    public T? GetReference(int index) => (uint)index < (uint)references.Length ? references[index] : null;

    protected override void SwitchInternal(int index, UIGraphicSwitch context) {
        if (GetReference(index) is { } wanted && wanted.Alive() && get(context) != wanted) set(context, wanted);
    }

    public override object? GetCurrentValue(UIGraphicSwitch context) => get(context);
    public override object? GetRealValue(int index) => GetReference(index);
    public override Type GetElementType() => typeof(T);
    public override EngineObject?[] GetReferences() => references;

    public override void SetValue(int index, object? value) { if ((uint)index < (uint)references.Length && value is null or T) references[index] = (T?)value; }

    public override void ResizeDataArray(int newSize) {
        if (newSize < 0) return;
        int old = data.Length;
        Array.Resize(ref references, newSize);
        Array.Resize(ref data, newSize);
        if (newSize > old) data.AsSpan(old).Fill(-1);
    }

    /// <summary>
    /// Whoever saves the element adds the new assets to its references in the order of their first use, and hands the longer list to the next one.
    /// </summary>
    public override SwitchData Serialize(EngineObject?[] existing) {
        List<EngineObject?> all = [.. existing];
        data = Array.ConvertAll(references, reference => {
            if (!reference.Alive()) return -1;
            if (!all.Contains(reference)) all.Add(reference);
            return all.IndexOf(reference);
        });
        return new() { type = TypeName, jsonData = ArrayWrapper<int>.ToText(data), referenceIndices = data };
    }

    public override void Deserialize(string? jsonData, EngineObject?[]? all, int[]? referenceIndices) {
        data = referenceIndices ?? [];
        references = Array.ConvertAll(data, i => all != null && (uint)i < (uint)all.Length ? all[i] as T : null);
    }
}

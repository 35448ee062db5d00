/*
 * Holds the stored values of one property, one for each state, and the frame in which they are
 * applied. Deserialize fills the array, Switch passes each new index to the subclass's
 * SwitchInternal, and the remaining methods let tools read, change and store the values. An
 * instance remembers its last index, so it belongs to a single element.
 */
using System.Reflection;
using Engine;

namespace Client.UI;

/// <summary>Keeps a value for each state.</summary>
abstract class SwitcherProcessor<T> : ISwitcherProcessor {
    protected T?[] data = [];
    int lastIndex = -1;

    /// <summary>
    /// Throws for a subclass without the attribute.
    /// </summary>
    public string TypeName => GetType().GetCustomAttribute<SwitcherProcessorAttribute>()!.TypeName;

    public void Switch(int index, UIGraphicSwitch context) {
        if (index == lastIndex) return;
        // Set before the attempt, so a state that fails is logged once and not tried again until
        // another index or Forget comes.
        lastIndex = index;
        try { SwitchInternal(index, context); }
        catch (Exception e) { Log.Error($"[UIGraphicSwitch] 切换失败 [{TypeName}] Index={index}: {context.Transform.Path}: {e.Message}\n{e.StackTrace}", context); }
    }

    public void Forget() => lastIndex = -1;

    /// <summary>Gives the element what it has in this state.</summary>
    protected abstract void SwitchInternal(int index, UIGraphicSwitch context);

    public virtual object? GetCurrentValue(UIGraphicSwitch context) => null;

    /// <summary>Outside of the stored states the zero value.</summary>
    protected T? GetValue(int index) => (uint)index < (uint)data.Length ? data[index] : default;

    public int GetMaxStateCount() => data.Length;
    public virtual object? GetRealValue(int index) => GetValue(index);
    public virtual Type GetElementType() => typeof(T);
    /// <summary>
    /// Null and values of another type are ignored without a word: a boxed int doesn't fit a float
    /// property.
    /// </summary>
    public virtual void SetValue(int index, object? value) { if ((uint)index < (uint)data.Length && value is T fitting) data[index] = fitting; }
    public virtual void ResizeDataArray(int newSize) { if (newSize >= 0) Array.Resize(ref data, newSize); }
    public virtual EngineObject?[]? GetReferences() => null;

    public virtual SwitchData Serialize(EngineObject?[] references) =>
        new() { type = TypeName, jsonData = ArrayWrapper<T>.ToText(data), referenceIndices = [] };

    public virtual void Deserialize(string? jsonData, EngineObject?[]? references, int[]? referenceIndices) {
        try { data = string.IsNullOrEmpty(jsonData) ? [] : ArrayWrapper<T>.FromText(jsonData); }
        catch (Exception e) {
            data = [];
            Log.Error($"反序列化{TypeName}数据失败: {e.Message}");
        }
    }
}

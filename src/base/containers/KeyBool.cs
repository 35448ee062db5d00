namespace Client.Base;

/// <summary>A switch with several owners: it leaves its default while at least one of them has set its key.</summary>
public sealed class KeyBool<T>(bool flag) {
    readonly bool m_defaultValue = flag;
    HashSet<T>? m_boolSet;

    HashSet<T> BoolSet => m_boolSet ??= [];

    public bool GetValue() => BoolSet.Count > 0 ? !m_defaultValue : m_defaultValue;

    public bool GetValueByKey(T key) => BoolSet.Contains(key) ? !m_defaultValue : m_defaultValue;

    /// <summary>The value as if that one key were not set.</summary>
    public bool GetValueIgnore(T t) => BoolSet.Count > (BoolSet.Contains(t) ? 1 : 0) ? !m_defaultValue : m_defaultValue;

    /// <summary>The default takes the key back; the opposite sets it.</summary>
    public void SetValue(T key, bool v) {
        if (v == m_defaultValue) BoolSet.Remove(key);
        else BoolSet.Add(key);
    }

    public void ResetValue() => BoolSet.Clear();
}

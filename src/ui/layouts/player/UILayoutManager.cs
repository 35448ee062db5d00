using System.Numerics;
using Engine;

namespace Client.UI;

/// <summary>
/// The arrangement of the screen by its player: what was changed, kept by the names of the elements, and the mode in which it is changed.
/// Elements of one name have one state. Scripts keep the text of it.
/// </summary>
public sealed partial class UILayoutManager {
    static readonly UILayoutState fallback = new(new(0.5f), default, 1, 1);

    static UILayoutManager? _instance;

    readonly HashSet<UILayoutPlugin> _plugins = [];
    readonly Dictionary<string, UILayoutOverride> _overrides = [];
    readonly Dictionary<string, List<UILayoutPlugin>> _groupedPlugins = [];
    readonly HashSet<UILayoutTag> _enabledInteractionTags = [UILayoutTag.Persistent, UILayoutTag.Hint, UILayoutTag.Combat];
    bool _playerInteractionEnabled, _useOptimizedSerialization = true;
    float _minAlpha, _maxAlpha = 1, _minScale = 0.5f, _maxScale = 2, _safeMarginPixels = 8, _snapThresholdPixels = 20;
    Action<UILayoutPlugin>? _globalPointerEnterHandler;
    UILayoutPlugin? _currentSelectPlugin;

    /// <summary>The only one.</summary>
    public static UILayoutManager Instance => _instance ??= new();

    // ---- the text ----

    /// <summary>Takes an arrangement from a text of either form. An empty one means that nothing is changed; one that can't be read changes nothing.</summary>
    public void SetOverridesFromJson(string? json) => Take(static text => UILayoutOptimizedSerializer.Read(text), json, "Failed to parse JSON overrides: ");

    /// <summary>Likewise from a packed text; false when that can't be read.</summary>
    public bool SetOverridesFromCompressedJson(string? base64CompressedJson) =>
        Take(UILayoutOptimizedSerializer.ReadCompressed, base64CompressedJson, "Failed to decompress and parse JSON: ");

    /// <summary>The arrangement as a text, short or plain.</summary>
    public string GetOverridesAsJson() =>
        _useOptimizedSerialization ? UILayoutOptimizedSerializer.SerializeOverridesCompact(_overrides) : GetOverridesAsLegacyJson();
    /// <summary>With all names.</summary>
    public string GetOverridesAsLegacyJson() => UILayoutOptimizedSerializer.WritePlain(_overrides);
    /// <summary>Short and packed.</summary>
    public string GetOverridesAsCompressedJson() => UILayoutOptimizedSerializer.SerializeOverridesBase64Compressed(_overrides);

    /// <summary>Whether the text is the short one.</summary>
    public void SetOptimizedSerializationEnabled(bool enabled) => _useOptimizedSerialization = enabled;
    /// <summary>Whether the text is the short one.</summary>
    public bool IsOptimizedSerializationEnabled() => _useOptimizedSerialization;

    bool Take(Func<string?, Dictionary<string, UILayoutOverride>> read, string? text, string fault) {
        Dictionary<string, UILayoutOverride> all;
        try { all = read(text); } catch (Exception e) when (UILayoutOptimizedSerializer.IsBadText(e)) { Log.Error(fault + e.Message); return false; }
        _overrides.Clear();
        foreach (var (name, value) in all) _overrides[name] = value;
        ApplyOverridesToAllPlugins();
        return true;
    }

    // ---- limits ----

    /// <summary>How faint and how solid elements can be made.</summary>
    public void SetGlobalAlphaRange(float min, float max) {
        if (min > max) Log.Error("Alpha range invalid");
        (_minAlpha, _maxAlpha) = (min, max);
    }

    /// <summary>How small and how large elements can be made.</summary>
    public void SetGlobalScaleRange(float min, float max) {
        if (min > max) Log.Error("Scale range invalid");
        (_minScale, _maxScale) = (min, max);
    }

    /// <summary>How faint and how solid elements can be made.</summary>
    public void GetGlobalAlphaRange(out float min, out float max) => (min, max) = (_minAlpha, _maxAlpha);
    /// <summary>How small and how large elements can be made.</summary>
    public void GetGlobalScaleRange(out float min, out float max) => (min, max) = (_minScale, _maxScale);
    /// <summary>Units that stay free at the edges.</summary>
    public void SetGlobalSafeMargin(float pixels) => _safeMarginPixels = Math.Max(0, pixels);
    /// <summary>Units that stay free at the edges.</summary>
    public float GetGlobalSafeMargin() => _safeMarginPixels;
    /// <summary>So near to an edge an element jumps to it.</summary>
    public void SetGlobalSnapThreshold(float pixels) => _snapThresholdPixels = Math.Max(0, pixels);
    /// <summary>So near to an edge an element jumps to it.</summary>
    public float GetGlobalSnapThreshold() => _snapThresholdPixels;

    // ---- the mode in which a player arranges ----

    /// <summary>Elements can be dragged; those of other kinds are hidden meanwhile.</summary>
    public void SetPlayerInteractionEnabled(bool enabled) {
        _playerInteractionEnabled = enabled;
        UpdateAllPluginInteractions();
    }

    /// <summary>Whether elements can be dragged.</summary>
    public bool IsPlayerInteractionEnabled() => _playerInteractionEnabled;

    /// <summary>Whether elements of a kind can be dragged then.</summary>
    public void SetTagInteractionEnabled(UILayoutTag tag, bool enabled) {
        if (enabled) _enabledInteractionTags.Add(tag); else _enabledInteractionTags.Remove(tag);
        UpdateAllPluginInteractions();
    }

    /// <summary>Whether elements of a kind can be dragged then.</summary>
    public bool IsTagInteractionEnabled(UILayoutTag tag) => _enabledInteractionTags.Contains(tag);

    /// <summary>Brings all elements up to date with the mode.</summary>
    public void UpdateAllPluginInteractions() {
        foreach (var plugin in _plugins.ToArray()) {
            bool editable = IsEditable(plugin);
            plugin.SetPlayerInteractionEnabled(editable);
            plugin.SetActive(editable || !_playerInteractionEnabled);
        }
    }

    bool IsEditable(UILayoutPlugin plugin) => _playerInteractionEnabled && _enabledInteractionTags.Contains(plugin.LayoutTag);

    /// <summary>The element that the player works on.</summary>
    public void SetSelected(UILayoutPlugin? plugin, bool selected) => _currentSelectPlugin = selected ? plugin : null;
    /// <summary>The element that the player works on; none when there is none.</summary>
    public UILayoutPlugin? GetSelected() => _currentSelectPlugin.Alive() ? _currentSelectPlugin : null;

    /// <summary>Calls when an element is clicked.</summary>
    public void RegisterPointerEnter(Action<UILayoutPlugin>? handler) => _globalPointerEnterHandler += handler;
    /// <summary>Calls no more.</summary>
    public void UnregisterPointerEnter(Action<UILayoutPlugin>? handler) => _globalPointerEnterHandler -= handler;
    /// <summary>An element was clicked.</summary>
    public void NotifyPointerEnter(UILayoutPlugin plugin) => _globalPointerEnterHandler.Tell(plugin, plugin);

    /// <summary>The scripts end, and with them what they have set: elements that stay begin anew.</summary>
    internal static void ForgetScripts() {
        if (_instance is not { } last) return;
        _instance = null;
        foreach (var plugin in last._plugins.ToArray()) {
            last.Unregister(plugin);
            if (plugin.Alive()) Instance.Register(plugin);
        }
    }

    // ---- the elements ----

    /// <summary>An element is there, and takes the saved state of its name.</summary>
    public void Register(UILayoutPlugin plugin) {
        ArgumentNullException.ThrowIfNull(plugin);
        if (!_plugins.Add(plugin)) return;
        if (!_groupedPlugins.TryGetValue(plugin.PluginName, out var group)) _groupedPlugins[plugin.PluginName] = group = [];
        group.Add(plugin);
        plugin.ApplyState(ApplyConfig(plugin.PluginName, plugin.GetDefaultState()));
        plugin.SetPlayerInteractionEnabled(IsEditable(plugin));
    }

    /// <summary>An element is gone.</summary>
    public void Unregister(UILayoutPlugin? plugin) {
        if (plugin == null || !_plugins.Remove(plugin)) return;
        if (_currentSelectPlugin == plugin) _currentSelectPlugin = null;
        plugin.SetActive(true);
        // By itself, not by its name, which may be another one by now.
        foreach (var (name, group) in _groupedPlugins)
            if (group.Remove(plugin)) {
                if (group.Count == 0) _groupedPlugins.Remove(name);
                break;
            }
    }

    // ---- saved and present ----

    /// <summary>Brings all elements into their saved state.</summary>
    public void ApplyOverridesToAllPlugins() { foreach (string name in _groupedPlugins.Keys) ResetGroupToSaved(name); }

    /// <summary>What is seen counts from now on. Elements that aren't there keep what was saved of them.</summary>
    public void SaveModified() { foreach (string name in _groupedPlugins.Keys) SaveGroupCurrentState(name); }

    /// <summary>Back to what was saved.</summary>
    public void ResetModified() => ApplyOverridesToAllPlugins();

    /// <summary>Everything as it was made; nothing is saved any more.</summary>
    public void ResetAll() {
        _overrides.Clear();
        foreach (var group in _groupedPlugins.Values) Apply(group, group[0].GetDefaultState());
    }

    /// <summary>Everything as it was made; nothing is saved any more.</summary>
    public void ResetWithoutSave() => ResetAll();

    /// <summary>Whether anything differs from what was saved.</summary>
    public bool IsModified() {
        foreach (string name in _groupedPlugins.Keys) if (GetGroupCurrentState(name).Against(GetGroupSavedState(name)).HasAny()) return true;
        return false;
    }

    /// <summary>The saved state of a name, for elements that were made with another one.</summary>
    public UILayoutState ApplyConfig(string pluginName, UILayoutState defaultState) {
        if (_overrides.TryGetValue(pluginName, out var saved)) {
            if (saved.hasAnchor) defaultState.anchor = saved.anchor;
            if (saved.hasAnchorPos) defaultState.anchorPos = saved.anchorPos;
            if (saved.hasAlpha) defaultState.alpha = saved.alpha;
            if (saved.hasScale) defaultState.scale = saved.scale;
        }
        defaultState.alpha = Between(defaultState.alpha, _minAlpha, _maxAlpha);
        defaultState.scale = Between(defaultState.scale, _minScale, _maxScale);
        return defaultState;
    }

    /// <summary>What is seen of a name.</summary>
    public UILayoutState GetGroupCurrentState(string pluginName) => First(pluginName)?.OwnState ?? fallback;
    /// <summary>What is saved of it.</summary>
    public UILayoutState GetGroupSavedState(string pluginName) => ApplyConfig(pluginName, First(pluginName)?.GetDefaultState() ?? fallback);

    /// <summary>What is seen of a name counts from now on.</summary>
    public void SaveGroupCurrentState(string pluginName) {
        if (First(pluginName) is not { } first) return;
        var changed = first.OwnState.Against(first.GetDefaultState());
        if (changed.HasAny()) _overrides[pluginName] = changed; else _overrides.Remove(pluginName);
    }

    /// <summary>Back to what was saved of a name.</summary>
    public void ResetGroupToSaved(string pluginName) {
        if (_groupedPlugins.TryGetValue(pluginName, out var group)) Apply(group, GetGroupSavedState(pluginName));
    }

    // ---- changes of all elements with a name ----

    /// <summary>Their size.</summary>
    public void SetGroupScale(string pluginName, float scale) {
        scale = Between(scale, _minScale, _maxScale);
        foreach (var plugin in GroupOf(pluginName)) {
            plugin.RectT.LocalScale = new(scale);
            plugin.ClampWithinCanvas();
        }
    }

    /// <summary>Their opacity.</summary>
    public void SetGroupAlpha(string pluginName, float alpha) {
        foreach (var plugin in GroupOf(pluginName)) plugin.Alpha = Between(alpha, _minAlpha, _maxAlpha);
    }

    /// <summary>Their place.</summary>
    public void SetGroupPosition(string pluginName, Vector2 anchorPos) {
        foreach (var plugin in GroupOf(pluginName)) {
            plugin.RectT.AnchoredPosition = anchorPos;
            plugin.ClampWithinCanvas();
        }
    }

    /// <summary>The point that holds them.</summary>
    public void SetGroupAnchor(string pluginName, Vector2 anchor) {
        foreach (var plugin in GroupOf(pluginName)) {
            plugin.HoldAt(anchor);
            plugin.ClampWithinCanvas();
        }
    }

    /// <summary>Their size.</summary>
    public float GetGroupScale(string pluginName) => GetGroupCurrentState(pluginName).scale;
    /// <summary>Their opacity.</summary>
    public float GetGroupAlpha(string pluginName) => GetGroupCurrentState(pluginName).alpha;
    /// <summary>Their place.</summary>
    public Vector2 GetGroupPosition(string pluginName) => GetGroupCurrentState(pluginName).anchorPos;
    /// <summary>The point that holds them.</summary>
    public Vector2 GetGroupAnchor(string pluginName) => GetGroupCurrentState(pluginName).anchor;

    List<UILayoutPlugin> GroupOf(string name) => _groupedPlugins.TryGetValue(name, out var group) ? group : [];
    UILayoutPlugin? First(string name) => _groupedPlugins.TryGetValue(name, out var group) ? group[0] : null;

    static void Apply(List<UILayoutPlugin> group, UILayoutState state) { foreach (var plugin in group) plugin.ApplyState(state); }

    // The lower limit comes first, also where it is the higher one.
    internal static float Between(float value, float least, float most) => value < least ? least : value > most ? most : value;
}

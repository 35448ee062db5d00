using Client.UI;
using Engine;
using Engine.Inputs;

namespace Vexmoor.InputSystem;

/// <summary>The keys of actions as players read them: by the game's own names, else by what is printed on them.</summary>
public static class InputActionExtensions {
    const string OneModifier = "ButtonWithOneModifier", TwoModifiers = "ButtonWithTwoModifiers";
    static readonly string[] directions = ["up", "down", "left", "right"];

    /// <summary>The keys of an action: "Ctrl+M".</summary>
    public static string? GetEnglishBindingDisplayString(InputAction? action) {
        if (action != null) return GetEnglishDisplayStringFromMapping(action) is { Length: > 0 } text ? text : action.DisplayText;
        Log.Error("Action is null");
        return null;
    }

    /// <summary>The same, if the game has a name for any of them.</summary>
    public static string? GetEnglishDisplayStringFromMapping(InputAction? action) =>
        action is not { Bindings: [var binding, ..] } ? null
        : binding.Contains('+') ? HandleCompositeBinding(binding) : GetEnglishDisplayNameFromPath(GetStylePath(binding));

    /// <summary>A key and the one or two modifiers before it. None when the game has a name for none of them.</summary>
    public static string? HandleCompositeBinding(string binding) {
        string[] paths = binding.Split('+');
        if (paths.Length > 3 || !Array.Exists(paths, static path => GetEnglishDisplayNameFromPath(GetStylePath(path)) != null)) return null;
        string[] names = paths.Length == 3 ? ["modifier1", "modifier2", "button"] : ["modifier", "button"];
        var parts = names.Zip(paths).ToDictionary(static part => part.First, static part => GetEnglishDisplayName(Input.KeyAt(part.Second)));
        return FormatCompositeDisplayString(GetDisplayFormatString(paths.Length == 3 ? TwoModifiers : OneModifier), parts);
    }

    /// <summary>One key.</summary>
    public static string GetEnglishDisplayName(Key key) => GetEnglishDisplayNameFromPath(GetStylePath(Input.PathOf(key))) ?? Input.DisplayName(key);

    /// <summary>The game's own name of a key of the keyboard.</summary>
    public static string? GetEnglishDisplayNameFromPath(string? path) =>
        KeyDisplayMappingAsset.IsKeyboardPath(path) ? InputSystemManager.Instance.KeyDisplayMappingAsset?.GetEnglishDisplayName(path) : null;

    /// <summary>The path of a key as bindings are compared: "/Keyboard/w".</summary>
    public static string GetNormalizePath(string path) => Input.PathOf(Input.KeyAt(path));

    /// <summary>The path of a key as tables have it: "&lt;Keyboard&gt;/w".</summary>
    public static string GetStylePath(string path) => GetNormalizePath(path).Replace("/Keyboard/", "<Keyboard>/");

    // ---- several keys in one text; parts have names such as "modifier" and "button" ----

    /// <summary>The kind of a group of keys, without the settings in brackets behind it.</summary>
    public static string GetCompositeNameFromPath(string? path) => path?.IndexOf('(') is > 0 and var end ? path[..end] : path ?? "";

    /// <summary>How keys of that kind are written; none for an unknown kind.</summary>
    public static string? GetDisplayFormatString(string? compositeName) => compositeName?.ToLowerInvariant() switch {
        "buttonwithonemodifier" => "{modifier}+{button}",
        "buttonwithtwomodifiers" => "{modifier1}+{modifier2}+{button}",
        "2dvector" or "vector2" => "UP:{up}/DOWN:{down}/LEFT:{left}/RIGHT:{right}",
        _ => null
    };

    /// <summary>Puts the texts of the parts into their places. Without a format they stand one after the other.</summary>
    public static string FormatCompositeDisplayString(string? format, IReadOnlyDictionary<string, string> parts) =>
        string.IsNullOrEmpty(format) ? string.Join('+', parts.Values)
        : parts.Aggregate(format, static (text, part) => text.Replace($"{{{part.Key}}}", part.Value));

    /// <summary>The same by the kind alone: modifiers have their short names and their usual order.</summary>
    public static string FormatCompositeDisplayStringByType(string? compositeName, IReadOnlyDictionary<string, string> parts) {
        string text = compositeName?.ToLowerInvariant() switch {
            "buttonwithonemodifier" => FormatModifierComposite(parts, ["modifier"], "button"),
            "buttonwithtwomodifiers" => FormatModifierComposite(parts, ["modifier1", "modifier2"], "button"),
            "2dvector" or "vector2" => string.Join('/', directions.Where(parts.ContainsKey).Select(name => $"{name.ToUpperInvariant()}:{parts[name]}")),
            _ => string.Join('+', parts.Select(static part => $"{part.Key}:{part.Value}"))
        };
        return text.Length > 0 ? text : string.Join('+', parts.Values);
    }

    /// <summary>"Ctrl+Shift+M", whatever the order of the modifiers was.</summary>
    public static string FormatModifierComposite(IReadOnlyDictionary<string, string> parts, string[] modifierKeys, string buttonKey) =>
        !parts.TryGetValue(buttonKey, out string? button) ? string.Join('+', parts.Values)
            : string.Join('+', modifierKeys.Where(parts.ContainsKey).Select(name => parts[name]).OrderBy(GetModifierPriority)
                .Select(StandardizeModifierName).Append(button));

    /// <summary>The short name of a modifier, whichever side of the keyboard it is on; other texts stay as they are.</summary>
    public static string StandardizeModifierName(string name) => GetModifierPriority(name) switch {
        0 => "Ctrl",
        1 => "Alt",
        2 => "Shift",
        3 => "Win",
        _ => name
    };

    /// <summary>Its place among the modifiers of a key, from 0; others come last.</summary>
    public static int GetModifierPriority(string name) {
        return Has("ctrl") || Has("control") ? 0 : Has("alt") ? 1 : Has("shift") ? 2 : Has("win") || Has("meta") || Has("cmd") ? 3 : int.MaxValue;

        bool Has(string word) => name.Contains(word, StringComparison.OrdinalIgnoreCase);
    }
}

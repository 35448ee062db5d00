using Client.UI;
using Engine;
using Engine.Inputs;

namespace Vexmoor.InputSystem;

/// <summary>The keys of actions as players read them: by the game's own names, else by what is printed on them.</summary>
public static class InputActionExtensions {
    /// <summary>The keys of an action: "Ctrl+M".</summary>
    public static string? GetEnglishBindingDisplayString(InputAction? action) {
        if (action != null) return GetEnglishDisplayStringFromMapping(action) is { Length: > 0 } text ? text : action.DisplayText;
        Log.Error("Action is null");
        return null;
    }

    /// <summary>The same, if the game has a name for any of them.</summary>
    public static string? GetEnglishDisplayStringFromMapping(InputAction? action) =>
        action is not { Bindings: [var binding, ..] } ? null : binding.Contains('+') ? HandleCompositeBinding(binding) : GetEnglishDisplayNameFromPath(GetStylePath(binding));

    /// <summary>A key and the modifiers before it. None when the game has a name for none of them.</summary>
    public static string? HandleCompositeBinding(string binding) {
        string[] paths = binding.Split('+');
        return Array.Exists(paths, static path => GetEnglishDisplayNameFromPath(GetStylePath(path)) != null)
            ? string.Join('+', paths.Select(static path => GetEnglishDisplayName(Input.KeyAt(path)))) : null;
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
}

using Engine.Assets;

namespace Engine.UI;

/// <summary>Fonts that are shipped with the engine, for everything that has no other.</summary>
internal static class BuiltInFonts {
    static Font? main;

    public static Font Default => main.Alive() ? main : main = Asset.BuiltIn<Font>("Fonts/Default")!;

    public static void Start() {
        Asset.AddBuiltIn("Fonts/Default", static () => {
            var font = Open("default", 4096);           // Latin, Cyrillic, Chinese, Japanese
            font.Fallbacks.Add(Asset.BuiltIn<Font>("Fonts/Signs")!);
            font.Fallbacks.Add(Asset.BuiltIn<Font>("Fonts/Korean")!);
            return font;
        });
        Asset.AddBuiltIn("Fonts/Signs", static () => Open("signs", 1024));          // accents, Thai, pictures
        Asset.AddBuiltIn("Fonts/Korean", static () => Open("korean", 2048));
    }

    public static void Stop() => main = null;

    static Font Open(string file, int side) => new(FontSource.ReadBuiltIn($"fonts/{file}.ttf"), atlasWidth: side, atlasHeight: side);
}

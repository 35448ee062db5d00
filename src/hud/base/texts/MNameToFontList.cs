using Engine;
using Engine.Assets;
using HUD.Font;

namespace Client.Hud;

/// <summary>The fonts of the HUD and the maps.</summary>
public enum EFontName { None, Common }

/// <summary>Which font stands for which name.</summary>
public sealed partial class MNameToFontList : Asset {
    [Stored] public MNameToFont?[]? datas;

    /// <summary>The last one of that name.</summary>
    public MNameToFont? GetData(EFontName name) => datas == null ? null : Array.FindLast(datas, entry => entry?.name == name);
}

[Stored]
public sealed partial class MNameToFont { public EFontName name; public BaseFont? font; }

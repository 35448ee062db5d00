namespace Engine.UI;

/// <summary>Where a link was clicked, in pixels from the lower left; what it leads to, and the text that it stands under.</summary>
public readonly record struct LinkClick(PointerButton Button, float X, float Y, string Link, string Text);

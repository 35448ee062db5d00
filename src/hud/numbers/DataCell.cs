using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Scenes;

namespace Client.Hud;

/// <summary>A style of combat words: a picture, a text with icons beside it, or both. Each moves in its own way.</summary>
public sealed partial class DataCell : Component {
    [Stored] public EPriorityType ePriority = EPriorityType.Middle;
    [Stored] public LetterCell letter = new();
    [Stored] public SpriteCell sprite = new();

    /// <summary>Without a sprite there is no picture.</summary>
    [Stored]
    public sealed partial class SpriteCell { public Sprite? sprite; public MotionPath motionPath = new(); }

    /// <summary>Without a font there is no text.</summary>
    [Stored]
    public sealed partial class LetterCell { public FontCell? fontCell; public LetterIcon[]? iconList; public MotionPath motionPath = new(); }

    /// <summary>A picture in the line of the text.</summary>
    [Stored]
    public sealed partial class LetterIcon { public Sprite? sprite; public IconPosition iconPosition; public Vector2 iconOffset; public float iconScale = 1; }
}

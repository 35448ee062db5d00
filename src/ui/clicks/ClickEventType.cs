namespace Client.UI;

/// <summary>What can happen to a <see cref="ClickEvent"/>.</summary>
public enum ClickEventType { None, Up, Down, Click, DoubleClick, RightClick, MiddleClick, OncePress, LongPress, Exit, Enter, BeginDrag, Count }

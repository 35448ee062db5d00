namespace Client.UI;

/// <summary>What a click would do, as the cursor shows it.</summary>
public enum enum_CursorType { None = -999, NormalAble = 1, Attack, Chat, Door, Expand, HandUp, HandDown, View, Lock, ChatFinal, Expand_R }

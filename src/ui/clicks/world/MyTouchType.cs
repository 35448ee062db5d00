namespace Client.UI;

/// <summary>What lies under a pointer, as the scripts sort it.</summary>
public enum MyTouchType { None, Enemy, Friend, ChatNPC, TravelPoint, WalkUnitArea, Ground = 999 }

/// <summary>How the player leads.</summary>
public enum Tq5GameMode {
    /// <summary>The mouse points at things.</summary>
    OldSchool = 1,
    /// <summary>The mouse turns the view.</summary>
    Fashion,
    /// <summary>Fingers.</summary>
    Mobile
}

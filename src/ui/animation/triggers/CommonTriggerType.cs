namespace Client.UI;

/// <summary>What makes an animation play. The numbers stand in content and scripts.</summary>
public enum CommonTriggerType {
    /// <summary>Its object is switched on.</summary>
    OnEnable = 0,
    OnClick = 1,
    /// <summary>Before the first frame of its object.</summary>
    OnStart = 2,
    OnToggleOn = 3,
    OnToggleOff = 4,
    /// <summary>Its object is switched on for the first time since its window was.</summary>
    OnEnableOnce = 5,
    /// <summary>A list shows it as a cell.</summary>
    OnLoopGrid = 50,
    /// <summary>It has come into another window.</summary>
    OnController = 70,
    /// <summary>Whatever callers agree on; lists bring their rows in with the first.</summary>
    Custom1 = 101, Custom2, Custom3, Custom4, Custom5, Custom6, Custom7, Custom8, Custom9, Custom10, Custom11, Custom12, Custom13, Custom14, Custom15
}

namespace Client.UI;

/// <summary>From which edges of the screen an element keeps away.</summary>
public enum SafeAreaType { All, OnlyHorizontal, OnlyVertical, OnlyHorizontalBilateral, OnlyVerticalBilateral, None }

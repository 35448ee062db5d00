namespace Client.UI;

/// <summary>A whole state in hundredths.</summary>
public struct CompactUILayoutState {
    public int a_x, a_y, p_x, p_y, al, sc;

    /// <summary>The short form of a state.</summary>
    public static CompactUILayoutState FromUILayoutState(UILayoutState state) => new() {
        a_x = FloatToInt(state.anchor.X), a_y = FloatToInt(state.anchor.Y),
        p_x = FloatToInt(state.anchorPos.X), p_y = FloatToInt(state.anchorPos.Y),
        al = FloatToInt(state.alpha), sc = FloatToInt(state.scale)
    };

    /// <summary>The state itself.</summary>
    public readonly UILayoutState ToUILayoutState() =>
        new(new(IntToFloat(a_x), IntToFloat(a_y)), new(IntToFloat(p_x), IntToFloat(p_y)), IntToFloat(al), IntToFloat(sc));

    /// <summary>In hundredths; halves go to the even neighbour.</summary>
    public static int FloatToInt(float value) => CompactUILayoutOverride.FloatToInt(value);
    /// <summary>From hundredths.</summary>
    public static float IntToFloat(int value) => CompactUILayoutOverride.IntToFloat(value);
}

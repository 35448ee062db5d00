namespace Client.Scripts;

/// <summary>What every state keeps at fixed places of its registry. They are the first that <c>luaL_ref</c> gives out.</summary>
static class Slot {
    public const int Raise = 4, Explain = 5, Objects = 6, Classes = 7, Callbacks = 8, Get = 9, Set = 10, Finish = 11, Declare = 12, Limit = 13;
    public const int Vector2 = 14, Vector3 = 15, Vector4 = 16, Quaternion = 17, X = 18, Y = 19, Z = 20, W = 21;
}

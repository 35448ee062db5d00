namespace Client.Scripts;

/// <summary>What every state keeps at fixed places of its registry. They are the first that <c>luaL_ref</c> gives out.</summary>
static class Slot {
    public const int Raise = 4, Explain = 5, Objects = 6, Classes = 7, Callbacks = 8, Get = 9, Set = 10, Finish = 11, Declare = 12;
    public const int Vector2 = 13, Vector3 = 14, Vector4 = 15, Quaternion = 16, X = 17, Y = 18, Z = 19, W = 20;
}

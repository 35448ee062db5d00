namespace Client.Scripts;

/// <summary>What every state keeps at fixed places of its registry. They are the first that <c>luaL_ref</c> gives out.</summary>
static class Slot {
    public const int Raise = 4, Explain = 5, Objects = 6, Classes = 7, Callbacks = 8, Get = 9, Set = 10, Finish = 11, Declare = 12, Limit = 13, Extend = 14;
    public const int Vector2 = 15, Vector3 = 16, Vector4 = 17, Quaternion = 18, X = 19, Y = 20, Z = 21, W = 22;
    public const int AnyVector2 = 23, AnyVector3 = 24, AnyVector4 = 25, AnyQuaternion = 26;       // others are made like these
}

namespace Engine.Inputs;

enum DeviceEventKind : byte { Key, Mouse, Wheel, Finger, Sticks }

/// <summary>What a device has sent, real or simulated.</summary>
record struct DeviceEvent(DeviceEventKind Kind) {
    public Key Key;
    public bool IsDown;                                 // a key or a finger
    public bool IsCancelled;                            // let go because the program lost it, not the player
    public int Finger;
    public Vector2 Position, Movement;                  // sticks: left and right; wheel: steps as movement
}

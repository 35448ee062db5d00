namespace Engine.Inputs;

enum DeviceEventKind : byte { Key, Mouse, Wheel, Finger, Sticks }

/// <summary>What a device has sent, real or simulated.</summary>
record struct DeviceEvent(DeviceEventKind Kind) {
    public double At;                                   // real seconds: when the player did it, not when a frame hears of it
    public Key Key;
    public bool IsDown;                                 // a key or a finger
    public bool IsCancelled;                            // let go because the program lost it, not the player
    public int Finger;
    public Vector2 Position, Movement;                  // sticks: left and right; wheel: steps as movement
}

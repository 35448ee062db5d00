namespace Client.Stage;

/// <summary>What a tuning tool keeps of a camera under a name.</summary>
public sealed class CA_CameraParameter {
    public string cfgName = "";
    public float deltaXZ, deltaY, Pitch, Fov;
}

namespace Client.Stage;

/// <summary>A speed from one second of a play to another.</summary>
public struct MultiStepSpeedData {
    public float startTime, endTime, speed;
}

namespace Client.Content;

/// <summary>How far the packages of a group have come.</summary>
public sealed class DynamicResDownLoadData {
    public readonly Dictionary<string, float> resLoadProcess = [];
    public float time;
}

namespace Client.Chat;

/// <summary>What voice services answer.</summary>
public static class QAVError {
    public const int OK = 0;
}

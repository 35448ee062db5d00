using Client.Base;

namespace Client.Chat;

/// <summary>What the chat does at the start, in each frame and at the end.</summary>
public static class ChatStart {
    public static void Join(AreaSteps steps) { }
}

namespace Engine;

/// <summary>
/// Where a program says what its log can't, or why it ends. The same full disk may have to take that, too: then it is lost, and nothing else is.
/// </summary>
static class ErrorOutput {
    public static void WriteLine(string text) {
        try { Console.Error.WriteLine(text); } catch (IOException) { }
    }
}

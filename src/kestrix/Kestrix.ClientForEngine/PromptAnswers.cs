using Kestrix.Core;

namespace Kestrix.ClientForEngine;

/// <summary>
/// Answers that come inside the call that asks. What is asked from inside such an answer gets its own in a later poll, or a game that
/// tries again at once would never return.
/// </summary>
sealed class PromptAnswers {
    bool isAnswering;

    public void Give(Action answer) {
        if (isAnswering) {
            IOManager.Instance.ExecuteAsync(() => Give(answer));
            return;
        }
        isAnswering = true;
        try {
            answer();
        } finally {
            isAnswering = false;
        }
    }
}

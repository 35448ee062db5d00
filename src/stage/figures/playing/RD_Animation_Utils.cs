/*
 * Turns the text of a play's speeds into steps for RD_AnimationState, and refuses the whole text
 * with a logged error if a part is wrong.
 */
using System.Globalization;
using Vexmoor;

namespace Client.Stage;

/// <summary>Reads what scripts say of plays.</summary>
public static class RD_Animation_Utils {
    /// <summary>
    /// Bounds the array, whose size comes from the text.
    /// </summary>
    const int Most = 1000;

    /// <summary>Reads speeds such as "2|0,0.5,2|1,1.5,0.5": how many, then start, end and speed of each. None when the text is wrong.</summary>
    public static MultiStepSpeedData[]? ParseMultiStepSpeedString(string text) {
        string[] parts = text.Split('|');
        if (!int.TryParse(parts[0], CultureInfo.InvariantCulture, out int count)) return Refuse("format");
        // A negative count fails here too. A larger one than there are parts passes; the steps
        // left over stay at zero and FollowSteps skips them.
        if (count < parts.Length - 1 || count > Most) return Refuse("count");
        var steps = new MultiStepSpeedData[count];
        for (int i = 1; i < parts.Length; i++) {
            string[] numbers = parts[i].Split(',');
            if (numbers.Length != 3) return Refuse("count");
            if (!Read(numbers[0], out float start) || !Read(numbers[1], out float end) || !Read(numbers[2], out float speed)) return Refuse("format");
            // Written so that not-a-number fails as well. Order between steps isn't tested, and
            // FollowSteps takes them as they stand.
            if (!(start >= 0 && start < end && speed > 0)) return Refuse("value");
            steps[i - 1] = new() { startTime = start, endTime = end, speed = speed };
        }
        return steps;

        static bool Read(string number, out float value) => float.TryParse(number, CultureInfo.InvariantCulture, out value);

        MultiStepSpeedData[]? Refuse(string what) {
            GS_Debug.LogError((object)$"RD_Animation_Utils.ParseMultiStepSpeedString failed! invalid param {what}: {text}");
            return null;
        }
    }
}

using Zk;

namespace Client.Showcase;

/// <summary>A module that only phones and their shops have. It gives one answer for each function, as a text says.</summary>
sealed class StandIn(string id, string group) : SDKModule(id, group) {
    readonly Dictionary<string, (string Function, string Data)> answers = [];

    /// <summary>
    /// A line for each function: module, its group or "-", function or "*" for all others,
    /// the function that is answered or "-" for none, and the data.
    /// </summary>
    public static void AddAll(string text) {
        var all = new Dictionary<string, StandIn>();
        foreach (string line in text.Split('\n', StringSplitOptions.RemoveEmptyEntries | StringSplitOptions.TrimEntries)) {
            if (line.StartsWith("//", StringComparison.Ordinal)) continue;
            var words = line.Split(' ', 5, StringSplitOptions.RemoveEmptyEntries | StringSplitOptions.TrimEntries);
            if (words is not [var module, var group, var function, var answered, .. var data]) throw new FormatException($"Not a line for a module: {line}");
            if (!all.TryGetValue(module, out var one)) DesktopSDKBridge.Add(all[module] = one = new(module, group == "-" ? "" : group));
            one.answers[function] = (answered, data.Length > 0 ? data[0] : "");
        }
    }

    public override void Call(string function, string parameters) {
        if (!answers.TryGetValue(function, out var answer) && !answers.TryGetValue("*", out answer)) base.Call(function, parameters);
        else if (answer.Function != "-") Answer(answer.Function, answer.Data);
    }
}

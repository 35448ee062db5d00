using System.Reflection;
using System.Text.RegularExpressions;
using Kestrix.Protocol;

namespace Gate;

/// <summary>Commands that run on a call of the client, or after a time.</summary>
sealed record Block(string Method, IMessage? Pattern, TimeSpan Time, bool Repeats) {
    public List<Command> Commands { get; } = [];

    /// <summary>Whether every field that the pattern names has the same value in the call.</summary>
    public bool Answers(string method, IMessage call) {
        if (method != Method) return false;
        foreach (FieldDescriptor field in call.Descriptor.Fields) {
            Type type = call.GetType();
            if (type.GetProperty("Has" + field.PropertyName) is { } has && !(bool)has.GetValue(Pattern)!) continue;
            PropertyInfo property = type.GetProperty(field.PropertyName)!;
            if (property.GetValue(Pattern) is { } wanted && !wanted.Equals(property.GetValue(call))) return false;
        }
        return true;
    }
}

/// <summary>
/// What a gate does when. Each block begins at the margin with "on CALL", "after TIME" or "every TIME"; its commands stand below it,
/// indented. The first block that fits a call answers it in place of the gate itself.
/// </summary>
sealed partial class Script {
    static readonly TimeSpan shortestPeriod = TimeSpan.FromMilliseconds(1);

    public List<Block> Blocks { get; } = [];

    /// <summary>False when no block says what to do about that call.</summary>
    public bool Answer(GateServer gate, Session session, string method, IMessage call) {
        if (Blocks.Find(block => block.Answers(method, call)) is not { } block) return false;
        Run(gate, session, block.Commands, call);
        return true;
    }

    /// <summary>The client has got in: its time runs from now on.</summary>
    public void Begin(GateServer gate, Session session) {
        foreach (Block block in Blocks.Where(static block => block.Method == "")) Schedule(gate, session, block);
    }

    static void Schedule(GateServer gate, Session session, Block block) => session.After(block.Time, () => {
        Run(gate, session, block.Commands, null);
        if (block.Repeats) Schedule(gate, session, block);
    });

    static void Run(GateServer gate, Session session, IReadOnlyList<Command> commands, IMessage? call, int from = 0) {
        for (int i = from; i < commands.Count && session.IsOpen; i++) {
            if (commands[i].Wait > TimeSpan.Zero) {
                session.After(commands[i].Wait, () => Run(gate, session, commands, call, i + 1));
                return;
            }
            commands[i].Run(gate, session, call);
        }
    }

    public static Script Parse(string text) {
        var script = new Script();
        MessageDescriptor? call = null;
        foreach ((int number, string line) in text.Split('\n').Index()) {
            string content = Comment().Replace(line, "$1").Trim();
            if (content == "") continue;
            try {
                if (!char.IsWhiteSpace(line[0])) script.Blocks.Add(ParseHead(content, out call));
                else if (script.Blocks.Count == 0) throw new NotationException("Commands stand below an 'on', 'after' or 'every'.");
                else script.Blocks[^1].Commands.Add(Command.Parse(content, call));
            } catch (NotationException e) {
                throw new NotationException($"line {number + 1}: {e.Message}");
            }
        }
        return script;
    }

    static Block ParseHead(string line, out MessageDescriptor? call) {
        call = null;
        (string word, string rest) = Typed.Split(line);
        switch (word) {
            case "on":
                (string name, string fields) = Typed.Split(rest);
                MethodDescriptor method = Find(ClientGateReflection.Descriptor.Services[0], name, "a client");
                call = method.InputType;
                return new Block(name, NotationReader.Read(call, fields, null), default, false);
            case "after" or "every":
                TimeSpan time = Typed.Time(rest);
                if (word == "every" && time < shortestPeriod)
                    throw new NotationException($"'every {rest}' would leave no time for anything else. Write every 1ms or more.");
                return new Block("", null, time, word == "every");
            default: throw new NotationException($"'{word}' begins no block. Use 'on CALL', 'after TIME' or 'every TIME'; commands are indented.");
        }
    }

    public static MethodDescriptor Find(ServiceDescriptor service, string name, string who) =>
        service.Methods.FirstOrDefault(method => method.Name == name)
        ?? throw new NotationException($"There is no call '{name}'. What {who} can say: {string.Join(", ", service.Methods.Select(method => method.Name))}.");

    // From a # that stands in no "text" to the end of the line.
    [GeneratedRegex("""^((?:[^"#]|"(?:\\.|[^"\\])*")*)#.*$""")]
    private static partial Regex Comment();
}

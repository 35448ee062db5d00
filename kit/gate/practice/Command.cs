/*
 * Turns a typed line into an action that can be run later, once or repeatedly, on a gate, a
 * client's session and the call being answered. Parse picks the form by the first word and reads
 * the arguments at once, so the action mostly holds finished values. ForOne builds the commands
 * that need a session and marks them with ForClient; ForNetwork and Share build those that change
 * the gate's network. A pause does nothing when run: its length is in Wait, and whoever runs the
 * commands has to keep it.
 */
using Kestrix.Common.Micro;
using Kestrix.Protocol;

namespace Gate;

/// <summary>One thing that the gate can be told to do, in a script or at its prompt.</summary>
sealed record Command(Action<GateServer, Session?, IMessage?> Run, bool ForClient = false, TimeSpan Wait = default) {
    public const string Help = """
          send CALL FIELD=VALUE ...    a call on the client
          push METHOD BYTES            a service's push to all players: push Announce pack(["hello"])
          echo                         the call being answered, back to the client
          wait TIME                    before the next command
          bad short|method             a broken frame that the client must survive
          bad message                  one that only a client on TCP survives
          bad length                   one that ends the connection
          close                        end the client's connection
          silent                       stay connected, but hear and say nothing more
          die                          vanish without a word, and end the gate
          forget                       refuse whoever comes back, until she has logged in anew
          loss|reorder|bad SHARE       change the network: loss 20%
          delay TIME                   one way: delay 150ms
        """;

    /// <summary>Finds mistakes now, not when the command runs.</summary>
    public static Command Parse(string line, MessageDescriptor? call) {
        (string verb, string rest) = Typed.Split(line);
        // Order matters for echo and bad: the case with a condition comes first, and the plain one
        // below takes what it leaves.
        switch (verb) {
            case "send":
                (string name, string fields) = Typed.Split(rest);
                MethodDescriptor method = Script.Find(ClientGateReflection.Descriptor.Services[1], name, "a gate");
                // A trial whose result is dropped: an empty message of the call's type takes the
                // place of the call, so mistakes in the fields show up now. The real reading
                // happens at each run, with the call that is then being answered.
                NotationReader.Read(method.InputType, fields, call?.Parser.ParseFrom([]));
                return ForOne((session, message) => session.Send(name, NotationReader.Read(method.InputType, fields, message)));
            case "push":
                (string push, string arguments) = Typed.Split(rest);
                // Read once, outside the action, since these values don't depend on a call; each
                // run pushes the same array.
                byte[] values = NotationReader.Bytes(arguments);
                return new Command((gate, _, _) => gate.Push(PushType.PUSH_ORG_TYPE_WORLD, [], "PracticeGate", push, values));
            // Works only if a method towards the client takes the very message type of the call,
            // as entityMessage does in both directions. Without a call, or without such a method,
            // the next case refuses.
            case "echo" when call != null && ClientGateReflection.Descriptor.Services[1].Methods.FirstOrDefault(method => method.InputType == call) is { } same:
                return ForOne((session, message) => session.Send(same.Name, message!));
            case "echo": throw new NotationException("There is no call here that could go back as it came.");
            case "wait": return new Command((_, _, _) => { }, true, Typed.Time(rest));
            case "close": return ForOne((session, _) => session.Close());
            case "silent": return ForOne((session, _) => session.FallSilent());
            case "die": return new Command((gate, _, _) => gate.Die());
            // Does nothing when the gate runs another game than the practice one.
            case "forget": return new Command(static (gate, _, _) => (gate.Game as PracticeGame)?.Forget());
            case "loss": return Share(rest, (network, share) => network.Loss = share);
            case "reorder": return Share(rest, (network, share) => network.Reorder = share);
            // A frame's name wins: bad short sends one broken frame now, while bad 20% matches no
            // name and sets the share of broken frames below.
            case "bad" when Array.Find(BadFrame.All, bad => bad.Name == rest) is { } bad: return ForOne((session, _) => session.SendBad(bad));
            case "bad": return Share(rest, (network, share) => network.Bad = share);
            case "delay":
                TimeSpan delay = Typed.Time(rest);
                return ForNetwork(network => network.Delay = delay);
            default: throw new NotationException($"There is no command '{verb}'. There are:\n{Help}");
        }
    }

    /// <summary>
    /// The session must be there when such a command runs; the call may still be null.
    /// </summary>
    static Command ForOne(Action<Session, IMessage?> run) => new((_, session, call) => run(session!, call), true);

    /// <summary>
    /// The share is read before the command is built, so a mistake in it is reported by Parse.
    /// </summary>
    static Command Share(string text, Action<BadNetwork, double> set) {
        double share = Typed.Share(text);
        return ForNetwork(network => set(network, share));
    }

    /// <summary>
    /// Changes the one network object of the gate, so no session is needed. The note comes after
    /// the change and shows the new state: on an otherwise clean network, loss 20% prints loss 20%,
    /// reorder 0%, bad 0%, delay 0ms.
    /// </summary>
    static Command ForNetwork(Action<BadNetwork> change) => new((gate, _, _) => {
        change(gate.BadNetwork);
        gate.Traffic.Note($"the network is now: {gate.BadNetwork}");
    });
}

/*
 * Runs the client's network manager, its Lua scripts and a practice gate in one process, so that
 * derived tests drive the game with Lua text and read Lua globals for the outcome. The constructor
 * loads the script modules and opens the gate; Start must come next, as it sets up the manager and
 * runs the Prelude whose callbacks fill those globals. Play goes from login to the world, and
 * Until is the pump beneath it, polling the manager until a Lua condition holds.
 */
using System.Buffers.Binary;
using System.Text;
using Client.Base;
using Client.Net;
using Client.Scripts;
using Engine;
using Engine.Tests;
using Gate;
using Vexmoor;

namespace Client.Tests.Net;

/// <summary>A game's scripts, and a practice gate with its game, in one process and for real.</summary>
public abstract class ScriptsOnline : EngineTest {
    /// <summary>
    /// Callbacks put what they hear into global tables, which Until and Ask read. The metatable of
    /// messages.on answers only for kinds without a handler, so those land in heard as kind:body,
    /// while 3 and 4 do not. A login that brings no token sets token to false, not nil.
    /// </summary>
    const string Prelude = """
        net, messages = NW_VUVNetworkManager.Instance, require "messages"
        results, services, heard, answers, pushes = {}, {}, {}, {}, {}
        net:SetConnectionSuccessfulCallback(
            function(result) results[#results + 1] = result if onResult then onResult(result) end end,
            function(result) services[#services + 1] = result if onService then onService(result) end end, nil, nil, function(why) kicked = why end)
        net:SetSessionMicroRequestCallBack(function(name, address, length) pushes[#pushes + 1] = name .. "=" .. net:ReadBytes(address, length) end)
        setmetatable(messages.on, { __index = function(_, kind) return function(body) heard[#heard + 1] = kind .. ":" .. body end end })
        messages.on[3] = function()
            net:GetEngineClientAccountAndToken(function(name) account = name end)
            net:SendMessage(3, "")
        end
        messages.on[4] = function() visits = (visits or 0) + 1 end

        function login(address, ticket)
            token = nil
            net:SetToken(ticket or "practice-ticket")
            net:ConnectToMicroServer({ address }, function(given) token = given or false end, false)
        end
        function enter(address) net:ConnectToGameServer({ address }, "1", "practice") end
        function ask(what)
            net:SendMicroMessage("EchoService", "say", what, function(status, answer) answers[#answers + 1] = status .. ":" .. (answer or "") end)
        end
        """;

    readonly SharedText traffic = new();

    protected ScriptsOnline() {
        Kestrix.Common.Utils.GatePublicKey = GateKey.PublicPem;
        NetStart.Join(new AreaSteps());
        OpenScripts();
        GateServer = OpenGate(FreePort.Find());
    }

    static void OpenScripts() {
        LA_LuaManager.Instance.Init(true);
        foreach (string module in new[] { "safely", "messages" }) {
            // The source goes in through a global, so it needs no quoting inside the chunk.
            // Preloading belongs to one Lua state and must be done again after each Init.
            State.Global.Set("text", File.ReadAllText(Path.Combine(AppContext.BaseDirectory, module + ".lua")));
            State.DoString($"package.preload.{module} = load(text, '{module}.lua')");
        }
    }

    /// <summary>These scripts end, and others begin.</summary>
    protected static void Restart() {
        LA_LuaManager.Instance.UnInit(true);
        Manager.ForgetScripts();
        OpenScripts();
        State.DoString(Prelude);
    }

    private protected GateServer GateServer { get; private set; }

    protected string Address => $"127.0.0.1:{GateServer.Port}";

    protected static NW_VUVNetworkManager Manager => NW_VUVNetworkManager.Instance;

    protected static LuaEnv State => LA_LuaManager.Instance.GetLuaGlobalEnv()!;

    GateServer OpenGate(int port) => new(port, new BadNetwork(), new Traffic(traffic)) { Game = new PracticeGame() };

    protected void Start(bool kcp = false) {
        GS_Debug.m_bShowLog = false;
        Manager.Init(false, kcp, false, false);
        State.DoString(Prelude);
    }

    /// <summary>Many messages in one, as servers send them.</summary>
    protected static byte[] Batch(params (uint Kind, string Body)[] messages) {
        var batch = new List<byte>();
        foreach (var (kind, body) in messages) {
            Span<byte> head = stackalloc byte[8];
            // The length counts the body without its 8 bytes of head: kind 4 with body hi gives
            // 00000002 00000004 6869.
            BinaryPrimitives.WriteInt32BigEndian(head, body.Length);
            BinaryPrimitives.WriteUInt32BigEndian(head[4..], kind);
            batch.AddRange([.. head, .. Encoding.ASCII.GetBytes(body)]);
        }
        return [.. batch];
    }

    /// <summary>Like a server that crashes.</summary>
    protected void KillGate() {
        GateServer.Do("die");
        GateServer.Ended.Task.Ends();
        GateServer.Dispose();
    }

    /// <summary>
    /// The port of the gate that ended is used again, so Address stays the same.
    /// </summary>
    protected void ReviveGate() => GateServer = OpenGate(GateServer.Port);

    /// <summary>The player stands in the world.</summary>
    protected void Play() {
        State.DoString($"login('{Address}')");
        Until("token");
        State.DoString($"enter('{Address}')");
        Arrive();
    }

    /// <summary>Waits until the player is in the world, and known to the services.</summary>
    protected void Arrive() {
        Until("visits");
        // Clearing visits lets a later Arrive wait for a new entry. The count of 1 needs answers
        // to be empty beforehand, so it is emptied again below.
        State.DoString("ask('who') visits = nil");
        Until("#answers == 1");
        State.DoString("answers = {}");
    }

    /// <summary>
    /// The cast only unboxes: T must be the very type the Lua binding returns, and null fails for a
    /// value type.
    /// </summary>
    protected static T? Ask<T>(string expression) => (T?)State.DoString($"return {expression}")[0];

    protected void Until(string condition) {
        // Compiled once and called each round. The and/or turns any Lua value into a boolean: 0
        // counts as true, nil as false.
        using var test = (LuaFunction)State.DoString($"return function() return ({condition}) and true or false end")[0]!;
        bool isTrue = App.RunUntil(() => {
            Manager.Poll();
            return test.Ask<bool>();
        });
        if (isTrue) return;
        var heard = Ask<string>("table.concat(results, ' ') .. ' | ' .. table.concat(heard, ' ')");
        Assert.Fail($"waited in vain for {condition}; heard {heard}\n{string.Join('\n', Errors)}\n{traffic}");
    }

    /// <summary>Those errors were meant to be told.</summary>
    protected void Expect(params string[] beginnings) {
        // Each text must remove at least one error, wherever in it the text stands. Two texts that
        // match only the same error fail, since the first removes it.
        foreach (string beginning in beginnings) Assert.NotEqual(0, Errors.RemoveAll(error => error.Contains(beginning, StringComparison.Ordinal)));
    }

    public override void Dispose() {
        // The manager holds callbacks into the Lua state, so it ends first.
        Manager.UnInit();
        GS_Debug.m_bShowLog = true;
        LA_LuaManager.Instance.UnInit(true);
        GateServer.Dispose();
        base.Dispose();
    }
}

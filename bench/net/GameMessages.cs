/*
 * Compares three ways to bring a thousand messages to a Lua script: packed into one batch, handed
 * over one at a time, and by a direct call of the script for each. The first two go through the
 * network manager and reach the script's callback by way of Poll; the third leaves the manager
 * out. App, scripts and manager are set up once, in that order, and the three local functions then
 * share the script's counter.
 */
using System.Buffers.Binary;
using Client.Base;
using Client.Net;
using Client.Scripts;
using Engine;

namespace Bench;

public static class GameMessages {
    const int Count = 1000, BodyBytes = 40;

    [Bench("net/messages", "a thousand messages of the game server in one frame, to a script: in groups, beside one call of the script for each")]
    public static void Run(BenchReport report) {
        string folder = Directory.CreateTempSubdirectory("bench").FullName;
        App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = folder });
        try {
            NetStart.Join(new AreaSteps());
            var scripts = LA_LuaManager.Instance;
            scripts.Init(true);
            var env = scripts.GetLuaGlobalEnv()!;
            var manager = NW_VUVNetworkManager.Instance;
            manager.Init(false, false, false, false);
            // All three ways add to heard: the callback adds the first slot of the shared list,
            // Take adds 1. The callback refers to list, which keeps the pinned table alive. Heard
            // gives the sum back as a float and sets it to 0, so each round starts afresh.
            env.DoString("""
                local net, list, access = NW_VUVNetworkManager.Instance, {}, LuaArrAccessAPI.CreateLuaShareAccess()
                for i = 1, 256 do list[i] = 0 end
                lua_safe_pin_bind(list, access)
                heard = 0
                net:SetSessionRequestCallbackArray(function() heard = heard + list[1] end, 64, access)
                settings, chosen = { 64, 1024, 0.165, 0.099, 1 }, LuaArrAccessAPI.CreateLuaShareAccess()
                lua_safe_pin_bind(settings, chosen)
                net:SetQSSetting(chosen)
                function Take(kind, body) heard = heard + 1 end
                function Heard() local all = heard heard = 0 return all + 0.0 end
                """);
            byte[] body = new byte[BodyBytes], batch = new byte[Count * (8 + BodyBytes)];
            for (int i = 0; i < Count; i++) {
                // Each message is 8 bytes of head and 40 of body, 48 in all. The third one starts
                // at byte 96 with the length of its body, without the head, and has its kind at
                // byte 100, both with the high byte first.
                BinaryPrimitives.WriteInt32BigEndian(batch.AsSpan(i * (8 + BodyBytes)), BodyBytes);
                BinaryPrimitives.WriteInt32BigEndian(batch.AsSpan(i * (8 + BodyBytes) + 4), 700);
            }
            using LuaFunction take = env.Global.Get<LuaFunction>("Take")!, heard = env.Global.Get<LuaFunction>("Heard")!;
            // Kept in a variable, since turning the method into a delegate inside the loop would
            // make a new object for each call and add to the memory counted.
            Action<uint, byte[]> callEach = take.Run;
            double InBatch() {
                // The whole thousand goes in as the body of a single message of kind 2. Poll has
                // to run before the counter is read.
                manager.OnMsgReceived(2, batch.AsMemory());
                manager.Poll();
                return heard.Ask<double>();
            }
            double Alone() {
                // All of them share one body, so the time holds no making of arrays.
                for (int i = 0; i < Count; i++) manager.OnMsgReceived(700, body.AsMemory());
                manager.Poll();
                return heard.Ask<double>();
            }
            double OneByOne() {
                for (int i = 0; i < Count; i++) callEach(700, body);
                return heard.Ask<double>();
            }
            report.Compare($"{Count:N0} messages, in a batch", InBatch, "a call for each", OneByOne);
            report.Compare($"{Count:N0} messages, each alone", Alone, "a call for each", OneByOne);
            report.Allocated($"{Count:N0} messages, in a batch", () => InBatch());
            report.Allocated($"{Count:N0} messages, each alone", () => Alone());
            report.Allocated($"{Count:N0} messages, a call for each", () => OneByOne());
        } finally {
            // The app goes first, as the folder is its own until it has stopped.
            App.Stop();
            Directory.Delete(folder, true);
        }
    }
}

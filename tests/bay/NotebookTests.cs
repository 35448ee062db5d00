using System.Globalization;
using Bay;
using Client.Bay;
using Client.Net;
using Engine;
using Kestrix.Common;
using Kestrix.GameHost;
using Kestrix.GameHost.Fake;

namespace Client.Tests;

public sealed class NotebookTests {
    /// <summary>
    /// One player on three machines, while the town and her games end, are killed, copied and put back: she always has the sum of what she has done.
    /// ROUNDS=1000 plays so many, and SEED=… the one that a message names.
    /// </summary>
    [Fact]
    public void Whatever_ends_in_the_middle_she_has_all_that_she_has_done() {
        static int? Setting(string name) => int.TryParse(Environment.GetEnvironmentVariable(name), CultureInfo.InvariantCulture, out int value) ? value : null;
        int? seed = Setting("SEED");
        int first = seed ?? Random.Shared.Next(1_000_000_000), rounds = seed == null ? Setting("ROUNDS") ?? 10 : 1;
        List<string> faults = [];
        string folder = Directory.CreateTempSubdirectory("notebook").FullName;
        App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = folder + "/data" });
        WorldServer.Address = "town.test";
        try {
            for (int round = first; round < first + rounds; round++) {
                using var life = new Life(Path.Combine(folder, $"{round}"), round);
                if (life.Live() is { } fault) faults.Add($"SEED={round}: {fault}");
            }
        } finally {
            WorldServer.Address = null;
            App.Stop();
            Directory.Delete(folder, true);
        }
        Assert.True(faults.Count == 0, $"{faults.Count} of {rounds} rounds differ:\n{string.Join('\n', faults.Take(1))}{string.Join(", ", Life.T)}");
    }

    [Fact]
    public void What_she_does_in_the_last_frame_is_noted() {
        string folder = Directory.CreateTempSubdirectory("last").FullName;
        App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = folder });
        try {
            for (int i = 0; i < 2; i++) {
                var town = new TownWorld("fisher 0 0 0 0 0");
                bool isIn = false;
                town.Arrived += () => isIn = true;
                Waiting.Until(() => isIn, () => town.Update(0.02f, 2, 1, 0, 0, 0));
                if (i > 0) Assert.Equal((3, 1, "Good night", "skin=tan"), (town.Has("Coin"), town.Done("lit angler"), town.Read("motto"), town.Look));
                town.Give("Coin", 3);
                town.Note("lit angler", 1);
                town.Write("motto", "Good night");
                town.Look = "skin=tan";
                town.Close();
            }
        } finally {
            App.Stop();
            Directory.Delete(folder, true);
        }
    }

    sealed class Life : IDisposable {
        const int Steps = 80;
        public static Dictionary<string, double> T = [];

        readonly Random random;
        readonly string folder;
        readonly List<string> story = [];
        readonly List<Find> finds = [];
        readonly Machine[] machines;
        LocalWorld? town;
        string guest = "Guest 1";                       // whom the town lets in
        GuestOnClient? last;                            // whom the town has let in
        string? fault;
        int accounts, runs;

        public Life(string folder, int seed) {
            (this.folder, random) = (folder, new(seed));
            Directory.CreateDirectory(folder);
            machines = [.. Enumerable.Range(1, 3).Select(i => new Machine(i, Path.Combine(folder, $"machine{i}")) { Account = guest })];
        }

        string TownFile => Path.Combine(folder, "town.json");
        string Backup => TownFile + ".backup";          // none: from before anybody came

        /// <summary>Gives what is wrong at the end.</summary>
        public string? Live() {
            for (int step = 0; step < Steps && fault == null; step++) {
                Machine machine = machines[random.Next(machines.Length)];
                switch (random.Next(40)) {
                    case < 3: if (town == null) Open(); else EndTown(); break;
                    case < 6: KillTown(); break;
                    case < 10: SaveTown(); break;
                    case < 13: End(machine); break;
                    case < 16: Kill(machine); break;
                    case < 23: Enter(machine); break;
                    case 23: CopyTown(); break;
                    case 24: PutBack(); break;
                    case 25: Replace(machine); break;
                    case 26: MakeAccount(machine); break;
                    default: Search(machine); break;
                }
                for (int frames = random.Next(4); frames > 0; frames--) Pass();
            }
            foreach (string account in finds.Select(static find => find.Account).Distinct().ToArray()) {
                foreach (Machine machine in machines) SignIn(machine, account);
                MeetAll();
            }
            return fault;
        }

        void Check(Machine machine) {
            Find[] its = [.. finds.Where(find => find.Account == machine.Account && !find.IsUndone)];
            (int, int) has = (machine.Notes!.Things.Get("Shell"), machine.Notes.Deeds.Get("most")),
                should = (its.Sum(static find => find.Number), its.Max(static find => (int?)find.Most) ?? 0);
            if (has != should) fault ??= $"{machine.Account} has {has} in place of {should} on machine {machine.Number}\n  {string.Join("\n  ", story)}";
        }

        // ---- the town

        void Open() {
            story.Add($"the town opens for {guest}");
            long t0 = System.Diagnostics.Stopwatch.GetTimestamp();
            town = LocalWorld.Start(Town.Of("fisher 0 0 0 0 0"), TownFile, guest);
            T["open"] = T.GetValueOrDefault("open") + System.Diagnostics.Stopwatch.GetElapsedTime(t0).TotalSeconds;
        }

        void EndTown() {
            story.Add("the town ends");
            long t0 = System.Diagnostics.Stopwatch.GetTimestamp();
            town?.Dispose();
            T["end"] = T.GetValueOrDefault("end") + System.Diagnostics.Stopwatch.GetElapsedTime(t0).TotalSeconds;
            (town, last) = (null, null);
            foreach (Machine machine in machines) machine.Player = null;
        }

        void KillTown() {
            if (town == null) return;
            File.Copy(TownFile, TownFile + ".then", true);
            EndTown();
            story.Add("… by a kill");
            File.Move(TownFile + ".then", TownFile, true);
        }

        /// <summary>As it does by itself every ten seconds; then it tells her game.</summary>
        void SaveTown() {
            if (town == null) return;
            story.Add("the town saves");
            foreach (Guest guest in town.Server.GetServerAvatars().OfType<Guest>()) guest.SaveEntity(null);
            var store = (LocalStore)town.Server.StoreImpl;
            town.Update(0.01f);
            long t0 = System.Diagnostics.Stopwatch.GetTimestamp();
            for (int i = 0; i < 2; i++) store.FlushNow();
            T["save"] = T.GetValueOrDefault("save") + System.Diagnostics.Stopwatch.GetElapsedTime(t0).TotalSeconds;
            Pass();
        }

        void CopyTown() {
            MeetAll();
            story.Add("the town is copied");
            File.Copy(TownFile, Backup, true);
            foreach (Find find in finds) find.IsCopied = true;
        }

        /// <summary>It has what it had then, and what was done since by games that are still open. Whom it didn't know then brings all that she has.</summary>
        void PutBack() {
            MeetAll();
            foreach (Machine machine in machines) End(machine);
            Machine[] open = random.GetItems(machines, random.Next(3));
            foreach (Machine machine in open) {
                Enter(machine);
                Search(machine);
                for (int frames = random.Next(4); frames > 0; frames--) Pass();
                if (random.Next(2) == 0) SaveTown();
            }
            EndTown();
            story.Add("the town is put back");
            File.Delete(TownFile);
            if (File.Exists(Backup)) {
                File.Copy(Backup, TownFile);
                foreach (Find find in finds) find.IsUndone |= !find.IsCopied && machines.All(machine => machine.Notes == null || machine.Run != find.Run);
            }
            foreach (Machine machine in open) {
                Enter(machine);
                for (int frames = 0; frames < 4; frames++) Pass();
            }
        }

        // ---- her games

        void Begin(Machine machine) {
            if (machine.Notes != null) return;
            story.Add($"game {machine.Number} begins");
            (machine.Notes, machine.Run) = (new Notebook(machine.Folder), ++runs);
        }

        void Enter(Machine machine) {
            Begin(machine);
            if (guest != machine.Account) {
                EndTown();
                guest = machine.Account;
            }
            if (town == null) Open();
            story.Add($"game {machine.Number} comes in");
            foreach (Machine other in machines) other.Player = null;
            if (last != null) town!.Client.Start(true);
            long t0 = System.Diagnostics.Stopwatch.GetTimestamp();
            Waiting.Until(() => town!.Player is GuestOnClient { Arrivals: > 0 } player && player != last, () => town!.Update(0.01f));
            T["enter"] = T.GetValueOrDefault("enter") + System.Diagnostics.Stopwatch.GetElapsedTime(t0).TotalSeconds;
            machine.Player = last = (GuestOnClient)town!.Player!;
            int was = machine.Notes!.Things.Get("Shell");
            string told = $"{machine.Player.Id[^4..]} {machine.Player.Things?.GetValueOrDefault("Shell")} {string.Join(" ", machine.Player.Told!)}";
            Waiting.Until(() => machine.Notes!.Arrive(machine.Player, guest), () => town!.Update(0.01f));
            story[^1] += $": {was}, the town {told}, now {machine.Notes!.Things.Get("Shell")}";
        }

        /// <summary>She finds some shells, or spends what she has found since her game began.</summary>
        void Search(Machine machine) {
            Begin(machine);
            int has = finds.Where(find => find.Run == machine.Run && find.Account == machine.Account).Sum(static find => find.Number);
            var find = new Find(machine.Account, machine.Run, random.Next(-Math.Min(has, 5), 9));
            finds.Add(find);
            story.Add($"game {machine.Number} finds {find.Number}");
            Notebook notes = machine.Notes!;
            notes.Change(notes.Things, "Shell", notes.Things.Get("Shell") + find.Number);
            if (find.Number > notes.Deeds.Get("most")) notes.Change(notes.Deeds, "most", find.Most = find.Number);
            Write(machine);
        }

        void End(Machine machine) {
            if (machine.Notes == null) return;
            story.Add($"game {machine.Number} ends");
            machine.Notes.Close(machine.Player);
            (machine.Notes, machine.Player) = (null, null);
        }

        void Kill(Machine machine) {
            if (machine.Notes == null) return;
            Copy(machine.Folder, machine.Folder + ".then");
            machine.Notes.Close();
            story.Add($"game {machine.Number} is killed");
            Copy(machine.Folder + ".then", machine.Folder);
            (machine.Notes, machine.Player) = (null, null);
        }

        /// <summary>By a new one, or by a copy of another one.</summary>
        void Replace(Machine machine) {
            MeetAll();
            Machine other = machines[random.Next(machines.Length)];
            End(machine);
            End(other);
            story.Add($"machine {machine.Number} is replaced by {(other == machine ? "a new one" : $"a copy of {other.Number}")}");
            if (other == machine) Directory.Delete(machine.Folder, true);
            else Copy(other.Folder, machine.Folder);
            machine.Account = other.Account;
        }

        void MakeAccount(Machine machine) {
            MeetAll();
            End(machine);
            Enter(machine);
            Search(machine);
            for (int frames = 0; frames < 4; frames++) Pass();
            // She brings along what she has changed since her game began.
            int shells = machine.Notes!.Things.Get("Shell"), most = finds[^1].Most;
            SignIn(machine, $"Mira {++accounts}");
            finds.Add(new(machine.Account, machine.Run, shells) { Most = most });
            Enter(machine);
            CopyTown();
        }

        void SignIn(Machine machine, string account) {
            story.Add($"game {machine.Number} is {account}'s");
            machine.Account = account;
        }

        /// <summary>All come in, one after the other, until each knows what the others have done, and the town has it on its disk.</summary>
        void MeetAll() {
            story.Add("all meet");
            int told = story.Count;
            for (int i = 0; i < 2; i++)
                foreach (Machine machine in machines) {
                    Enter(machine);
                    for (int frames = 0; frames < 4; frames++) Pass();
                    SaveTown();
                    if (i == 1) Check(machine);
                }
            if (fault == null) story.RemoveRange(told, story.Count - told);
        }

        void Pass() {
            town?.Update(0.01f);
            foreach (Machine machine in machines) if (machine.Notes != null) Write(machine);
        }

        void Write(Machine machine) {
            machine.Notes!.Update(10, machine.Player);
            long t0 = System.Diagnostics.Stopwatch.GetTimestamp();
            machine.Notes.Writing.Wait();
            T["write"] = T.GetValueOrDefault("write") + System.Diagnostics.Stopwatch.GetElapsedTime(t0).TotalSeconds;
        }

        static void Copy(string from, string to) {
            if (Directory.Exists(to)) Directory.Delete(to, true);
            Directory.CreateDirectory(to);
            if (Directory.Exists(from)) foreach (string file in Directory.GetFiles(from)) File.Copy(file, Path.Combine(to, Path.GetFileName(file)));
        }

        public void Dispose() {
            foreach (Machine machine in machines) End(machine);
            EndTown();
            Directory.Delete(folder, true);
        }
    }

    sealed class Machine(int number, string folder) {
        public int Number => number;
        public string Folder => folder;
        public string Account = "";
        public Notebook? Notes;
        public int Run;                                 // of her game
        public GuestOnClient? Player;
    }

    sealed record Find(string Account, int Run, int Number) {
        public int Most;                                // noted as the most that she has ever found at once
        public bool IsCopied, IsUndone;
    }
}

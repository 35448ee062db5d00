/*
 * Checks that the notebook on a player's machine and the town's own record agree on what she has,
 * whatever ends, is copied or is lost in between. Two tests play TownWorld alone; the others play
 * a Life, which runs a LocalWorld and some Machines by turns. Its finds are the truth: Search adds
 * to them and to the bag, the bag's scripts pass numbers to the Notebook, and Pass carries these
 * to disk and town. Enter has to come before whatever needs the town's player, and MeetAll brings
 * the machines together and compares them with the finds.
 */
using System.Globalization;
using System.Runtime.CompilerServices;
using Bay;
using Client.Bay;
using Client.Net;
using Client.Scripts;
using Engine;
using Kestrix.Core;
using Kestrix.GameHost;
using Kestrix.GameHost.Fake;

namespace Client.Tests;

public sealed class NotebookTests : IDisposable {
    readonly string folder = Directory.CreateTempSubdirectory("notebook").FullName;

    /// <summary>
    /// The address is static and would outlast the test, so Dispose clears it; tests that play
    /// TownWorld by itself set it to null first.
    /// </summary>
    public NotebookTests() {
        App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = folder + "/data" });
        WorldServer.Address = "town.test";
    }

    public void Dispose() {
        WorldServer.Address = null;
        // Stopped before the folder goes, as its persistent folder lies within.
        App.Stop();
        Directory.Delete(folder, true);
    }

    /// <summary>
    /// One player on three machines, while the town and her games end, are killed, copied and put back: she always has the sum of what she has done.
    /// ROUNDS=1000 plays so many, and SEED=… the one that a message names.
    /// </summary>
    [Fact]
    public void Whatever_ends_in_the_middle_she_has_the_sum_of_what_she_has_done() {
        static int? Setting(string name) => int.TryParse(Environment.GetEnvironmentVariable(name), CultureInfo.InvariantCulture, out int value) ? value : null;
        int seed = Setting("SEED") ?? Random.Shared.Next(1_000_000_000);
        // A given SEED is played once. Without it the seed grows by one each round: ROUNDS=3 from
        // 500 plays 500, 501 and 502, and a failure names its own.
        for (int left = Setting("SEED") == null ? Setting("ROUNDS") ?? 10 : 1; left > 0; left--, seed++) {
            using var life = new Life(Path.Combine(folder, $"{seed}"), seed);
            life.Live();
        }
    }

    [Fact]
    public void What_she_does_in_the_last_frame_is_noted() {
        WorldServer.Address = null;
        for (int i = 0; i < 2; i++) {
            var town = new TownWorld("fisher 0 0 0 0 0");
            bool isIn = false;
            town.Arrived += () => isIn = true;
            Waiting.Until(() => isIn, () => town.Update(0.02f, 2, 1, 0, 0, 0));
            if (i > 0) Assert.Equal((3, 1, "Good night", "skin=tan"), (town.Has("Coin"), town.Done("lit angler"), town.Read("motto"), town.Look));
            // No Update follows, so it is up to Close to keep these four; the second round reads
            // them.
            town.Give("Coin", 3);
            town.Note("lit angler", 1);
            town.Write("motto", "Good night");
            town.Look = "skin=tan";
            town.Close();
        }
    }

    /// <summary>Else it would be gone the next time; and once it is megabytes, a town that has forgotten her can't be told, and never lets her in.</summary>
    [Fact]
    public void She_has_no_more_than_the_town_keeps() {
        WorldServer.Address = null;
        string[] Play(bool isFirst) {
            var town = new TownWorld("fisher 0 0 0 0 0");
            bool isIn = false;
            town.Arrived += () => isIn = true;
            Waiting.Until(() => isIn, () => town.Update(0.02f, 2, 1, 0, 0, 0));
            // 600 deeds are more than the 512 that are kept, and text i has 2 * i characters:
            // number 9 with 18 comes back whole, number 99 with 198 does not.
            for (int i = 0; isFirst && i < 600; i++) town.Note($"{i}", 1);
            for (int i = 0; isFirst && i < 100; i++) town.Write($"{i}", string.Concat(Enumerable.Repeat("\"灯", i)));
            string[] has = [.. Enumerable.Range(0, 600).Select(i => $"{i} {town.Done($"{i}")} {town.Read($"{i}")}")];
            town.Close();
            return has;
        }
        string[] before = Play(true);
        // The blanks around the 1 make it the value of the deed; the number in front has none
        // before it, so deed 1 isn't counted by its name.
        Assert.Equal((512, true, false), (before.Count(static one => one.Contains(" 1 ")), before[9].EndsWith('灯'), before[99].EndsWith('灯')));
        // The second play notes nothing, so it sees just what was kept; the first must not have
        // shown her more than that.
        Assert.Equal(before, Play(false));
    }

    [Fact]
    public void The_town_knows_how_far_it_has_heard_her_on_whichever_machine_she_is_most() {
        using var life = new Life(Path.Combine(folder, "many"), 1, 10);
        foreach (Machine machine in life.Machines) {
            // Machine 0 comes in after each of the others, so it is there eleven times and each of
            // them once, with foreign finds between its own.
            foreach (Machine one in (Machine[])[machine, life.Machines[0]]) {
                life.Enter(one);
                life.Search(one);
                life.Pass();
                life.End(one);
            }
        }
        life.Search(life.Machines[0]);
        life.MeetAll();
    }

    /// <summary>Numbers come together; of a text, and of a deed that began anew, there is only one.</summary>
    [Fact]
    public void The_last_one_counts() {
        using var life = new Life(Path.Combine(folder, "last"), 1);
        (Machine here, Machine there) = (life.Machines[0], life.Machines[1]);
        void Write(Machine machine, string motto, int asked) {
            machine.Notes!.Change(machine.Notes.Texts, "motto", motto);
            machine.Notes.Change(machine.Notes.Deeds, "asked", asked);
            for (int frames = 0; frames < 4; frames++) life.Pass();
            life.SaveTown();
        }
        life.Enter(here);
        Write(here, "one", 3);
        // CopyTown lets every machine come in, so the first one has to enter again afterwards. The
        // copy holds one and 3.
        life.CopyTown();
        life.Enter(here);
        Write(here, "two", 5);
        life.End(here);
        life.Enter(here);
        Write(here, "three", 0);
        life.PutFileBack();
        // The town is back at one and 3, but this notebook knows the later three and 0; the later
        // wins, not the larger.
        life.Enter(here);
        Assert.Equal(("three", 0), (here.Notes!.Texts.Get("motto"), here.Notes.Deeds.Get("asked")));

        life.End(there);
        // Begun without Enter, so machine.Player is null and what is written stays with this
        // machine; when it comes in at last, five and 2 are newer and win.
        life.Begin(there);
        Write(there, "four, while the town is away", 1);
        life.Enter(here);
        Write(here, "five", 2);
        life.Enter(there);
        Assert.Equal(("five", 2), (there.Notes!.Texts.Get("motto"), there.Notes.Deeds.Get("asked")));
    }

    /// <summary>On whichever machine that was, and also while the town was away.</summary>
    [Fact]
    public void She_wears_what_she_has_put_on_last() {
        using var life = new Life(Path.Combine(folder, "clothes"), 1);
        (Machine here, Machine there) = (life.Machines[0], life.Machines[1]);
        void Wear(Machine machine, string look) {
            machine.Notes!.Wear(look, machine.Player);
            for (int frames = 0; frames < 4; frames++) life.Pass();
        }
        string Worn(Machine machine) {
            life.Enter(machine);
            // Her notebook may have no look of its own; then what the town tells counts.
            return machine.Notes!.Look != "" ? machine.Notes.Look : machine.Player!.Look!;
        }
        life.Enter(here);
        Wear(here, "skin=tan");
        life.SaveTown();
        life.End(here);
        Assert.Equal("skin=tan", Worn(there));
        Wear(there, "skin=pale");
        life.SaveTown();
        life.End(there);
        Assert.Equal("skin=pale", Worn(here));
        Wear(here, "skin=tan");
        life.SaveTown();
        // With the town ended there is no player, so dark is known to the notebook alone, while
        // the town's file still says tan.
        life.EndTown();
        Wear(here, "skin=dark");
        life.End(here);
        Assert.Equal("skin=dark", Worn(here));
    }

    /// <summary>
    /// Whoever takes a name brings along all that she has as a guest, also of earlier days, and nothing of another account.
    /// Nothing is left of one that she closes.
    /// </summary>
    [Fact]
    public void Accounts_have_their_own() {
        using var life = new Life(Path.Combine(folder, "accounts"), 1);
        Machine here = life.Machines[0];
        int Pearls(string account, int more) {
            life.SignIn(account);
            life.Enter(here);
            int has = here.Notes!.Things.Get("Pearl");
            here.Notes.Change(here.Notes.Things, "Pearl", has + more);
            life.Pass();
            life.Pass();
            return has;
        }
        Assert.Equal(0, Pearls("Guest", 3));
        here.Notes!.Wear("skin=tan", here.Player);
        life.SaveTown();
        life.End(here);
        // Mira takes over the guest's 3 and then has 4. Jonas finds them taken, but the guest
        // herself keeps her 3 and gets to 8; of these later 5 Mira sees nothing, so she still has
        // 4.
        Assert.Equal(3, Pearls("Mira", 1));
        Assert.Equal("skin=tan", here.Notes!.Look);
        Assert.Equal(0, Pearls("Jonas", 0));
        Assert.Equal(3, Pearls("Guest", 5));
        Assert.Equal(4, Pearls("Mira", 2));
        // Ended before its file is deleted, or the ending town could write it again. After that
        // the 6 can come from the notebook alone.
        life.EndTown();
        File.Delete(life.TownFile);
        Assert.Equal(6, Pearls("Mira", 0));
        life.EndTown();
        File.Delete(life.TownFile);
        // Both the notebook and the town have nothing of Mira now, so she has 0, while the guest's
        // 8 are left.
        here.Notes!.Forget("Mira");
        Assert.Equal(0, Pearls("Mira", 0));
        Assert.Equal(8, Pearls("Guest", 0));
    }

    /// <summary>A player with some machines, in a town that has only her.</summary>
    sealed class Life : IDisposable {
        const int Steps = 80;

        /// <summary>
        /// Source of the choices, so a seed replays its story; one more draw anywhere changes what
        /// the known seeds play.
        /// </summary>
        readonly Random random;
        readonly int seed;
        readonly string folder;
        readonly List<string> story = [];
        /// <summary>
        /// What should be true, kept apart from notebooks and town; Check compares with it.
        /// </summary>
        readonly List<Find> finds = [];
        readonly Bags bags = new();
        LocalWorld? town;
        string account = "Mira";
        GuestOnClient? last;                            // whom the town has let in
        int runs;

        public Life(string folder, int seed, int machines = 3) {
            (this.folder, this.seed, random) = (folder, seed, new(seed));
            Machines = [.. Enumerable.Range(1, machines).Select(i => new Machine(i, Path.Combine(folder, $"machine{i}")))];
            foreach (Machine machine in Machines) Directory.CreateDirectory(machine.Folder);
        }

        public Machine[] Machines { get; }
        public string TownFile => Path.Combine(folder, "town.json");

        public void Live() {
            // Some go ashore before the town has ever answered.
            for (int finds = random.Next(4); finds > 0; finds--) {
                Search(Machines[random.Next(Machines.Length)]);
                for (int frames = random.Next(4); frames > 0; frames--) Pass();
            }
            for (int step = 0; step < Steps; step++) {
                Machine machine = Machines[random.Next(Machines.Length)];
                switch (random.Next(40)) {
                    case < 3: if (town == null) Open(); else EndTown(); break;
                    case < 6: KillTown(); break;
                    case < 10: SaveTown(); break;
                    case < 13: End(machine); break;
                    case < 16: Kill(machine); break;
                    case < 23: Enter(machine); break;
                    case 23: CopyTown(); break;
                    case 24: PutTownBack(); break;
                    // While the machine has no player in the town, the guard fails and 25 falls to
                    // the default, a search.
                    case 25 when machine.Player != null: Keep(machine); break;
                    case 26: PutBack(machine); break;
                    case 27: Replace(machine); break;
                    case 28: LoseTown(); break;
                    default: Search(machine); break;
                }
                for (int frames = random.Next(4); frames > 0; frames--) Pass();
            }
            MeetAll();
        }

        /// <summary>
        /// Finds of 4, -2 and 7 after the first 5 shells make 14, with 7 as the most; were the 7
        /// lost, 7 shells and a most of 4 would be right. The nullable Max gives null instead of
        /// throwing when there are no finds.
        /// </summary>
        void Check(Machine machine) {
            Find[] its = [.. finds.Where(static find => !find.IsLost)];
            (int, int) has = (machine.Bag!.Shells, machine.Notes!.Deeds.Get("most")),
                should = (Bags.First + its.Sum(static find => find.Number), its.Max(static find => (int?)find.Most) ?? 0);
            if (has != should)
                Assert.Fail($"SEED={seed}: she has {has} on machine {machine.Number}, and {should} would be right\n  {string.Join("\n  ", story)}");
        }

        // ---- the town

        void Open() {
            story.Add("the town opens");
            town = LocalWorld.Start(Town.Of("fisher 0 0 0 0 0"), TownFile, account);
        }

        /// <summary>
        /// The players belong to the town that ends, so the machines and last must let go of them;
        /// else Enter would take the next town for one that she has already entered.
        /// </summary>
        public void EndTown() {
            story.Add("the town ends");
            town?.Dispose();
            (town, last) = (null, null);
            foreach (Machine machine in Machines) machine.Player = null;
        }

        void KillTown() {
            if (town == null) return;
            // Ending the town may save it. The file from before is kept aside and put back, so
            // only what was on disk survives.
            File.Copy(TownFile, TownFile + ".then", true);
            EndTown();
            story[^1] = "the town is killed";
            File.Move(TownFile + ".then", TownFile, true);
        }

        /// <summary>As it does by itself every ten seconds; then it tells her game.</summary>
        public void SaveTown() {
            if (town == null) return;
            story.Add("the town saves");
            foreach (Guest guest in town.Server.GetServerAvatars().OfType<Guest>()) guest.SaveEntity(null);
            UpdateTown();
            for (int i = 0; i < 2; i++) ((LocalStore)town.Server.StoreImpl).FlushNow();
            Pass();
        }

        /// <summary>It saves when it is told to, and not by the clock: so a seed always plays the same.</summary>
        int UpdateTown() {
            town?.Update(0.01f);
            TimerManager.Instance.RemoveAllTimer();
            return 1;
        }

        public void CopyTown() {
            // All meet first, so that the copy holds the finds so far, and marking them as copied
            // is true.
            MeetAll();
            story.Add("the town is copied");
            File.Copy(TownFile, TownFile + ".backup", true);
            foreach (Find find in finds) find.IsCopied = true;
        }

        /// <summary>
        /// It has what it had then, and what was done since by games that are still open. Without a copy it begins anew, and her games bring all that she has.
        /// </summary>
        void PutTownBack() {
            MeetAll();
            foreach (Machine machine in Machines) {
                End(machine);
                if (Directory.Exists(machine.Copy)) Directory.Delete(machine.Copy, true);         // or it would bring back what is undone
            }
            // None to two, and the same one may be drawn twice. Their games stay open while the
            // town goes back, so they can tell it again what they did.
            Machine[] open = random.GetItems(Machines, random.Next(3));
            foreach (Machine machine in open) {
                Enter(machine);
                Search(machine);
                for (int frames = random.Next(4); frames > 0; frames--) Pass();
                if (random.Next(2) == 0) SaveTown();
            }
            PutFileBack();
            // With a copy, a find is lost if it is newer than the copy and its game has ended: the
            // town has forgotten it and that game can't repeat it. Without one the machines bring
            // what they have, and no find is marked.
            if (File.Exists(TownFile))
                foreach (Find find in finds) find.IsLost |= !find.IsCopied && Machines.All(machine => machine.Notes == null || machine.Run != find.Run);
            foreach (Machine machine in open) {
                Enter(machine);
                for (int frames = 0; frames < 4; frames++) Pass();
            }
        }

        /// <summary>It begins anew. Each of her machines was there last at another time, one perhaps never, and any of them comes in first.</summary>
        void LoseTown() {
            if (random.Next(2) == 0) Replace(Machines[random.Next(Machines.Length)]);
            else MeetAll();
            foreach (Machine machine in Machines) End(machine);
            foreach (Machine machine in random.GetItems(Machines, random.Next(5))) {
                Enter(machine);
                Search(machine);
                for (int frames = 0; frames < 4; frames++) Pass();
                if (random.Next(2) == 0) SaveTown();
                End(machine);
            }
            EndTown();
            story.Add("the town is lost with its disk");
            File.Delete(TownFile);
            // Without the copy a later PutTownBack finds no file and counts nothing as lost.
            File.Delete(TownFile + ".backup");
            Machine[] inAnyOrder = [.. Machines];
            random.Shuffle(inAnyOrder);
            foreach (Machine machine in inAnyOrder) {
                Enter(machine);
                Search(machine);
                SaveTown();
            }
        }

        public void PutFileBack() {
            EndTown();
            story.Add("the town is put back");
            // Delete doesn't mind a missing file. Without a copy there is no file afterwards, and
            // the town opens empty.
            File.Delete(TownFile);
            if (File.Exists(TownFile + ".backup")) File.Copy(TownFile + ".backup", TownFile);
        }

        // ---- her games

        public void SignIn(string account) {
            // The account is given to the town when it opens, so it has to open anew; running
            // notebooks stay open and are told by Arrive.
            EndTown();
            this.account = account;
        }

        public void Begin(Machine machine) {
            // A running game is left alone. A new one gets a number of its own, also on the same
            // machine, by which finds are tied to it.
            if (machine.Notes != null) return;
            story.Add($"game {machine.Number} begins");
            (machine.Notes, machine.Run) = (new Notebook(machine.Folder), ++runs);
            machine.Bag = bags.Open(machine.Notes);
        }

        public void Enter(Machine machine) {
            Begin(machine);
            if (town == null) Open();
            foreach (Machine other in Machines) other.Player = null;
            // In a town that has just opened, last is null; in one that runs on, the client has to
            // start again for another arrival.
            if (last != null) town!.Client.Start(true);
            // The old player object may still be there, so the wait is for another one.
            Waiting.Until(() => town!.Player is GuestOnClient { Arrivals: > 0 } player && player != last, UpdateTown);
            last = (GuestOnClient)town!.Player!;
            int before = machine.Bag!.Shells, there = last.Things?.GetValueOrDefault("Shell") ?? 0;
            // Arrive is asked again after each Pass until it agrees. The machine gets its player
            // after that, so meanwhile its notebook is updated without one.
            Waiting.Until(() => machine.Notes!.Arrive(last, account, account == "Guest"), Pass);
            machine.Player = last;
            // The bag must reread the notebook, which Arrive may have changed.
            machine.Bag.Recall();
            story.Add($"game {machine.Number} comes in with {before}, and {there} are there: {machine.Bag.Shells}");
        }

        /// <summary>She finds some shells, or spends what she has found since her game began.</summary>
        public Find Search(Machine machine) {
            Begin(machine);
            // She can't spend more than this game has found, nor more than 5: with 3 found the
            // number is from -3 to 8, with none from 0 to 8.
            int has = finds.Where(find => find.Run == machine.Run).Sum(static find => find.Number);
            var find = new Find(machine.Run, random.Next(-Math.Min(has, 5), 9));
            finds.Add(find);
            story.Add($"game {machine.Number} finds {find.Number}");
            Notebook notes = machine.Notes!;
            machine.Bag!.Add(find.Number);
            // Most is set within the call, so it stays 0 for a find that was no record on this
            // machine.
            if (find.Number > notes.Deeds.Get("most")) notes.Change(notes.Deeds, "most", find.Most = find.Number);
            return find;
        }

        public void End(Machine machine) {
            if (machine.Notes == null) return;
            story.Add($"game {machine.Number} ends");
            machine.Notes.Close(machine.Player);
            (machine.Notes, machine.Player) = (null, null);
        }

        /// <summary>Between two frames, or before what she has just found is on her disk. Then the town hasn't heard of it, either.</summary>
        void Kill(Machine machine) {
            if (machine.Notes == null) return;
            // Brings what she did before to disk; in contrast to End there is no Close.
            Pass();
            if (random.Next(2) == 0) {
                Copy(machine.Folder, machine.Folder + ".then");
                // The folder goes back to what it was before this find, so it mustn't count.
                Search(machine).IsLost = true;
                Pass();
                Copy(machine.Folder + ".then", machine.Folder);
            }
            story.Add($"game {machine.Number} is killed");
            (machine.Notes, machine.Player) = (null, null);
        }

        /// <summary>While she is in the town: else nobody could tell later whether it has heard what she did before.</summary>
        void Keep(Machine machine) {
            Pass();
            story.Add($"machine {machine.Number} is copied");
            Copy(machine.Folder, machine.Copy);
        }

        /// <summary>Its folder is as it was some time ago. The town has had all of it since.</summary>
        void PutBack(Machine machine) {
            if (!Directory.Exists(machine.Copy)) return;
            // All meet first, so that the town has what the old folder lacks; hence no find is
            // marked as lost.
            MeetAll();
            End(machine);
            story.Add($"machine {machine.Number} is put back");
            Copy(machine.Copy, machine.Folder);
        }

        /// <summary>By a new one, or by a copy of another one.</summary>
        void Replace(Machine machine) {
            MeetAll();
            Machine other = Machines[random.Next(Machines.Length)];
            End(machine);
            End(other);
            story.Add($"machine {machine.Number} is replaced by {(other == machine ? "a new one" : $"a copy of {other.Number}")}");
            if (other != machine) Copy(other.Folder, machine.Folder);
            else foreach (string file in Directory.GetFiles(machine.Folder)) File.Delete(file);
        }

        /// <summary>All come in, one after the other, until each knows what the others have done, and the town has it on its disk.</summary>
        public void MeetAll() {
            story.Add("all meet");
            // In the first round the last machine may bring what the first hasn't seen; a second
            // round carries it to all, and that is where they are checked.
            for (int i = 0; i < 2; i++)
                foreach (Machine machine in Machines) {
                    Enter(machine);
                    for (int frames = 0; frames < 4; frames++) Pass();
                    SaveTown();
                    if (i == 1) Check(machine);
                }
        }

        public void Pass() {
            UpdateTown();
            foreach (Machine machine in Machines) {
                machine.Notes?.Update(1, machine.Player);
                // Waits for the disk, so that copies of the folder are complete and a seed gives
                // the same result again.
                machine.Notes?.Writing.Wait();
                if (machine.Notes != null) machine.Bag!.Update();
            }
        }

        static void Copy(string from, string to) {
            if (Directory.Exists(to)) Directory.Delete(to, true);
            Directory.CreateDirectory(to);
            foreach (string file in Directory.GetFiles(from)) File.Copy(file, Path.Combine(to, Path.GetFileName(file)));
        }

        public void Dispose() {
            foreach (Machine machine in Machines) End(machine);
            EndTown();
            bags.Dispose();
            Directory.Delete(folder, true);
        }
    }

    sealed class Machine(int number, string folder) {
        public int Number => number;
        public string Folder => folder;
        public string Copy => folder + ".copy";
        public Notebook? Notes;                         // of her game, while it runs
        public Bag? Bag;
        public int Run;
        public GuestOnClient? Player;
    }

    /// <summary>The bag of the sample game, by its own scripts. Whatever they show isn't there.</summary>
    sealed class Bags : IDisposable {
        public const int First = 5;

        readonly LuaEnv env = new();
        readonly LuaFunction open;

        public Bags() {
            env.AddLoader((ref string name) =>
                name is "safely" or "bay.deeds" or "bay.bag" ? File.ReadAllBytes(Path.Combine(Scripts(), name.Replace('.', '/') + ".lua")) : null);
            // Modules that show or sound are entered in package.loaded beforehand, so require
            // finds tables whose functions do nothing. The returned function clears bay.deeds and
            // bay.bag each time and requires them anew, so every game has its own state although
            // they share one env.
            open = (LuaFunction)env.DoString($$"""
                local function nothing() end
                local mute = setmetatable({}, { __index = function() return nothing end })
                for _, name in ipairs { "ui", "words", "sounds", "keys", "account" } do package.loaded["bay." .. name] = mute end
                package.loaded["bay.shells"], package.loaded["bay.windows"] = { count = 0 }, { new = function() return {} end }
                Settings, Sprite = { getInt = function() return 0 end }, {}
                Bundle = { all = { { loadAll = function() return { { name = "Shell" } } end } } }
                Asset = { rows = function() return { { kind = "sea", thing = "Shell", first = {{First}} } } end }
                return function(done, note, has, give)
                    package.loaded["bay.deeds"], package.loaded["bay.bag"] = nil, nil
                    local deeds, bag = require "bay.deeds", require "bay.bag"
                    deeds.keep {
                        Done = function(_, name) return done(name) end, Note = function(_, name, value) note(name, value) end,
                        Has = function(_, name) return has(name) end, Give = function(_, name, number) return give(name, number) end,
                    }
                    bag.init()
                    return deeds.recall, deeds.update, function(number) bag.add("Shell", number) end, function() return bag.count "Shell" end
                end
                """)[0]!;
        }

        /// <summary>
        /// CallerFilePath is the path of this source at compile time; the scripts are found from
        /// there, not from the build output.
        /// </summary>
        static string Scripts([CallerFilePath] string file = "") => Path.Combine(Path.GetDirectoryName(file)!, "../../content/scripts");

        public Bag Open(Notebook notes) => new(open.Call((Func<string, int>)notes.Deeds.Get, (string name, int value) => notes.Change(notes.Deeds, name, value),
            (Func<string, int>)notes.Things.Get, (string name, int number) => {
                // Refuses what would bring the number below 0 and changes nothing: 3 shells and -4
                // give false and stay 3.
                if (notes.Things.Get(name) + number < 0) return false;
                notes.Change(notes.Things, name, notes.Things.Get(name) + number);
                return true;
            }));

        public void Dispose() => env.Dispose();
    }

    /// <summary>
    /// The calls are taken by position, in the order of the script's results: recall, update, add,
    /// count.
    /// </summary>
    sealed class Bag(object?[] calls) {
        /// <summary>The town has told what it keeps of her.</summary>
        public void Recall() => ((LuaFunction)calls[0]!).Run();

        public void Update() => ((LuaFunction)calls[1]!).Run();
        public void Add(int number) => ((LuaFunction)calls[2]!).Run(number);
        public int Shells => ((LuaFunction)calls[3]!).Ask<int>();
    }

    sealed record Find(int Run, int Number) {
        public int Most;                                // noted as the most that she has ever found at once
        /// <summary>
        /// A copied find is in the town's backup and outlives PutTownBack; a lost one is left out
        /// of the sum.
        /// </summary>
        public bool IsCopied, IsLost;
    }
}

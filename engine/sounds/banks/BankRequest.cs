/*
 * Carries one load or unload of a bank from the moment it is asked for to its result. The
 * constructor joins the queue that Playback holds, and each call of Advance goes as far as it can:
 * it returns false while another request is ahead or files are still being read, and true once
 * Result is set. Load keeps its progress in opening and clips, so a later call goes on where the
 * last one stopped.
 */
using Engine.Assets;

namespace Engine.Sounds;

/// <summary>A bank that comes or goes. Requests are done one after another, in the order they were made.</summary>
public sealed class BankRequest : Operation {
    readonly Playback? playback;
    readonly string file;
    readonly bool unloads;
    Operation<Bundle>? opening;
    Operation<Asset[]>? clips;
    /// <summary>
    /// Read while the object is made and handed to Log.Write by Fail, which may run long after the
    /// caller has moved on.
    /// </summary>
    readonly string asked = Log.PlaceNow;
    string[] places = [];

    internal BankRequest(Playback? playback, string file, bool unloads) {
        (this.playback, this.file, this.unloads, Bank) = (playback, file, unloads, Sound.IdOf(Path.GetFileNameWithoutExtension(file)));
        // Must come before Begin: Advance reads Requests[0] and counts on this request being in
        // the list.
        playback?.Requests.Add(this);
        Begin();
    }

    /// <summary>The id of the bank.</summary>
    public uint Bank { get; }

    /// <summary>How it went, once it is done.</summary>
    public SoundResult Result { get; private set; }

    internal override bool IsFileWork => true;

    /// <inheritdoc/>
    protected override bool Advance(bool wait) {
        if (playback == null || playback.IsClosed) {
            // The bundle may still be opening and no bank will take it over, so it is unloaded as
            // soon as it is there.
            if (opening != null) opening.Completed += () => opening.Result?.Unload(true);
            return Fail("sound is closed");
        }
        // Only the head of the queue works. With wait, those ahead are finished one by one until
        // this one is the head.
        while (playback.Requests[0] != this) {
            if (!wait) return false;
            playback.Requests[0].Finish();
        }
        // Starts as true so that an exception the filter lets through also takes the request out
        // of the queue; otherwise it would block those behind it. Only a false from Load keeps it
        // in.
        bool done = true;
        try { return done = unloads ? Unload() : Load(wait); }
        catch (Exception e) when (e is ContentException or InvalidDataException) { return done = Fail(e.Message, isFault: true); }
        finally { if (done) playback.Requests.Remove(this); }
    }

    bool Unload() {
        if (playback!.Banks.Find(Bank) is not { } bank) return Fail("it is not loaded");
        playback.Unload(bank);
        Result = SoundResult.Success;
        return true;
    }

    bool Load(bool wait) {
        if (opening == null) {
            if (playback!.Banks.Find(Bank) != null) { Result = SoundResult.AlreadyLoaded; return true; }
            if (playback.Banks.Locate(file) is not var (path, found)) return Fail("there is no such file in the sound folders");
            places = found;
            opening = Bundle.OpenAsync(path);
        }
        if (wait) opening.Finish();
        if (!opening.IsDone) return false;
        if (opening.Result is not { } bundle) { Result = SoundResult.Failed; Error = opening.Error; return true; }        // already logged
        try {
            // Started by the first call that finds the bundle open; later calls go on with the
            // same operation.
            clips ??= bundle.LoadAllAsync(typeof(SoundClip));
            if (wait) clips.Finish();
            if (!clips.IsDone) return false;
            if (bundle.Load<TextAsset>("bank") is not { } text) throw new InvalidDataException("it is no bank");
            var bank = new SoundBank(Bank, places, new(ContentNode.Read(file, text.Bytes)), bundle);
            foreach (string clip in bank.Text.Files.Keys)
                if (bundle.Load<SoundClip>($"{bundle.Name}/{clip}") is { } loaded) bank.Samples[clip] = loaded.Samples;
            WarnOfMissing(bank);
            playback!.Load(bank);
        } catch {
            // The bank has not been taken over yet, so the bundle has to be released here before
            // the exception goes on to Advance.
            bundle.Unload(true);
            throw;
        }
        Result = SoundResult.Success;
        return true;
    }

    // One line for all: whoever makes the bank mends them together. A broken clip has its line already.
    void WarnOfMissing(SoundBank bank) {
        // Streamed files are looked for on disk, the others by name in the bundle, just as
        // SoundProject.Write lays them out. The bank is loaded even if some are missing.
        var held = bank.Bundle.File.Items.Select(static i => i.RequestName).ToHashSet();
        var missing = bank.Text.Files
            .Where(f => f.Value.IsStreamed ? !File.Exists(bank.StreamOf(f.Key)) : !held.Contains($"{bank.Bundle.Name}/{f.Key}"))
            .Select(static f => f.Key).ToList();
        if (missing.Count > 0) Log.Warning($"Bank {file} lacks {string.Join(", ", missing)}: {(missing.Count == 1 ? "it stays" : "they stay")} silent");
    }

    bool Fail(string why, bool isFault = false) {
        (Result, Error) = (SoundResult.Failed, why);
        string text = $"Bank {file} can't be {(unloads ? "unloaded" : "loaded")}: {why}";
        Log.Write(isFault ? LogKind.Error : LogKind.Warning, text, asked);
        return true;
    }
}

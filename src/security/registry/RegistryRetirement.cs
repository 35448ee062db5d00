namespace Tq5.Security;

/// <summary>
/// Takes names off the record of patched files. They are noted elsewhere before, until the new record has been read back
/// and found right, so that a program which is killed at any point goes on with it at the next start.
/// </summary>
public static class RegistryRetirement {
    public static bool IsBookkeeping(string? name) => name is PatchPathRules.ManifestFileName or PatchPathRules.SignatureFileName;

    /// <summary>A file of a patch can have this name, and lies below the folder then.</summary>
    public static bool IsSafeRelativeName(string? name, string root) {
        try {
            PatchPathRules.ValidateMemberPath(name);
            string folder = Path.TrimEndingDirectorySeparator(Path.GetFullPath(root)) + Path.DirectorySeparatorChar;
            return Path.GetFullPath(Path.Combine(folder, name!.Replace('/', Path.DirectorySeparatorChar))).StartsWith(folder, StringComparison.Ordinal);
        } catch (Exception e) when (e is PatchManifestException or ArgumentException or PathTooLongException) { return false; }
    }

    /// <summary>After a layer check: what it deleted, what was left to do, and what is on record without being there.</summary>
    public static RetirementPlan Plan(
        PatchLayerCheckResult? result, IEnumerable<string>? registered, Func<string, bool>? existsOnDisk, IEnumerable<string>? verifiedPresent,
        string root, IReadOnlyCollection<string>? pending) {
        var plan = new RetirementPlan();
        if (result?.Manifest is not { } manifest) return plan;
        var members = manifest.Members.Select(static member => member.Path).ToHashSet(StringComparer.OrdinalIgnoreCase);
        var retired = new HashSet<string>(StringComparer.Ordinal);
        foreach (string path in result.Deleted) if (IsSafeRelativeName(path, root)) Retire(path);
        plan.PendingSeen = pending?.Count ?? 0;
        foreach (string name in pending ?? []) if (IsSafeRelativeName(name, root)) Retire(name);

        var names = (registered ?? []).Where(static name => !string.IsNullOrEmpty(name)).Distinct(StringComparer.Ordinal).ToList();
        foreach (string name in names) {
            if (IsBookkeeping(name)) continue;
            if (!IsSafeRelativeName(name, root)) {
                plan.Malformed.Add(name);
                Retire(name);
            } else if (!members.Contains(name) && existsOnDisk?.Invoke(name) == false) Retire(name);
        }
        if (verifiedPresent != null && plan.Any) {
            var present = verifiedPresent.ToHashSet(StringComparer.Ordinal);
            plan.KeepRegistered.AddRange(names.Where(name => manifest.Contains(name) && !present.Contains(name)));
        }
        return plan;

        void Retire(string name) { if (!IsBookkeeping(name) && !members.Contains(name) && retired.Add(name)) plan.Retire.Add(name); }
    }

    public static RetirementResult Apply(IPatchRegistry? registry, RetirementPlan? plan, IRetirementStore? store, Action<string>? log) {
        if (registry == null || plan == null) return new();
        if (!plan.Any) {
            if (plan.PendingSeen > 0) store?.Clear();
            return new(Saved: true);
        }
        int count = plan.Retire.Count;
        store?.Store([.. plan.Retire]);
        if (plan.DeferSave) {
            log?.Invoke($"registry save deferred (registry file was missing/recovered): {count} path(s) stay pending");
            return new();
        }
        foreach (string name in plan.Retire) {
            registry.Remove(name);
            log?.Invoke("registry unregistered: " + name);
        }
        foreach (string name in plan.KeepRegistered) registry.Add(name);

        // What is on the disk decides, since the record in memory may have lost names.
        if (!PatchRegistryFile.TryParse(registry.ReadRegistryFile(), out var baseline, out string error)) {
            string unreadable = $"baseline registry unreadable ({error})";
            log?.Invoke($"registry save NOT requested: {unreadable}: {count} path(s) stay pending, retried next time");
            return new(count, false, unreadable);
        }
        var expected = baseline.Except(plan.Retire, StringComparer.Ordinal).Concat(plan.KeepRegistered).ToHashSet(StringComparer.Ordinal);
        foreach (string name in expected) registry.Add(name);
        log?.Invoke("registry save requested");
        string receipt = "save not requested or skipped";
        bool isSaved = TrySave(registry, log) && PatchRegistryFile.ConfirmExact(registry.ReadRegistryFile(), expected, out receipt);
        log?.Invoke(isSaved ? "registry save confirmed by read-back: " + receipt : $"registry save NOT confirmed ({receipt}): {count} path(s) stay pending");
        if (isSaved) store?.Clear();
        return new(count, isSaved, receipt);
    }

    static bool TrySave(IPatchRegistry registry, Action<string>? log) {
        try { return registry.Save(); } catch (Exception e) {
            log?.Invoke("registry save failed: " + e.Message);
            return false;
        }
    }
}

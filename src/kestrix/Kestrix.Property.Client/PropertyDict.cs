/*
 * Holds a replicated dictionary and keeps it in step with the server. A first image comes through
 * ILPopulateProperties as MessagePack or through PopulateProperties as a document; both empty the
 * dictionary and register it if there is a repository. Later changes arrive one at a time in
 * OnPropertyChanged, which updates the entries and reports to the root. Values that are containers
 * have their own ids, so they are taken out of the repository whenever they leave the dictionary
 * through a change or a reset.
 */
using System.Collections;
using Kestrix.Property.Common;
using MessagePack;

namespace Kestrix.Property.Client;

/// <summary>A replicated dictionary. Read it like any other; only the server changes it.</summary>
public class PropertyDict<TKey, TValue> : CustomType, ICustomTypeClient,
    ICustomDictClient, TCustomTypeClient, IReadOnlyDictionary<TKey, TValue?> where TKey : notnull {
    private protected readonly Dictionary<TKey, TValue?> entries = [];

    public int Count => entries.Count;
    /// <summary>
    /// Throws KeyNotFoundException for a key that isn't there; TryGetValue is the way to ask
    /// without that.
    /// </summary>
    public TValue? this[TKey key] => entries[key];
    public IEnumerable<TKey> Keys => entries.Keys;
    public IEnumerable<TValue?> Values => entries.Values;
    public bool ContainsKey(TKey key) => entries.ContainsKey(key);
    public bool TryGetValue(TKey key, out TValue? value) => entries.TryGetValue(key, out value);
    public IEnumerator<KeyValuePair<TKey, TValue?>> GetEnumerator() => entries.GetEnumerator();
    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();

    /// <summary>An image is a map; the id of the dictionary stands in front, under "$".</summary>
    public void ILPopulateProperties(
        ref MessagePackReader reader, IPropertyOwner? propertyOwner, IPropertyRepo? propertyRepo, bool withMeta, bool fromDb, uint propertyFlag, bool isInit) {
        entries.Clear();
        int count = reader.ReadMapHeader();
        // The header counts the id as one of the pairs: a map of 3 holds the id and 2 entries. A
        // map of 0 has no id either, so nothing is registered.
        if (withMeta && count > 0) {
            if (reader.ReadString() != PropertyMeta.Key) throw new MetaInfoNotFoundException();
            PropertyContainer.Register(this, ref reader, propertyRepo);
            count--;
        }
        // The key is read before the value because C# evaluates the index before the right side,
        // and that is their order in the data. If a key comes twice, the later value stays.
        for (; count > 0; count--) entries[PropertyAccess<TKey>.Read(ref reader)] = ReadValue(ref reader, propertyRepo);
    }

    /// <summary>
    /// Every value gets "*" as its path, whatever its key, so paths in callbacks don't tell which
    /// entry changed inside.
    /// </summary>
    TValue? ReadValue(ref MessagePackReader reader, IPropertyRepo? repo) => PropertyContainer.ReadElement<TValue>(ref reader, this, "*", repo);

    public void OnPropertyChanged(IPropertyRepo repo, byte opType, ReadOnlyMemory<byte> opData) {
        PropertyContainer.TellProfiler((Self: this, opType), static (profiler, about) => profiler.BeforeCustomDictChanged(about.Self, about.opType));
        var reader = new MessagePackReader(opData);
        TValue? old = default, now = default;
        object? key = null;
        PNotify op;
        if (opType == PropertyOp.CLEAR) {
            op = PNotify.DICT_CLEAR;
            Empty(repo);
        } else {
            TKey where = PropertyAccess<TKey>.Read(ref reader);
            key = where;
            // The old value goes first for each kind of change with a key, also for ADD on a key
            // that exists. Its ids must be free before ReadValue registers those of the new value.
            // For an unknown key old stays at its default, and the change is still reported.
            if (entries.Remove(where, out old)) PropertyContainer.Forget(old, repo);
            if (opType == PropertyOp.REMOVE) {
                op = PNotify.DICT_REMOVE;
            } else {
                op = opType switch {
                    PropertyOp.ADD => PNotify.DICT_ADD,
                    PropertyOp.MODIFY => PNotify.DICT_MODIFY,
                    _ => throw new InvalidOperationException($"a dictionary has no change of kind {opType}")
                };
                entries[where] = now = ReadValue(ref reader, repo);
            }
        }
        // A dictionary at the path "bag" reports "bag.*", with the key as a separate argument.
        // After CLEAR key, old and now are all empty.
        PropertyContainer.Report(this, GetFullFieldPath() + ".*", op, old, now, key);
        PropertyContainer.TellProfiler((Self: this, opType), static (profiler, about) => profiler.AfterCustomDictChanged(about.Self, about.opType));
    }

    /// <summary>
    /// Takes the values out of the repository but leaves the dictionary itself registered, so later
    /// changes still reach it. RemoveAllElementsFromRepo is for a dictionary that goes away as a
    /// whole.
    /// </summary>
    void Empty(IPropertyRepo repo) {
        foreach (TValue? value in entries.Values) PropertyContainer.Forget(value, repo);
        entries.Clear();
    }

    public void OnFullFieldChanged(string fieldPath, object obj, PNotify op, object? old, object? now, object? key) =>
        PropertyContainer.Report(this, fieldPath, op, old, now, key);

    public void RemoveAllElementsFromRepo(IPropertyRepo repo) {
        foreach (TValue? value in entries.Values) PropertyContainer.Forget(value, repo);
        if (_properetyId != 0) RemoveFromRepo(repo); // one that the game made itself was never there
    }

    public void ClientPropertiesAutoReset(IPropertyRepo repo) => Empty(repo);

    public void AutoResetClientPropertiesAfterTeleport(IPropertyRepo repo) {
        // Only containers have something to reset; plain values and nulls are passed over, and no
        // entry is removed.
        foreach (TValue? value in entries.Values) (value as TCustomTypeClient)?.AutoResetClientPropertiesAfterTeleport(repo);
    }

    void ICustomDictClient.PopulateProperties(
        ref Dictionary<string, object?> dict, IPropertyOwner? propertyOwner, IPropertyRepo? propertyRepo, bool withMeta, bool fromDb) {
        entries.Clear();
        foreach ((string key, object? value) in dict) {
            try {
                // The id key is an ordinary entry only if there is neither meta nor repository.
                // With a repository it registers the dictionary, and with meta alone it is
                // skipped.
                if (key != PropertyMeta.Key || !withMeta && propertyRepo == null)
                    entries[StoredKey(key)] = FieldValues.Element<TValue>(value, this, propertyOwner, propertyRepo, withMeta, fromDb);
                else if (propertyRepo != null)
                    PropertyContainer.Register(this, PropertyMeta.FromMetaDict((Dictionary<string, object?>)value!).PropertyId, propertyRepo);
            } catch (Exception e) when (fromDb && FieldValues.IsMisfit(e)) {
                // A misfit from the database costs only its own entry, and the loop goes on with
                // the next.
                FieldValues.LeaveOut(this, key, typeof(KeyValuePair<TKey, TValue>), value);
            }
        }
    }

    /// <summary>
    /// Documents have only strings as keys, so they are turned back here: "42" becomes the number
    /// 42 for an int key, and an enum key is parsed from its name or number. The invariant culture
    /// keeps the result independent of the machine's settings.
    /// </summary>
    static TKey StoredKey(string key) => typeof(TKey).IsEnum
        ? (TKey)Enum.Parse(typeof(TKey), key) : (TKey)Convert.ChangeType(key, typeof(TKey), System.Globalization.CultureInfo.InvariantCulture);
}

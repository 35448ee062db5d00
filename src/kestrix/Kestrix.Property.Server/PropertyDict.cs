/*
 * Adds the server's side to the client dictionary: a write updates the entries, moves containers
 * in or out of the entity, and publishes the change. A new value joins before it is stored, an old
 * one leaves once it is out of the entries, and publishing comes last. The other members give the
 * dictionary its id, flag and parent, pass the call down to its entries, and write it as a
 * MessagePack map or into a document.
 */
using System.Globalization;
using Kestrix.Property.Client;
using Kestrix.Property.Common;
using MessagePack;

namespace Kestrix.Property.Server;

/// <summary>A replicated dictionary on a server. Every change reaches those who have it; nested containers join with the entry that brings them.</summary>
public class PropertyDict<TKey, TValue> : Client.PropertyDict<TKey, TValue>, ICustomDictServer, ICustomTypeServer, TCustomTypeServer where TKey : notnull {
    uint flag;

    public new TValue? this[TKey key] {
        get => base[key];
        set {
            bool isThere = entries.TryGetValue(key, out TValue? old);
            // The same value ends here: nothing is published, and a container already in place
            // neither joins again nor leaves.
            if (isThere && PropertyChanges.IsSame(old, value)) return;
            // Joining first means that if the value is refused with an exception, the old entry is
            // still in place.
            PropertyChanges.Join(this, "*", value, flag);
            entries[key] = value;
            (old as ICustomTypeServer)?.Leave();
            Publish(isThere ? PropertyOp.MODIFY : PropertyOp.ADD, new ChangeData<TKey, TValue?>(key, value, true, true));
        }
    }

    public void Add(TKey key, TValue? value) {
        if (ContainsKey(key)) throw new ArgumentException($"the key {key} is there already", nameof(key));
        this[key] = value;
    }

    public bool Remove(TKey key) {
        if (!entries.Remove(key, out TValue? old)) return false;
        (old as ICustomTypeServer)?.Leave();
        Publish(PropertyOp.REMOVE, new ChangeData<TKey, TValue?>(key, default, true, false));
        return true;
    }

    public void Clear() {
        if (entries.Count == 0) return;
        // Copied first, as Values is a live view and would be empty after Clear.
        TValue?[] old = [.. entries.Values];
        entries.Clear();
        ServerPlace.Leave(old);
        Publish(PropertyOp.CLEAR, default);
    }

    void Publish(byte opType, in ChangeData<TKey, TValue?> data) => PropertyChanges.Publish(this, opType, flag, data);

    // Its place in the entity.

    public uint FieldTarget => _properetyId << 1;

    /// <summary>
    /// Flag 6 under a parent whose audience is 4 gives 4; without a server container above, the own
    /// flag stands.
    /// </summary>
    public uint Audience => flag & ((_parent as ICustomTypeServer)?.Audience ?? uint.MaxValue);

    void TCustomTypeServer.SetupMetaInfo(IPropertyOwner? owner, uint propertyFlag, bool recursive) {
        _properetyId = ServerPlace.NewId(_properetyId, owner);
        flag = propertyFlag;
        // Entries have no field of their own, so they take the flag of the dictionary.
        if (recursive) ServerPlace.SetupMetaInfo(entries.Values, owner, propertyFlag);
    }

    void TCustomTypeServer.SetupPropertyTree(IPropertyContainer parent, string fieldName, bool recursive) {
        SetParentCustomType(parent);
        SetPropertyPath(fieldName);
        if (recursive) ServerPlace.SetupPropertyTree(entries.Values, this);
    }

    /// <summary>
    /// The entries stay in the dictionary but lose their ids as well, so it can join elsewhere
    /// together with them.
    /// </summary>
    void ICustomTypeServer.Leave() {
        (_properetyId, flag, _parent) = (0, 0, null);
        ServerPlace.Leave(entries.Values);
    }

    // Its image and its document.

    void ICustomTypeServer.ILRetrieveProperties(ref MessagePackWriter writer, uint propertyFlag, byte retrieveFlag) {
        bool hasMeta = PropertyImage.HasMeta(retrieveFlag);
        // Entries aren't filtered by flag, so the header counts them all: two entries with meta
        // make 3 pairs.
        writer.WriteMapHeader(Count + (hasMeta ? 1 : 0));
        if (hasMeta) {
            writer.Write(PropertyMeta.Key);
            PropertyImage.WriteMeta(ref writer, _properetyId);
        }
        foreach ((TKey key, TValue? value) in entries) {
            PropertyAccess<TKey>.Write(ref writer, key, propertyFlag, retrieveFlag);
            PropertyAccess<TValue?>.Write(ref writer, value, propertyFlag, retrieveFlag);
        }
    }

    void ICustomDictServer.RetrieveProperties(uint propertyFlag, bool withMeta, ref Dictionary<string, object?> dict) {
        // The invariant culture keeps the text of a key independent of the machine's settings: 1.5
        // doesn't become 1,5.
        foreach ((TKey key, TValue? value) in entries)
            dict.Add(Convert.ToString(key, CultureInfo.InvariantCulture)!, ICustomObjectServerExtensions.RetrieveElement(value, propertyFlag, withMeta));
    }

    void ICustomTypeServer.DebugMetaInfo() => ServerPlace.DebugMetaInfo(entries.Values);

    bool ICustomTypeServer.DebugQueryPropertyPathById(uint propertyId, out string? propertyPath) =>
        ServerPlace.FindPath(this, entries.Values, propertyId, out propertyPath);
}

/*
 * Adds the server's side to the client list: a change first lets a new container join, then alters
 * the elements, then lets an old one leave, and is published last. An index in a change means the
 * position at that moment, so changes make sense only in the order of publishing. The explicit
 * interface members give the list and its elements their place in an entity, take it away, and
 * write the list as a MessagePack array or into a document.
 */
using Kestrix.Property.Client;
using Kestrix.Property.Common;
using MessagePack;

namespace Kestrix.Property.Server;

/// <summary>A replicated list on a server. Every change reaches those who have it; nested containers join with the element that brings them.</summary>
public class PropertyList<T> : Client.PropertyList<T>, ICustomListServer, ICustomTypeServer, TCustomTypeServer {
    uint flag;

    public new T? this[int index] {
        get => base[index];
        set {
            // Reading the old element first makes a bad index throw before the value joins.
            T? old = elements[index];
            if (PropertyChanges.IsSame(old, value)) return;
            PropertyChanges.Join(this, "*", value, flag);
            elements[index] = value;
            (old as ICustomTypeServer)?.Leave();
            Publish(PropertyOp.MODIFY, new ChangeData<int, T?>(index, value, true, true));
        }
    }

    public void Add(T? value) {
        PropertyChanges.Join(this, "*", value, flag);
        elements.Add(value);
        // The place is the end, so the index says nothing: 0 is a filler, marked by false.
        Publish(PropertyOp.ADD, new ChangeData<int, T?>(0, value, false, true));
    }

    public void Insert(int index, T? value) {
        // As a uint, -1 is 4294967295, so one test refuses negative indexes and those past the
        // end. An index equal to Count passes and appends. The test comes before Join so that a
        // refused value gets no place.
        ArgumentOutOfRangeException.ThrowIfGreaterThan((uint)index, (uint)elements.Count, nameof(index));
        PropertyChanges.Join(this, "*", value, flag);
        elements.Insert(index, value);
        Publish(PropertyOp.INSERT, new ChangeData<int, T?>(index, value, true, true));
    }

    public void RemoveAt(int index) {
        T? old = elements[index];
        elements.RemoveAt(index);
        (old as ICustomTypeServer)?.Leave();
        // The index is the one that the element had before it was removed.
        Publish(PropertyOp.REMOVE, new ChangeData<int, T?>(index, default, true, false));
    }

    public bool Remove(T? value) {
        // Finds the first equal element; -1 means none, and then nothing is published.
        int index = elements.IndexOf(value);
        if (index >= 0) RemoveAt(index);
        return index >= 0;
    }

    public void Clear() {
        if (elements.Count == 0) return;
        // Copied because the elements are still needed for Leave when the list is empty.
        T?[] old = [.. elements];
        elements.Clear();
        ServerPlace.Leave(old);
        Publish(PropertyOp.CLEAR, default);
    }

    void Publish(byte opType, in ChangeData<int, T?> data) => PropertyChanges.Publish(this, opType, flag, data);

    // Its place in the entity.

    public uint FieldTarget => _properetyId << 1;

    /// <summary>
    /// Once the list has left, flag is 0 and so is this.
    /// </summary>
    public uint Audience => flag & ((_parent as ICustomTypeServer)?.Audience ?? uint.MaxValue);

    void TCustomTypeServer.SetupMetaInfo(IPropertyOwner? owner, uint propertyFlag, bool recursive) {
        // Throws if the list has an id already, before the flag or an element is touched.
        _properetyId = ServerPlace.NewId(_properetyId, owner);
        flag = propertyFlag;
        if (recursive) ServerPlace.SetupMetaInfo(elements, owner, propertyFlag);
    }

    void TCustomTypeServer.SetupPropertyTree(IPropertyContainer parent, string fieldName, bool recursive) {
        SetParentCustomType(parent);
        SetPropertyPath(fieldName);
        if (recursive) ServerPlace.SetupPropertyTree(elements, this);
    }

    void ICustomTypeServer.Leave() {
        (_properetyId, flag, _parent) = (0, 0, null);
        ServerPlace.Leave(elements);
    }

    // Its image and its document.

    void ICustomTypeServer.ILRetrieveProperties(ref MessagePackWriter writer, uint propertyFlag, byte retrieveFlag) {
        bool hasMeta = PropertyImage.HasMeta(retrieveFlag);
        // Meta takes the first slot, so the header counts it: three elements make 4.
        writer.WriteArrayHeader(Count + (hasMeta ? 1 : 0));
        if (hasMeta) PropertyImage.WriteMeta(ref writer, _properetyId);
        foreach (T? value in elements) PropertyAccess<T?>.Write(ref writer, value, propertyFlag, retrieveFlag);
    }

    void ICustomListServer.RetrieveProperties(uint propertyFlag, bool withMeta, ref object?[] list) {
        int first = list.Length;
        // Elements go behind what is there: with meta at 0 and three elements, first is 1, the
        // length becomes 4 and they fill 1 to 3.
        Array.Resize(ref list, first + elements.Count);
        for (int i = 0; i < elements.Count; i++) list[first + i] = ICustomObjectServerExtensions.RetrieveElement(elements[i], propertyFlag, withMeta);
    }

    void ICustomTypeServer.DebugMetaInfo() => ServerPlace.DebugMetaInfo(elements);

    bool ICustomTypeServer.DebugQueryPropertyPathById(uint propertyId, out string? propertyPath) =>
        ServerPlace.FindPath(this, elements, propertyId, out propertyPath);
}

/*
 * Holds a replicated list and keeps it in step with the server. ILPopulateProperties reads a full
 * image from MessagePack, and PopulateProperties reads one from a document; both start from an
 * empty list. OnPropertyChanged then applies single changes by index and reports each to the root.
 * The indexes are those of the server, so changes have to be applied in the order in which they
 * were made. Elements that are containers leave the repository when a change or a reset drops
 * them.
 */
using System.Collections;
using Kestrix.Property.Common;
using MessagePack;

namespace Kestrix.Property.Client;

/// <summary>A replicated list. Read it like any other; only the server changes it.</summary>
public class PropertyList<T> : CustomType, ICustomTypeClient, ICustomListClient, TCustomTypeClient, IReadOnlyList<T?> {
    private protected readonly List<T?> elements = [];

    public int Count => elements.Count;
    public T? this[int index] => elements[index];
    public IEnumerator<T?> GetEnumerator() => elements.GetEnumerator();
    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();

    /// <summary>An image is an array; a map with the id of the list comes first.</summary>
    public void ILPopulateProperties(
        ref MessagePackReader reader, IPropertyOwner? propertyOwner, IPropertyRepo? propertyRepo, bool withMeta, bool fromDb, uint propertyFlag, bool isInit) {
        elements.Clear();
        int count = reader.ReadArrayHeader();
        // The id takes one place in the array: a count of 4 means the id and 3 elements. An empty
        // array brings the count to -1, which the loop below treats like 0. Without meta the count
        // isn't touched.
        if (withMeta && count-- > 0) PropertyContainer.Register(this, ref reader, propertyRepo);
        for (; count > 0; count--) elements.Add(ReadValue(ref reader, propertyRepo));
    }

    T? ReadValue(ref MessagePackReader reader, IPropertyRepo? repo) => PropertyContainer.ReadElement<T>(ref reader, this, "*", repo);

    public void OnPropertyChanged(IPropertyRepo repo, byte opType, ReadOnlyMemory<byte> opData) {
        PropertyContainer.TellProfiler((Self: this, opType), static (profiler, about) => profiler.BeforeCustomListChanged(about.Self, about.opType));
        var reader = new MessagePackReader(opData);
        // ADD carries no index, so the length before adding is taken: on a list of 3 the callback
        // gets 3, where the new element will stand. CLEAR has no data to read and reports 0.
        int index = opType switch { PropertyOp.ADD => elements.Count, PropertyOp.CLEAR => 0, _ => reader.ReadInt32() };
        T? old = default, now = default;
        // Done before the new value is read, so that the ids of the old element are free when a
        // new container registers. An index outside the list throws here, before anything has
        // changed. ADD, INSERT and CLEAR report no old value.
        if (opType is PropertyOp.REMOVE or PropertyOp.MODIFY) PropertyContainer.Forget(old = elements[index], repo);
        PNotify op;
        switch (opType) {
            case PropertyOp.ADD: op = PNotify.LIST_ADD; elements.Add(now = ReadValue(ref reader, repo)); break;
            // An index equal to the length is allowed and appends; a larger one throws.
            case PropertyOp.INSERT: op = PNotify.LIST_INSERT; elements.Insert(index, now = ReadValue(ref reader, repo)); break;
            case PropertyOp.MODIFY: op = PNotify.LIST_MODIFY; elements[index] = now = ReadValue(ref reader, repo); break;
            case PropertyOp.REMOVE: op = PNotify.LIST_REMOVE_AT; elements.RemoveAt(index); break;
            case PropertyOp.CLEAR: op = PNotify.LIST_CLEAR; Empty(repo); break;
            default: throw new InvalidOperationException($"a list has no change of kind {opType}");
        }
        // The path ends in "*" for each element, so the index goes along as the key.
        PropertyContainer.Report(this, GetFullFieldPath() + ".*", op, old, now, index);
        PropertyContainer.TellProfiler((Self: this, opType), static (profiler, about) => profiler.AfterCustomListChanged(about.Self, about.opType));
    }

    /// <summary>
    /// The list itself stays registered and can take further changes; only its elements leave the
    /// repository.
    /// </summary>
    void Empty(IPropertyRepo repo) {
        foreach (T? element in elements) PropertyContainer.Forget(element, repo);
        elements.Clear();
    }

    public void OnFullFieldChanged(string fieldPath, object obj, PNotify op, object? old, object? now, object? key) =>
        PropertyContainer.Report(this, fieldPath, op, old, now, key);

    /// <summary>
    /// For a list that goes away as a whole: the elements leave the repository, then the list
    /// itself. The elements stay in the list, so a callback can still read them from the old value.
    /// </summary>
    public void RemoveAllElementsFromRepo(IPropertyRepo repo) {
        foreach (T? element in elements) PropertyContainer.Forget(element, repo);
        if (_properetyId != 0) RemoveFromRepo(repo); // one that the game made itself was never there
    }

    public void ClientPropertiesAutoReset(IPropertyRepo repo) => Empty(repo);

    public void AutoResetClientPropertiesAfterTeleport(IPropertyRepo repo) {
        foreach (T? element in elements) (element as TCustomTypeClient)?.AutoResetClientPropertiesAfterTeleport(repo);
    }

    void ICustomListClient.PopulateProperties(ref object?[] list, IPropertyOwner? propertyOwner, IPropertyRepo? propertyRepo, bool withMeta, bool fromDb) {
        elements.Clear();
        // The id is only looked at when there is a repository to enter. A first element that isn't
        // a map registers nothing.
        if (withMeta && propertyRepo != null && list is [Dictionary<string, object?> meta, ..])
            PropertyContainer.Register(this, PropertyMeta.FromMetaDict(meta).PropertyId, propertyRepo);
        // With meta the first element is the id and no content, so it is passed over even if
        // nothing was registered. Skip on an empty array gives no elements and doesn't throw.
        foreach (object? element in withMeta ? list.Skip(1) : list) {
            try {
                elements.Add(FieldValues.Element<T>(element, this, propertyOwner, propertyRepo, withMeta, fromDb));
            } catch (Exception e) when (fromDb && FieldValues.IsMisfit(e)) {
                // The element is left out without a gap, so those after it move up: of three
                // elements with a misfit in the middle, two remain, at 0 and 1.
                FieldValues.LeaveOut(this, "*", typeof(T), element);
            }
        }
    }
}

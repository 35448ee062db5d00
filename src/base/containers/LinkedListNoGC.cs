/*
 * Pairs a LinkedList with a queue of detached nodes, so that adding a value takes a waiting node
 * before it allocates one. Each way of removing ends in ReleaseNode, which empties the node and
 * queues it for AcquireNode. Only adding takes nodes out of the queue; Clear fills it instead of
 * emptying it. Nothing here locks.
 */
using System.Collections;

namespace Vexmoor.Base;

/// <summary>
/// A linked list that keeps its removed nodes for the next elements, so steady use allocates nothing.
/// Forget a node once it has left the list: it will come back with another value.
/// </summary>
public sealed class LinkedListNoGC<T> : ICollection<T>, ICollection {
    readonly LinkedList<T> m_LinkedList = new();
    readonly Queue<LinkedListNode<T>> m_CachedNodes = new();

    public int Count => m_LinkedList.Count;

    public LinkedListNode<T>? First => m_LinkedList.First;

    public bool IsReadOnly => ((ICollection<T>)m_LinkedList).IsReadOnly;

    public bool IsSynchronized => ((ICollection)m_LinkedList).IsSynchronized;

    public object SyncRoot => ((ICollection)m_LinkedList).SyncRoot;

    public LinkedListNode<T> AddLast(T value) {
        var node = AcquireNode(value);
        m_LinkedList.AddLast(node);
        return node;
    }

    /// <summary>Appends a node that belongs to no list.</summary>
    public void AddLast(LinkedListNode<T> node) => m_LinkedList.AddLast(node);

    void ICollection<T>.Add(T value) => AddLast(value);

    public bool Contains(T value) => m_LinkedList.Contains(value);

    /// <summary>
    /// Takes out the first equal element only; later duplicates stay.
    /// </summary>
    public bool Remove(T value) {
        var node = m_LinkedList.Find(value);
        if (node == null) return false;
        Remove(node);
        return true;
    }

    /// <summary>
    /// The list throws for a node that is not its own before ReleaseNode runs, so a foreign node
    /// never gets into the cache.
    /// </summary>
    public void Remove(LinkedListNode<T> node) {
        m_LinkedList.Remove(node);
        ReleaseNode(node);
    }

    public void RemoveFirst() {
        // Held before the removal, because afterwards First is already the next node.
        var first = m_LinkedList.First ?? throw new Exception("First is invalid.");
        m_LinkedList.RemoveFirst();
        ReleaseNode(first);
    }

    public void Clear() {
        // The nodes are queued while still linked, since the walk needs node.Next. The Clear below
        // then detaches them, and only a detached node can be added again.
        for (var node = m_LinkedList.First; node != null; node = node.Next) ReleaseNode(node);
        m_LinkedList.Clear();
    }

    public void CopyTo(T[] array, int index) => m_LinkedList.CopyTo(array, index);

    public void CopyTo(Array array, int index) => ((ICollection)m_LinkedList).CopyTo(array, index);

    public Enumerator GetEnumerator() => new(m_LinkedList);

    IEnumerator<T> IEnumerable<T>.GetEnumerator() => GetEnumerator();

    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();

    LinkedListNode<T> AcquireNode(T value) {
        if (!m_CachedNodes.TryDequeue(out var node)) return new LinkedListNode<T>(value);
        node.Value = value;
        return node;
    }

    void ReleaseNode(LinkedListNode<T> node) {
        // Otherwise a waiting node would keep its old element from being collected.
        node.Value = default!;
        m_CachedNodes.Enqueue(node);
    }

    public struct Enumerator : IEnumerator<T> {
        LinkedList<T>.Enumerator m_Enumerator;

        internal Enumerator(LinkedList<T>? linkedList) {
            if (linkedList == null) throw new Exception("Linked list is invalid.");
            m_Enumerator = linkedList.GetEnumerator();
        }

        public T Current => m_Enumerator.Current;

        object? IEnumerator.Current => m_Enumerator.Current;

        public bool MoveNext() => m_Enumerator.MoveNext();

        public void Dispose() => m_Enumerator.Dispose();

        void IEnumerator.Reset() => Reset(ref m_Enumerator);

        /// <summary>
        /// Through the generic ref the call reaches the struct's explicit Reset in place; a cast to
        /// IEnumerator would box a copy and reset only that.
        /// </summary>
        static void Reset<E>(ref E enumerator) where E : IEnumerator => enumerator.Reset();
    }
}

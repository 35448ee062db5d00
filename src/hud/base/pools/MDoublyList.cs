namespace Client.Hud;

/// <summary>A ring of pooled nodes: adding and deleting anywhere makes no garbage. Walk from <see cref="Begin"/> until <see cref="End"/>.</summary>
public class MDoublyList<T> : IActionObjectPool {
    /// <summary>Holds no data; before the first and behind the last.</summary>
    protected ListNode _head = new();
    protected int _count;

    public MDoublyList() => _head.prev = _head.next = _head;

    public int Count => _count;
    public bool Empty() => _head.next == _head;

    public ListNode Begin() => _head.next!;
    public ListNode End() => _head;
    public ListNode Next(ListNode it) => it.next!;

    /// <summary>Keep the node to delete it later.</summary>
    public virtual ListNode AddTail(T data) {
        var node = getNode();
        node.data = data;
        add(node, _head.prev!, _head);
        return node;
    }

    /// <summary>Takes out a node of this list.</summary>
    public void Delete(ListNode node) {
        delete(node, node.prev!, node.next!);
        releaseNode(node);
    }

    public virtual void Clear() { while (!Empty()) Delete(_head.next!); }

    public virtual void Get() { }
    public virtual void Release() => Clear();
    public virtual void Destory() => Clear();

    protected virtual ListNode getNode() => MActionObjectPool<ListNode>.Get();
    protected virtual void releaseNode(ListNode node) => MActionObjectPool<ListNode>.Release(node);

    protected virtual void add(ListNode newNode, ListNode prev, ListNode next) {
        next.prev = newNode;
        newNode.next = next;
        newNode.prev = prev;
        prev.next = newNode;
        _count++;
    }

    protected virtual void delete(ListNode deleteNode, ListNode prev, ListNode next) {
        next.prev = deleteNode.prev;
        prev.next = deleteNode.next;
        _count--;
    }

    /// <summary>A place in the list.</summary>
    public class ListNode : IActionObjectPool {
        bool _isValid = true;
        public ListNode? prev, next;
        public T? data;

        /// <summary>It is in a list.</summary>
        public bool isValid => _isValid && prev != null;

        public virtual void Get() { }

        public virtual void Release() {
            _isValid = true;
            (prev, next, data) = (null, null, default);
        }

        public virtual void Destory() => Release();
    }
}

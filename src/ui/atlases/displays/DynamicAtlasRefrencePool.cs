using Engine;

namespace Client.UI;

/// <summary>Brings all its displays up to date when the atlas has another texture. Tells of those who no longer need that.</summary>
public sealed class DynamicAtlasRefrencePool<T> : IDynamicAtlasRefrencePool where T : IDynamicAtlas {
    const int LeastLook = 64;

    readonly Dictionary<DynamicAtlasHandler, int> _handlerDic = [];
    readonly List<DynamicAtlasHandler> _handlerList = [];
    readonly Action<DynamicAtlasHandler>? forget;
    int nextLook = LeastLook;                           // so many displays at the next look for those that are gone
    bool isDisposed;

    public DynamicAtlasRefrencePool(T atlas, Action<DynamicAtlasHandler>? forget = null) {
        (atlasT, this.forget) = (atlas, forget);
        atlas.OnRebuild += Refresh;
    }

    public T atlasT { get; }
    public IDynamicAtlas atlas => atlasT;
    public IReadOnlyList<DynamicAtlasHandler> handlerList => _handlerList;

    public int IndexOf(DynamicAtlasHandler display) => _handlerDic.GetValueOrDefault(display, -1);

    public bool IsEmpty() => !isDisposed && _handlerList.Count == 0;

    public void AddHandler(DynamicAtlasHandler display, int index) {
        if (_handlerDic.TryGetValue(display, out int known)) {
            if (known == index) return;
        } else {
            // An atlas that stays as it is never tells of its displays, so they are looked through each time there are twice as many.
            if (_handlerList.Count >= nextLook) {
                DropGone();
                nextLook = Math.Max(LeastLook, 2 * _handlerList.Count);
            }
            display.SetRefrencePool(this);
            _handlerList.Add(display);
        }
        _handlerDic[display] = index;
        display.Update(atlasT, index);
    }

    public void RemoveHandler(DynamicAtlasHandler display) {
        if (!_handlerDic.Remove(display)) return;
        display.SetRefrencePool(null);
        _handlerList.Remove(display);
    }

    public void Dispose() {
        atlasT.OnRebuild -= Refresh;
        isDisposed = true;
        _handlerDic.Clear();
        _handlerList.Clear();
    }

    void Refresh() {
        foreach (var handler in _handlerList) handler.Update(atlasT, _handlerDic[handler]);
        DropGone();
    }

    void DropGone() {
        for (int i = _handlerList.Count - 1; i >= 0; i--) {
            if (_handlerList[i] is not { } handler || !handler.IsOver) continue;
            RemoveHandler(handler);
            forget.Tell(handler);
            handler.Dispose();
        }
    }
}

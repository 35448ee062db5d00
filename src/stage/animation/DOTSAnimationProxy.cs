/*
 * Holds the state of one animated part in unmanaged memory, where jobs reach it by address. Orders
 * wait in the controller until the updater calls SyncPendingState between jobs; that takes the
 * skeleton first and then binds the clip to it. Leaving has two steps: Leave frees the renderer at
 * once, and Dispose gives back files, texture space and memory when the jobs are done.
 */
using System.Numerics;
using Client.Base;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Native;
using Format;

namespace Vexmoor.DOTSAnimation;

/// <summary>One animated part: its files, and the memory in which jobs move it.</summary>
public sealed unsafe class DOTSAnimationProxy {
    /// <summary>
    /// Keeps one address until Dispose, because the updater's pointer list, the bind data and the
    /// renderer's SeenAt refer to it.
    /// </summary>
    internal readonly ProxyData* Data = (ProxyData*)NativeHeap.Allocate(sizeof(ProxyData), alignment: 64);
    internal DataFileHandle? Skeleton, Clip;            // held once each
    internal readonly List<int> BindPoints = [];        // the places of its nodes
    internal int UpdateIndex = -1;                      // among those that jobs move; -1 before the first skeleton
    internal bool IsPending, IsLeaving;
    internal Action? Ended;                             // whoever moves it learns that the manager has gone before him
    ChunkInfo chunk;

    internal DOTSAnimationProxy(MeshRenderer renderer) {
        (Controller, Renderer) = (new(this), new(renderer));
        (Data->AnimationSpeed, Data->IsLoop, Data->UpdateFrequency, Data->SeenAt, Data->PosedAt, Data->DoneAt) = (1, true, 1, int.MinValue / 2, -1, -1);
        Renderer.SetGPUSkinState(false, 0);
        // The renderer gets an address inside Data, so Leave must take it back before Data is
        // freed.
        Renderer.WatchSight(&Data->SeenAt);
    }

    public DOTSAnimationController Controller { get; }
    public DOTSAnimationProxyRenderer Renderer { get; }

    /// <summary>Hears of registered moments: the two numbers of each.</summary>
    public Action<int, int>? EventCallback { get; set; }

    // Of one that has left, the memory is gone.
    public bool IsLoop => !IsLeaving && Data->IsLoop;
    /// <summary>Seconds since the start of its clip, as of the last frame.</summary>
    public float AnimationTime => IsLeaving ? 0 : Data->AnimationTime;
    public int BoneCount => IsLeaving ? 0 : Data->BoneCount;

    /// <summary>Takes over what the controller was told. No job runs.</summary>
    internal void SyncPendingState(DOTSAnimationManager manager) {
        // What was ordered is noted before TakeSkeleton empties its slot, as Bind depends on it
        // below. Without any skeleton the other orders stay in the controller for a later call.
        var wanted = Controller;
        bool hasSkeleton = wanted.Skeleton != null, hasClip = wanted.Clip != null;
        if (wanted.Skeleton is { } skeleton) TakeSkeleton(skeleton, manager);
        if (Skeleton == null) return;                   // it waits for that
        if (wanted.Clip is { } clip) {
            // Ordering the clip already held swaps one hold for another and plays on. A different
            // clip starts at 0, unless a time came too: that is written later, so clip plus time
            // 2.5 starts at 2.5.
            hasClip = clip != Clip;
            Exchange(ref Clip, clip, manager);
            wanted.Clip = null;
            if (hasClip) (Data->bResetPose, Data->AnimationTime) = (true, 0);
        }
        // Bindings belong to one pair of skeleton and clip, so a change of either needs new ones.
        if (Clip != null && (hasSkeleton || hasClip)) Bind(Clip, manager);
        if (wanted.Time is { } time) (Data->AnimationTime, Data->bForceSkipCull) = (time, true);
        (Data->AnimationSpeed, Data->IsLoop) = (wanted.Speed ?? Data->AnimationSpeed, wanted.Loop ?? Data->IsLoop);
        Data->UpdateFrequency = wanted.UpdateFrequency ?? Data->UpdateFrequency;
        Data->UniversalAnimatorID = wanted.UniversalAnimatorID ?? Data->UniversalAnimatorID;
        (wanted.Time, wanted.Speed, wanted.Loop, wanted.UpdateFrequency, wanted.UniversalAnimatorID) = (null, null, null, null, null);
        if (wanted.Events.Count > 0) AddEvents(wanted.Events);
    }

    void TakeSkeleton(DataFileHandle file, DOTSAnimationManager manager) {
        Exchange(ref Skeleton, file, manager);
        // Emptied without unloading: the hold has moved to this part, and Dispose would otherwise
        // give it back twice.
        Controller.Skeleton = null;
        var skeleton = file.Skeleton;
        int count = skeleton.boneNames.Count;
        // With an equal number of bones, the buffers and the place in the texture are kept.
        if (count != Data->BoneCount) {
            FreeBones();
            manager.SkinMatrices.Free(chunk);
            chunk = manager.SkinMatrices.Allocate(count);
            (Data->BoneCount, Data->SkinMatricesOffset) = (count, chunk.Offset);
            // GetMemoryUsage repeats these sizes, so change both together. 40 bones take 120 curve
            // caches.
            Data->Pose = (BonePose*)NativeHeap.Allocate(count * sizeof(BonePose));
            Data->BoneMatrices = (Matrix4*)NativeHeap.Allocate(count * sizeof(Matrix4));
            Data->CurveIndexCache = (CurveIndexCacheShort4*)NativeHeap.Allocate(count * 3 * sizeof(CurveIndexCacheShort4));
            // Bind tells the offset only while skinning is off, so a part that already bends
            // learns its new place here.
            if (Renderer.IsGPUSkinOn) Renderer.SetGPUSkinState(true, chunk.Offset);
        }
        Data->SkeletonBytes = skeleton.Offset.Buffer;
        Data->Skeleton = (Skeleton.Unmanaged*)skeleton.Offset.Ptr;
        (Data->bResetPose, Data->bForceSkipCull) = (true, true);
    }

    void Bind(DataFileHandle file, DOTSAnimationManager manager) {
        var clip = file.Clip;
        Data->ClipBytes = clip.Offset.Buffer;
        Data->Clip = (AnimationClipInfo.Unmanaged*)clip.Offset.Ptr;
        Data->AnimationBindings = manager.Bindings.GetOrBuild(Skeleton!, file);
        (Data->bForceSkipCull, Data->bBoundsDirty) = (true, true);
        if (!Renderer.IsGPUSkinOn) Renderer.SetGPUSkinState(true, Data->SkinMatricesOffset);
    }

    /// <summary>
    /// Two old events and three new ones make an array of five, the new ones at 2 to 4. The updater
    /// corrects its total of moments around this call.
    /// </summary>
    void AddEvents(List<AnimationEvent> events) {
        var all = new NativeArray<AnimationEvent>(Data->Events.Length + events.Count);
        Data->Events.Span.CopyTo(all.Span);
        for (int i = 0; i < events.Count; i++) all[Data->Events.Length + i] = events[i];
        Data->Events.Dispose();
        Data->Events = all;
        events.Clear();
    }

    /// <summary>
    /// Gives back the old hold and takes over the caller's; it adds none itself.
    /// </summary>
    static void Exchange(ref DataFileHandle? slot, DataFileHandle? file, DOTSAnimationManager manager) {
        manager.Loader.UnloadProxyData(slot);
        slot = file;
    }

    /// <summary>
    /// Half the size plus padding: a size of 2 with 0.1 reaches 1.1 to each side.
    /// </summary>
    internal Bounds BoneBounds => new(Data->boundsCenter, Data->boundsSize / 2 + new Vector3(DOTSAnimationManagerSettings.Instance.BoundsPadding));

    /// <summary>Lets go of its renderer at once, since another part may take it in this very frame. Jobs may still move it.</summary>
    internal void Leave() {
        IsLeaving = true;
        Renderer.SetGPUSkinState(false, 0);
        Renderer.WatchSight(null);
    }

    /// <summary>Gives everything back. No job runs.</summary>
    internal void Dispose(DOTSAnimationManager manager) {
        // Only a part that the manager's end catches still in use comes here without Leave, so
        // only then is Ended told.
        if (!IsLeaving) {
            Leave();
            Ended.Tell();
        }
        manager.Delegate.OnDOTSProxyDisposed.Tell(this);
        manager.SkinMatrices.Free(chunk);
        Exchange(ref Skeleton, null, manager);
        Exchange(ref Clip, null, manager);
        // Orders never taken hold files too, such as a clip that waited for a skeleton.
        Exchange(ref Controller.Skeleton, null, manager);
        Exchange(ref Controller.Clip, null, manager);
        FreeBones();
        Data->Events.Dispose();
        NativeHeap.Free(Data);
    }

    /// <summary>
    /// The pointers keep their old values, so the caller must replace them or free Data next.
    /// </summary>
    void FreeBones() {
        NativeHeap.Free(Data->Pose);
        NativeHeap.Free(Data->BoneMatrices);
        NativeHeap.Free(Data->CurveIndexCache);
    }
}

/*
 * Names the states of a bundle loader; GiveUpUnfinished spares only ELoaderBundleLoaded.
 */
namespace Client.Content;

public enum LoaderState { ELoaderInit, ELoaderBundleStart, ELoaderBundleLoaded, ELoaderBundlePending, ELoaderBundleError }

// Much in here exists once per process, so tests of one assembly run one after another.
[assembly: CollectionBehavior(DisableTestParallelization = true)]

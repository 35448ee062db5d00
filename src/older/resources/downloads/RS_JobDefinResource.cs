namespace Vexmoor.ZkAsset;

/// <summary>The kinds of jobs of the older layer. Downloads and the thread that writes are those of the whole game.</summary>
public static class RS_JobDefinResource {
    public enum JobKind {
        DOWNLOAD, DOWNEXTERN, GETDOWNSIZE, DownDecomposition, MergeDownFile, READFILE, SAVEFILE, SAVEBYTEFIlE,
        UNZIPPACK, VERIFICATION, SE_MANIFEST, DE_MANIFEST, DE_MANIFEST_PTR, WRITEFILE, DE_MANIFESTINDEX_PTR, UNKNOWN
    }
}

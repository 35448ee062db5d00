namespace Client.Chat;

/// <summary>Records voices as files, and plays them. Its events have a code and the file; those of up and down also the file's id there.</summary>
public interface ITMGPTT {
    int ApplyPTTAuthbuffer(string authBuffer);
    int StartRecording(string path);
    int StopRecording();
    int CancelRecording();
    int PlayRecordedFile(string path);
    int StopPlayFile();
    int UploadRecordedFile(string path);
    int DownloadRecordedFile(string fileUrl, string path);
    int GetFileSize(string path);
    /// <summary>Milliseconds.</summary>
    int GetVoiceFileDuration(string path);

    event Action<int, string>? OnRecordFileComplete, OnPlayFileComplete;
    event Action<int, string, string>? OnUploadFileComplete, OnDownloadFileComplete;
}

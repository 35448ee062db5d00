namespace Format;

/// <summary>A root record whose layer is read by jobs, which follow positions and indices without checks.</summary>
interface IJobData {
    /// <summary>Throws <see cref="FormatException"/> when something that jobs follow leads out of the layer, or in circles.</summary>
    void CheckForJobs();
}

namespace Client.Stage;

/// <summary>A feature that draws the ground, at a place in the picture that the look of the scene decides.</summary>
interface ITerrainDrawing {
    void SetRenderPassEvent(int position);
}

namespace Client.UI;

/// <summary>Shows a cell or page, and says which child it took; negative: none.</summary>
public delegate int RenderFunc(int cellIndex);
/// <summary>A cell or page is not needed any more.</summary>
public delegate void RecoverFunc(int childIndex);
/// <summary>The shown cells were worked out anew.</summary>
public delegate void AfterContentUpdateFunc();
/// <summary>A list was pulled past one of its ends.</summary>
public delegate void OutBoundFunc();
/// <summary>Nobody moves the list any more.</summary>
public delegate void StopScrollFunc();
/// <summary>A cell of a grid shows an item from now on.</summary>
public delegate void UpdateChildDelegate(int arrayid, int id, int rowIndex, int columnIndex);
/// <summary>A grid needs cells, the first and last one counted from 1.</summary>
public delegate void CreateChildDelegate(int begin, int end);
/// <summary>A grid has let go of cells, the first and last one counted from 0.</summary>
public delegate void DeleteChildDelegate(int begin, int end);
/// <summary>A child shows an item from now on.</summary>
public delegate void UpdateLoopChildDelegate(int childIndex, int dataIndex);
/// <summary>A list has come to one of its ends, or has left both.</summary>
public delegate void ScrollToBorderDelegate();
/// <summary>Makes one item for a ticker.</summary>
public delegate void GenerateItemFunc();
/// <summary>An item has left the screen.</summary>
public delegate void ReturnItemFunc(int widgetIndex);
/// <summary>A grid comes back from behind one of its ends.</summary>
public delegate void ScrollChangeDelegate();

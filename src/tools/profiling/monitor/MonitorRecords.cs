/*
 * Defines the records of a test and their form in bytes. Serialize writes bare values without
 * names or a version, so DeSerialize must read the same types in the same order; a change to one
 * side needs the same change on the other, and files written before it no longer fit. FileManager
 * opens the streams and calls these methods. MonitorInfos and LogInfos write a count before their
 * entries. The structs without the interface only hold values, and ToString gives text for people
 * that isn't read back.
 */
using System.Globalization;
using System.Text;

namespace Client.Tools;

/// <summary>A record with a fixed form in bytes.</summary>
public interface IBinarySerializable {
    /// <summary>
    /// Overwrites the fields of this instance, or adds entries in the two list classes. A stream
    /// that ends too soon makes the reader throw.
    /// </summary>
    void DeSerialize(BinaryReader reader);
    void Serialize(BinaryWriter writer);
}

/// <summary>What the game runs on.</summary>
public struct DeviceInfo : IBinarySerializable {
    /// <summary>
    /// Strings are null in a fresh struct, and BinaryWriter throws on null, so each one must be set
    /// before Serialize, if only to an empty text.
    /// </summary>
    public string EngineVersion, OperatingSystem, DeviceModel, DeviceName, DeviceUniqueIdentifier;
    public int SystemMemorySize, GraphicsMemorySize;
    public string ProcessorType;
    public int ProcessorFrequency, ProcessorCount;
    public string GraphicsDeviceName, GraphicsDeviceVendor, GraphicsDeviceVersion;
    public bool SupportsShadows;
    public float BatteryLevel;
    public int ScreenWidth, ScreenHeight;

    /// <summary>
    /// C# evaluates the right side of a tuple assignment from left to right, so the reads below
    /// happen in the order they are written. If the stream ends early, the fields assigned so far
    /// keep their new values.
    /// </summary>
    public void DeSerialize(BinaryReader reader) {
        EngineVersion = reader.ReadString();
        OperatingSystem = reader.ReadString();
        DeviceModel = reader.ReadString();
        DeviceName = reader.ReadString();
        DeviceUniqueIdentifier = reader.ReadString();
        (SystemMemorySize, GraphicsMemorySize, ProcessorType) = (reader.ReadInt32(), reader.ReadInt32(), reader.ReadString());
        (ProcessorFrequency, ProcessorCount) = (reader.ReadInt32(), reader.ReadInt32());
        (GraphicsDeviceName, GraphicsDeviceVendor, GraphicsDeviceVersion) = (reader.ReadString(), reader.ReadString(), reader.ReadString());
        (SupportsShadows, BatteryLevel, ScreenWidth, ScreenHeight) = (reader.ReadBoolean(), reader.ReadSingle(), reader.ReadInt32(), reader.ReadInt32());
    }

    public readonly void Serialize(BinaryWriter writer) {
        // The array fixes the order, which must match the five reads at the start of DeSerialize.
        foreach (string text in (string[])[EngineVersion, OperatingSystem, DeviceModel, DeviceName, DeviceUniqueIdentifier]) writer.Write(text);
        // The type of the field chooses the overload and so the number of bytes: an int takes
        // four. Changing a field to long would compile here and still shift everything after it.
        writer.Write(SystemMemorySize);
        writer.Write(GraphicsMemorySize);
        writer.Write(ProcessorType);
        writer.Write(ProcessorFrequency);
        writer.Write(ProcessorCount);
        foreach (string text in (string[])[GraphicsDeviceName, GraphicsDeviceVendor, GraphicsDeviceVersion]) writer.Write(text);
        // A bool takes one byte, not four.
        writer.Write(SupportsShadows);
        writer.Write(BatteryLevel);
        writer.Write(ScreenWidth);
        writer.Write(ScreenHeight);
    }

    /// <summary>
    /// The invariant culture keeps a decimal point in the battery level on every machine.
    /// </summary>
    public override readonly string ToString() => string.Create(CultureInfo.InvariantCulture,
        $"Engine版本：{EngineVersion}\n操作系统名称：{OperatingSystem}\n设备模型：{DeviceModel}\n设备名称：{DeviceName}\n"
        + $"设备唯一标识符：{DeviceUniqueIdentifier}\n设备内存大小：{SystemMemorySize}\n设备显存大小：{GraphicsMemorySize}\n"
        + $"处理器名称：{ProcessorType}\n处理器频率：{ProcessorFrequency}\n处理器数量：{ProcessorCount}\n"
        + $"显卡名字：{GraphicsDeviceName}\n显卡厂商：{GraphicsDeviceVendor}\n显卡所支持的图形版本：{GraphicsDeviceVersion}\n"
        + $"是否内置阴影：{SupportsShadows}\n电池电量：{BatteryLevel}\n屏幕分辨率：width:{ScreenWidth} height:{ScreenHeight}");
}

/// <summary>The battery at a moment.</summary>
public struct DevicePowerConsumeInfo : IBinarySerializable {
    public int capacity, temperature;
    public float batteryV;
    /// <summary>
    /// The names are close to those above, but ToString labels them apart: capacity is the total,
    /// batteryCapacity the percentage left and batteryChargeCounter the capacity left.
    /// </summary>
    public int batteryCapacity, batteryChargeCounter, batteryCurrentNow;
    /// <summary>
    /// ToString prints these without converting, so whoever fills the record decides the units.
    /// </summary>
    public float power, useLeftHours;
    public int cpuTemperate;

    public void DeSerialize(BinaryReader reader) {
        (capacity, temperature, batteryV) = (reader.ReadInt32(), reader.ReadInt32(), reader.ReadSingle());
        (batteryCapacity, batteryChargeCounter, batteryCurrentNow) = (reader.ReadInt32(), reader.ReadInt32(), reader.ReadInt32());
        (power, useLeftHours, cpuTemperate) = (reader.ReadSingle(), reader.ReadSingle(), reader.ReadInt32());
    }

    /// <summary>
    /// Nine values of four bytes each make 36 bytes. Since ints and floats are equally long,
    /// swapping two wouldn't throw on reading but would give wrong numbers.
    /// </summary>
    public readonly void Serialize(BinaryWriter writer) {
        writer.Write(capacity);
        writer.Write(temperature);
        writer.Write(batteryV);
        writer.Write(batteryCapacity);
        writer.Write(batteryChargeCounter);
        writer.Write(batteryCurrentNow);
        writer.Write(power);
        writer.Write(useLeftHours);
        writer.Write(cpuTemperate);
    }

    public override readonly string ToString() => string.Create(CultureInfo.InvariantCulture,
        $"电池总容量:{capacity}\n电池温度:{temperature}\n电池电压:{batteryV}\n剩余电量百分比:{batteryCapacity}\n当前剩余容量:{batteryChargeCounter}\n"
        + $"瞬时电流:{batteryCurrentNow}\n瞬时功率:{power}\n剩余使用时长:{useLeftHours}\ncpu温度:{cpuTemperate}\n");
}

/// <summary>The memory in one frame.</summary>
public struct MonitorInfo : IBinarySerializable {
    /// <summary>
    /// Four values of four bytes and six of eight give each record a fixed length of 64 bytes.
    /// </summary>
    public int FrameIndex;
    public float BatteryLevel;
    public int MemorySize, Frame;
    public long ManagedHeapSize, ManagedUsedSize, AllocatedMemoryForGraphicsDriver, TotalAllocatedMemory, EngineTotalReservedMemory, TotalUnusedReservedMemory;

    public void DeSerialize(BinaryReader reader) {
        (FrameIndex, BatteryLevel, MemorySize, Frame) = (reader.ReadInt32(), reader.ReadSingle(), reader.ReadInt32(), reader.ReadInt32());
        (ManagedHeapSize, ManagedUsedSize, AllocatedMemoryForGraphicsDriver) = (reader.ReadInt64(), reader.ReadInt64(), reader.ReadInt64());
        (TotalAllocatedMemory, EngineTotalReservedMemory, TotalUnusedReservedMemory) = (reader.ReadInt64(), reader.ReadInt64(), reader.ReadInt64());
    }

    public readonly void Serialize(BinaryWriter writer) {
        writer.Write(FrameIndex);
        writer.Write(BatteryLevel);
        writer.Write(MemorySize);
        writer.Write(Frame);
        // All six are of one type, so a wrong order here would go unnoticed when read. It must
        // follow the two tuples of longs in DeSerialize.
        long[] sizes = [
            ManagedHeapSize, ManagedUsedSize, AllocatedMemoryForGraphicsDriver, TotalAllocatedMemory, EngineTotalReservedMemory, TotalUnusedReservedMemory
        ];
        foreach (long bytes in sizes) writer.Write(bytes);
    }

    public override readonly string ToString() => string.Create(CultureInfo.InvariantCulture,
        $"Frame:{FrameIndex} BatteryLevel:{BatteryLevel} MemorySize:{MemorySize} Frame:{Frame} "
        + $"ManagedHeapSize:{ManagedHeapSize} ManagedUsedSize:{ManagedUsedSize} "
        + $"AllocatedMemoryForGraphicsDriver:{AllocatedMemoryForGraphicsDriver} TotalAllocatedMemory:{TotalAllocatedMemory} "
        + $"EngineTotalReservedMemory:{EngineTotalReservedMemory} TotalUnusedReservedMemory:{TotalUnusedReservedMemory}");
}

/// <summary>Frames one after another. Reading adds to those that are there.</summary>
public sealed class MonitorInfos : IBinarySerializable {
    /// <summary>
    /// The list can be replaced from outside but must not be null, as reading, writing and printing
    /// all use it directly.
    /// </summary>
    public List<MonitorInfo> MonitorInfoList = [];

    public void DeSerialize(BinaryReader reader) {
        // The count comes first; zero or a negative number reads nothing. If the stream breaks
        // off, the frames already added stay in the list.
        for (int left = reader.ReadInt32(); left > 0; left--) {
            var info = new MonitorInfo();
            // Filled before it is added, because the list stores a copy of the struct and later
            // changes wouldn't reach it.
            info.DeSerialize(reader);
            MonitorInfoList.Add(info);
        }
    }

    public void Serialize(BinaryWriter writer) {
        // The count takes four bytes, so two frames make 4 + 2 * 64 = 132 bytes.
        writer.Write(MonitorInfoList.Count);
        foreach (var info in MonitorInfoList) info.Serialize(writer);
    }

    public override string ToString() => string.Concat(MonitorInfoList.Select(static info => info + "\n"));
}

/// <summary>Lines of a log. Reading adds to those that are there.</summary>
public sealed class LogInfos : IBinarySerializable {
    public List<string> LogDatas = [];

    /// <summary>
    /// Appends as many strings as the count says. To load a file on its own, start with a new or
    /// emptied instance.
    /// </summary>
    public void DeSerialize(BinaryReader reader) { for (int left = reader.ReadInt32(); left > 0; left--) LogDatas.Add(reader.ReadString()); }

    /// <summary>
    /// BinaryWriter puts the length before each string, so a log line may itself contain line ends.
    /// A null line would throw.
    /// </summary>
    public void Serialize(BinaryWriter writer) {
        writer.Write(LogDatas.Count);
        foreach (string line in LogDatas) writer.Write(line);
    }

    /// <summary>
    /// Uses the line end of the platform, while MonitorInfos uses a bare \n.
    /// </summary>
    public override string ToString() => LogDatas.Aggregate(new StringBuilder(), static (text, line) => text.AppendLine(line)).ToString();
}

/// <summary>What a function has cost over a test.</summary>
public struct FuncAnalysisInfo : IBinarySerializable {
    public string Name;
    /// <summary>
    /// ToString labels both as kb. The averages are stored values and aren't worked out from Calls,
    /// so whoever fills the record must keep them in step.
    /// </summary>
    public double Memory, AverageMemory;
    /// <summary>
    /// The units differ: ToString labels the total as seconds and the average as milliseconds.
    /// </summary>
    public float UseTime, AverageTime;
    public long Calls;

    public void DeSerialize(BinaryReader reader) {
        (Name, Memory, AverageMemory) = (reader.ReadString(), reader.ReadDouble(), reader.ReadDouble());
        (UseTime, AverageTime, Calls) = (reader.ReadSingle(), reader.ReadSingle(), reader.ReadInt64());
    }

    /// <summary>
    /// Name must not be null. The two doubles take eight bytes each, the floats four and the call
    /// count eight.
    /// </summary>
    public readonly void Serialize(BinaryWriter writer) {
        writer.Write(Name);
        writer.Write(Memory);
        writer.Write(AverageMemory);
        writer.Write(UseTime);
        writer.Write(AverageTime);
        writer.Write(Calls);
    }

    public override readonly string ToString() =>
        string.Create(CultureInfo.InvariantCulture, $"函数名:{Name} 使用内存:{Memory}kb 平均使用内存:{AverageMemory}kb 使用时间:{UseTime}s 平均使用时间:{AverageTime}ms 调用次数:{Calls}");
}

/// <summary>The same in short.</summary>
public struct FuncSimpleData {
    public string FuncName { get; set; }
    /// <summary>
    /// Shown as MB, while the average below is shown as KB. Nothing is converted here, so the
    /// values must arrive in those units.
    /// </summary>
    public double FuncTotalMemory { get; set; }
    public double FuncAverageMemory { get; set; }
    /// <summary>
    /// Total time is shown in seconds and average time in milliseconds.
    /// </summary>
    public double FuncTotalTime { get; set; }
    public double FuncAverageTime { get; set; }
    public long FuncCalls { get; set; }

    /// <summary>
    /// F4 rounds to four decimals, so an average of 0.00004 ms is shown as 0.0000.
    /// </summary>
    public override readonly string ToString() => string.Create(CultureInfo.InvariantCulture,
        $"FuncName: {FuncName}, TotalMemory: {FuncTotalMemory:F4}MB, AvgMemory: {FuncAverageMemory:F4}KB, "
        + $"TotalTime: {FuncTotalTime:F4}s, AvgTime: {FuncAverageTime:F4}ms, Calls: {FuncCalls}");
}

/// <summary>Sums up a function while a test runs.</summary>
public struct FuncData {
    /// <summary>
    /// A mutable struct with no logic of its own: a copy taken from a list or dictionary has to be
    /// stored back after a change, or the sums are lost.
    /// </summary>
    public string FuncName;
    public long FuncMemory, FuncTotalMemory, BeginMemory, LuaMemory, LuaTotalMemory, LuaBeginMemory;
    public float FuncTime, FuncTotalTime, BeginTime;
    public long FuncCalls;
}

/// <summary>
/// Carries two of the fields of MonitorInfo by the same names. It has no byte form, so FileManager
/// can't write it as a record.
/// </summary>
public struct MonitorFrameInfo { public int FrameIndex, Frame; }

public struct MonitorMemoryInfo { public int FrameIndex, MemorySize; }

/// <summary>
/// Pairs a frame index with a battery level, a float as in MonitorInfo.
/// </summary>
public struct MonitorBatteryLevelInfo {
    public int FrameIndex;
    public float BatteryLevel;
}

using System.Linq.Expressions;
using System.Reflection;
using System.Runtime.CompilerServices;
using MessagePack;

namespace Kestrix.Property.Common;

/// <summary>One field of a class, with code of its own to read, store and receive its value.</summary>
public abstract class PropertyAccess {
    public static PropertyAccess Of(FieldInfo field) =>
        (PropertyAccess)Activator.CreateInstance(typeof(PropertyAccess<>).MakeGenericType(field.FieldType), field)!;

    public abstract bool IsContainer { get; }

    public abstract object? Get(object target);

    /// <summary>The value must have exactly the field's type, or be none where the field may hold none.</summary>
    public abstract void Set(object target, object? value);

    /// <summary>Stores the value that comes next. Numbers must have been written in the field's own width.</summary>
    public abstract void Receive(object target, ref MessagePackReader reader, out object? old, out object? now);

    /// <summary>Writes the field's value so that <see cref="Receive"/> reads it back. Of a container only what has one of these flags.</summary>
    public abstract void Write(object target, ref MessagePackWriter writer, uint propertyFlag, byte retrieveFlag);

    /// <summary>A new, empty container of the field's type.</summary>
    public abstract object Create();
}

/// <summary>Reads values whose type is known; see <see cref="KestrixPropertyFormatter"/> for how they are written.</summary>
public sealed class PropertyAccess<T> : PropertyAccess {
    static readonly Func<T>? create = typeof(T).GetConstructor([]) is { } constructor && !typeof(T).IsAbstract
        ? Expression.Lambda<Func<T>>(Expression.New(constructor)).Compile() : null;

    readonly FieldInfo field;
    Func<object, T>? getter;
    Action<object, T>? setter;

    public PropertyAccess(FieldInfo field) => this.field = field;

    // Compiled when somebody first needs them: many fields are only read, or only written.
    Func<object, T> Getter => getter ??= Expression.Lambda<Func<object, T>>(PlaceIn(out ParameterExpression target), target).Compile();

    Action<object, T> Setter {
        get {
            if (setter != null) return setter;
            ParameterExpression value = Expression.Parameter(typeof(T));
            return setter = Expression.Lambda<Action<object, T>>(Expression.Assign(PlaceIn(out ParameterExpression target), value), target, value).Compile();
        }
    }

    MemberExpression PlaceIn(out ParameterExpression target) =>
        Expression.Field(Expression.Convert(target = Expression.Parameter(typeof(object)), field.DeclaringType!), field);

    public override bool IsContainer => typeof(ICustomTypeClient).IsAssignableFrom(typeof(T));

    public override object? Get(object target) => Getter(target);

    public override void Set(object target, object? value) {
        if (value is T fitting) Setter(target, fitting);
        else if (value == null && default(T) == null) Setter(target, default!);
        else throw new ArgumentException($"a {value?.GetType().Name ?? "missing value"} doesn't fit into a field of type {typeof(T).Name}");
    }

    public override void Receive(object target, ref MessagePackReader reader, out object? old, out object? now) {
        T value = Read(ref reader);
        old = Getter(target);
        Setter(target, value);
        now = value;
    }

    public static T Read(ref MessagePackReader reader) {
        byte code = reader.NextCode;
        if (typeof(T) == typeof(int) && code == MessagePackCode.Int32) return As(reader.ReadInt32());
        if (typeof(T) == typeof(uint) && code == MessagePackCode.UInt32) return As(reader.ReadUInt32());
        if (typeof(T) == typeof(long) && code == MessagePackCode.Int64) return As(reader.ReadInt64());
        if (typeof(T) == typeof(float) && code == MessagePackCode.Float32) return As(reader.ReadSingle());
        if (typeof(T) == typeof(bool) && code is MessagePackCode.True or MessagePackCode.False) return As(reader.ReadBoolean());
        object? value = KestrixPropertyFormatter.Instance.Deserialize(ref reader, KestrixPropertyResolver.Options);
        if (value is T fitting) return fitting;
        if (value == null && default(T) == null) return default!;
        // An enumeration comes as the number that it was written as.
        if (typeof(T).IsEnum && value != null && value.GetType() == Enum.GetUnderlyingType(typeof(T))) return (T)Enum.ToObject(typeof(T), value);
        throw new ArgumentException($"a {value?.GetType().Name ?? "missing value"} doesn't fit into a field of type {typeof(T).Name}");
    }

    static T As<TValue>(TValue value) => Unsafe.As<TValue, T>(ref value);

    public override void Write(object target, ref MessagePackWriter writer, uint propertyFlag, byte retrieveFlag) =>
        Write(ref writer, Getter(target), propertyFlag, retrieveFlag);

    public static void Write(ref MessagePackWriter writer, T value, uint propertyFlag, byte retrieveFlag) {
        if (value is ICustomTypeServer container) container.ILRetrieveProperties(ref writer, propertyFlag, retrieveFlag);
        else if (typeof(T) == typeof(int)) writer.WriteInt32(To<int>(value));
        else if (typeof(T) == typeof(uint)) writer.WriteUInt32(To<uint>(value));
        else if (typeof(T) == typeof(long)) writer.WriteInt64(To<long>(value));
        else if (typeof(T) == typeof(float)) writer.Write(To<float>(value));
        else if (typeof(T) == typeof(bool)) writer.Write(To<bool>(value));
        else KestrixPropertyFormatter.Instance.Serialize(ref writer, value, KestrixPropertyResolver.Options);
    }

    static TValue To<TValue>(T value) => Unsafe.As<T, TValue>(ref value);

    public override object Create() => create != null ? create()!
        : throw new MissingMethodException($"{typeof(T).FullName} has no public constructor without parameters");
}

global using System.Numerics;
global using Engine.Maths;
global using Engine.Native;

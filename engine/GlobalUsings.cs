global using System.Numerics;
global using Engine.Assets;
global using Engine.Internals;
global using Engine.Maths;
global using Engine.Native;
global using Engine.Scenes;

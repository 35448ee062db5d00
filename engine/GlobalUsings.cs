global using System.Numerics;
global using Engine.Internals;
global using Engine.Maths;
global using Engine.Scenes;

-- The coast leaves room for the town, which is a scene with a camera, a sky and people of its own. Whoever shows only the coast puts its houses there.
return Asset.load("showcase/harbour", ObjectTemplate):instantiate()

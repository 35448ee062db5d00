-- The town stands in the middle of all places, and has the sun, the sky and the camera for them.
Scene.load("town", SceneMode.add)

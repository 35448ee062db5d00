-- The town alone, without the coast round it. Calls when it is there.
return function(done)
    Scene.load("town", SceneMode.add).completed:add(function()
        for _, tree in ipairs(Scene.findAll(SceneModelBinding)) do     -- those on the hills, which belong to the coast
            if tree.transform.position.z > 70 then tree.sceneObject.active = false end
        end
        done()
    end)
end

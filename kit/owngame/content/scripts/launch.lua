Launch = {}
function Launch.Init()
    Scene.load("tide/isle").completed:add(function() GlobalEventManager.DispatchEvent(GlobalEventType.InitFinish) end)
end

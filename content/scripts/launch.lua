-- The game begins here: the program calls Launch.Init once everything else runs, and again after every restart.
Launch = {}

function Launch.Init()
    Scene.load("town").completed:add(function()
        GlobalEventManager.DispatchEvent(GlobalEventType.InitFinish)        -- the splash screen goes
    end)
end

-- Before a restart, and before the program ends.
function GameMain.OnDestroy() end

-- The board of commands: each command of GMCallback that can do something here has a button. What it has to say stands in the log.
local commands = {}

-- What is asked for before the button: a text to write, or one of several.
local function write() return GMSBItemData(1) end
local function choose(...) return GMSBItemData(2, { ... }) end
local function switch() return choose("off", "on") end
local function isOn(value) return value == 1 end

-- The name on the button, the command, and for those with parameters: how they are asked for, and what the command gets of them.
local list = {
    { "Log", "ShowLogPanel" }, { "Profiler", "OpenProfilerPanel" }, { "Sound", "ToggleWwisePerformancePanel" }, { "Resources", "ShowResourceStatPanel" },
    { "Objects of the scene", "OpenRuntimeInspector" }, { "Messages", "SendMessage" }, { "Go to a scene", "SwitchScene" }, { "Overdraw", "OverDraw" },
    { "Memory: objects", "CaptureManagedMemory" }, { "Memory: scripts", "CaptureLuaMemory" }, { "Memory: all", "CaptureAllMemory" },
    { "Version", "ShowCLVersion" },
    { "Player's figures", "OpenBag" }, { "Free camera", "DebugCamera" }, { "What she has", "PrintPowerDetail" },
    { "Connect anew", "DisconnectionTest" }, { "Text keys: show", "ShowLanguageKey" }, { "Text keys: hide", "HideLanguageKey" },
    { "Log file: write", "OpenLogFile" }, { "Log file: close", "UploadLogFile" }, { "Log files: delete", "DeleteAllLogFile" }, { "Platform", "GetCurPlatform" },
    { "Width: common", "GetCommonCanvasWidth" }, { "Width: desktop", "GetPCCanvasWidth" }, { "Width: window", "GetWindowCanvasWidth" },
    { "Loads", "PrintResourceLoader" }, { "Downloads", "GMCheckDownload" }, { "Record assets", "RecordAsset" },
    { "First package", "UploadFirstPackageAssets" }, { "Empty the pools", "FastClearPrefabPool" },
    { "Dragon comes", "GVETimelineBorn" }, { "Dragon falls", "GVETimelineDeath" },

    { "Commands", "ShowEasyGM", { switch() }, function(open) return isOn(open) end },
    { "Wait for the screen", "SetVSync", { choose("never", "always", "every 2nd") }, function(every) return every end },
    { "Rain", "SetRainy", { switch() }, function(open) return isOn(open) end },
    { "Puddles", "SetReflection", { switch() }, function(open) return isOn(open) end },
    { "Snow", "SetSnow", { switch() }, function(open) return isOn(open) end },
    { "Simple world", "SetWorldStreamEmulator", { switch() }, function(open) return isOn(open) end },
    { "Report uploads", "SetUploadReports", { switch() }, function(open) return isOn(open) end },
    { "Load fast", "OpenLoadMaxLimit", { switch() }, function(open) return { isOn(open) } end },
    { "Download fast", "CloseNetLimit", { switch() }, function(open) return { "", isOn(open) } end },
    { "Language", "SwitchLanguage", { choose("英语", "韩语", "泰语", "台湾繁体") }, function(number) return { number, ({ "英语", "韩语", "泰语", "台湾繁体" })[number + 1] } end },
    { "Variants", "SwitchMultiverse", { write() }, function(name) return { name } end },
    { "Load an asset", "TestLoadAssetItem", { write() }, function(name) return name end },
    { "Play a cutscene", "GVEPlayTimeline", { write() }, function(name) return name end },
    { "Fetch a fix", "HotFixTest", { write() }, function(number) return math.tointeger(tonumber(number)) or 0 end },
    { "Talk", "TriggerDialog", { write() }, function(number) return { number } end },
    { "Run a script", "ExcuteLuaFunction", { write() }, function(chunk) return { chunk } end },
    { "Debugger at", "DebugLuaStr", { write() }, function(address) return { address } end },
    { "Save platform", "SaveCurPlatform", { write() }, function(number) return math.tointeger(tonumber(number)) or 0 end },
    { "Set: common", "SetCommonCanvasWidth", { write() }, function(width) return math.tointeger(tonumber(width)) or 2560 end },
    { "Set: desktop", "SetPCCanvasWidth", { write() }, function(width) return math.tointeger(tonumber(width)) or 2560 end },
    { "Set: window", "SetWindowCanvasWidth", { write() }, function(width) return math.tointeger(tonumber(width)) or 3840 end },
    { "Width of", "GetCanvasWidth", { write() }, function(canvas) return canvas end },
    { "Account", "FastCreateAccount", { write(), write(), write() }, function(...) return { ... } end },
    { "Call", "LuaCallTest", { write(), write(), write() }, function(holder, name, value)
        return { holder, name, "", "点调用(.)", "", "全局(true)", value, "", "" }
    end },
}
commands.list = list
commands.own = {}                                       -- what a game does in its own way, by the name of the command

-- Mistakes of a command are told in the log, and the game goes on.
function commands.run(name, ...)
    local isDone, result = pcall(commands.own[name] or GMCallback[name], ...)
    if not isDone then print(name .. ": " .. tostring(result)) elseif result ~= nil then print(name .. " = " .. tostring(result)) end
end

-- Fills the board, once.
function commands.fill()
    local board = GMPanel.Instance
    for _, command in ipairs(list) do
        local words, name, asks, given = table.unpack(command)
        if asks then board:GenerateSeniorButton(words, function(values)
            local typed = {}
            for i = 1, #asks do typed[i] = values[i] end
            commands.run(name, given(table.unpack(typed, 1, #asks)))
        end, asks)
        else board:GenerateButton(words, function() commands.run(name) end) end
    end
    board:GenerateButton("Try an effect", function() GMFxTestPanel.Open() end)
    board:GenerateButton("Test server", function() UT_ConnectGm.Instance:ConnectGm() end)
    board:Init(function() GMPanel.Instance:Show(nil) end)
end

return commands

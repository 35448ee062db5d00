-- The look of the town, value by value. "Keep it" writes the lines that a scene file needs.
local Panel = require "showcase.panel"

-- Name, least and most. Names without numbers are colours or switches.
local pages <const> = {
    { "Fog", "enableFog", { "endDistance", 50, 4000 }, { "fogDensity", 0, 0.15 }, { "fogFalloff", 0.02, 1 }, { "heightOffset", -5, 30 } },
    { "Light", "sceneColor", "playerColor", "shadowColor" },
    { "Picture", { "effectIntensity", 0, 2 }, { "effectSaturation", -1, 1 }, { "m_fIndirectLightScale", 0, 2 },
        "BlindEnable", { "BlindDistance", 1, 60 }, { "BlindDistanceSoft", 0, 1 }, { "BlindDarken", 0, 1 } },
    { "Wind and clouds", "enableCloudShadow", { "windFactor", 0, 2 }, { "angle", 0, 360 }, { "frequency", 0, 8 }, { "force", 0, 20 } },
}
local even = Scene.findObject("Even light", true)
local effects, air, open

-- As content files write them: with a small first letter.
local function stored(name) return name:sub(1, 1):lower() .. name:sub(2) end

local function text(value)
    if type(value) == "number" then return ("%.4g"):format(value) end
    if type(value) == "boolean" then return tostring(value) end
    return ('"#%02X%02X%02X"'):format(value.r * 255 // 1, value.g * 255 // 1, value.b * 255 // 1)
end

local function keep()
    local lines = {}
    for _, page in ipairs(pages) do
        for i = 2, #page do
            local name = type(page[i]) == "table" and page[i][1] or page[i]
            lines[#lines + 1] = ('"%s": %s'):format(stored(name), text(effects[name]))
        end
    end
    local path = Folders.persistent .. "/look.json"
    local file = assert(io.open(path, "w"))
    file:write('{ "type": "RD_RenderEffectController", ', table.concat(lines, ", "), " }\n")
    file:close()
    Log.info("The look stands in " .. path)
end

-- "fogDensity" is "fog density" to those who read.
local function told(name) return name:gsub("^m_f", ""):gsub("(%l)(%u)", "%1 %2"):lower() end

local function number(panel, name, least, most)
    local line = panel:line(told(name))
    panel:set(line, text(effects[name]))
    panel:slider((effects[name] - least) / (most - least), function(part)
        effects[name] = least + part * (most - least)
        panel:set(line, text(effects[name]))
    end)
end

local function colour(panel, name)
    local line = panel:line(told(name))
    panel:set(line, text(effects[name]))
    for _, part in ipairs { "r", "g", "b" } do
        panel:slider(effects[name][part], function(value)
            local now = effects[name]
            now[part] = value
            effects[name] = now
            panel:set(line, text(now))
        end)
    end
end

local function switch(panel, name)
    local line = panel:line(told(name))
    panel:set(line, text(effects[name]))
    panel:link("change", function()
        effects[name] = not effects[name]
        panel:set(line, text(effects[name]))
    end)
end

local function show(page)
    if open then open:close() end
    open = Panel(page[1])
    for _, one in ipairs(pages) do one.mark(one == page) end
    open:move(32, 330)
    for i = 2, #page do
        local value = page[i]
        if type(value) == "table" then number(open, table.unpack(value))
        elseif type(effects[value]) == "boolean" then switch(open, value)
        else colour(open, value) end
    end
end

require "showcase.town"(function()
    effects = RD_RenderEffectController.Instance
    Camera.main.sceneObject:get(CA_MainCamera).m_VirtualCameraNode:LiveVirtualCamera(3)      -- all of the town
    for _, thing in ipairs(Scene.findAll(SceneModelBinding)) do            -- the lamp at the end of the pier would stand before the houses
        if thing.sceneObject.name == "Post" and thing.transform.position.z < -12 then thing.sceneObject.active = false end
    end
    local panel = Panel("The look")
    for _, page in ipairs(pages) do page.mark = panel:link(page[1], function() show(page) end) end
    panel:link("Haze over the water", function() Scene.find(RD_SceneEffectConfig):Apply() end)
    panel:link("Light from no lamp", function() even.active = not even.active end)
    panel:link("Keep it as text", keep)
    show(pages[1])
end)

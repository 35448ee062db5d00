-- The day-night cycle of the bay, and its weather. Both move on by themselves, slowly; the menu holds them for those who want them to stay.
-- How long an hour lasts, and what weather follows, says "src/bay/server/Sky.cs".
--     day.set("night", "rain")          at once, for whoever takes pictures
--     day.hour, day.weather             from 0 to 24, and the name of the present kind of weather
--     day.wet                           how wet the ground is, from 0 to 1
--     day.lightYaw                      to which side the light of sun or moon falls, in degrees
local words, deeds = require "bay.words", require "bay.deeds"

local firstHour <const> = 18                            -- of an evening
local heldHours <const> = { dawn = 6.3, noon = 12.5, evening = 18, night = 22 }
local nightfall <const> = 20.6                          -- from this hour on lanterns are the brightest …
local nightEnds <const> = 4.5                           -- … until this one
local afternoon <const> = 15                            -- from this hour on a clear sky stays so until the next morning
local secondsBetweenChanges <const> = 0.2               -- of the light
local secondsToChange <const> = 25                      -- until one kind of weather has become another

local day = {
    hour = firstHour,
    lamps = 1,                                          -- how bright lamps are: 1 at the first hour of an evening, less by day, more at night
    isShared = false,                                   -- whether others have the same hour and weather
    -- What the player can choose. The first of each list lets hour and weather go on by themselves.
    times = { "passes", "dawn", "noon", "evening", "night" },
    weathers = { "changes" },                           -- "readKinds" adds the names of all kinds
}

-- ---- the hours ----

-- Each colour and number by the hour, blended in between.
--     lamps, stars, mist                          how bright lamps are, as "day.lamps"; how many stars are seen, up to 1; how dense mist is
--     sun, strength                               the colour of the sun's light, or the moon's, and how strong it is
--     sky, side, ground                           the light that comes from everywhere: from above, from the side and from below
--     above, horizon, cloud, shade, air           the sky, its clouds and their dark side; and the air before what is far away
--     near, far, mirror                           the sea, and the sky in it
local hours <const> = {
    {
        at = 4.5, lamps = 1.7, stars = 0.9, mist = 0.006,
        sun = "#9DB4E8", strength = 0.45, sky = "#46588F", side = "#3E4775", ground = "#2C3050",
        above = "#142348", horizon = "#3A4A74", cloud = "#475682", shade = "#222E54", air = "#33446A",
        near = "#1B4A60", far = "#152E52", mirror = "#394C78",
    },
    {
        at = 5.6, lamps = 1.4, stars = 0.1, mist = 0.007,
        sun = "#FFB08A", strength = 0.0, sky = "#7886BC", side = "#8A83A6", ground = "#59536C",
        above = "#4C69A6", horizon = "#E5A99C", cloud = "#D7A0A0", shade = "#6D6C98", air = "#B3A2B4",
        near = "#3F7D8C", far = "#365A80", mirror = "#A394AC",
    },
    {
        at = 6.6, lamps = 0.9, stars = 0, mist = 0.006,
        sun = "#FFCBA0", strength = 1.35, sky = "#8FA2D2", side = "#A8A0B8", ground = "#746D7C",
        above = "#6F96CC", horizon = "#FAD2B8", cloud = "#FFE0CC", shade = "#A3A2C0", air = "#DCCFD2",
        near = "#55A09F", far = "#477796", mirror = "#C5C2CE",
    },
    {
        at = 8.5, lamps = 0.3, stars = 0, mist = 0.008,
        sun = "#FFE8C6", strength = 1.4, sky = "#98B4E2", side = "#A6AFC6", ground = "#868078",
        above = "#5391D4", horizon = "#DDE6E8", cloud = "#FFF6EA", shade = "#B3BCD2", air = "#CBDCE6",
        near = "#3FAEA8", far = "#2A71A0", mirror = "#B4CBDE",
    },
    {
        at = 12.5, lamps = 0.15, stars = 0, mist = 0,
        sun = "#FFF3DE", strength = 1.45, sky = "#9DBCEA", side = "#A4B2C8", ground = "#8C887C",
        above = "#3F86D2", horizon = "#CFE5F0", cloud = "#FCFBF7", shade = "#B8C5D8", air = "#C2DAE8",
        near = "#35B3AC", far = "#1F6FA6", mirror = "#A9CAE4",
    },
    {
        at = 16, lamps = 0.5, stars = 0, mist = 0,
        sun = "#FFE6BE", strength = 1.58, sky = "#96B0E2", side = "#A2A6BE", ground = "#857C78",
        above = "#4C8ACE", horizon = "#EFE0CC", cloud = "#FFF4E2", shade = "#B0B4CE", air = "#D8D4CC",
        near = "#3AADA7", far = "#256896", mirror = "#B2C4D6",
    },
    {
        at = 18, lamps = 1, stars = 0, mist = 0,
        sun = "#FFD9A8", strength = 1.7, sky = "#8CA6DB", side = "#9C93B4", ground = "#7A6F7C",
        above = "#5C8FC9", horizon = "#FFD2A1", cloud = "#FFE9D2", shade = "#A39EC2", air = "#E9C6A8",
        near = "#3FA7A3", far = "#2B5F8A", mirror = "#B8B8C7",
    },
    {
        at = 19.3, lamps = 1.4, stars = 0.05, mist = 0.002,
        sun = "#FF9C66", strength = 0.9, sky = "#7482BE", side = "#8A769E", ground = "#5E5068",
        above = "#46619E", horizon = "#FFA277", cloud = "#F79E84", shade = "#766C9A", air = "#CE9488",
        near = "#3C8690", far = "#2B4C76", mirror = "#AC8898",
    },
    {
        at = 20.2, lamps = 1.7, stars = 0.4, mist = 0.004,
        sun = "#E08078", strength = 0.0, sky = "#5668A2", side = "#5E5886", ground = "#40395A",
        above = "#2A3F74", horizon = "#B87A86", cloud = "#8E6C8C", shade = "#403F6C", air = "#77688A",
        near = "#2A5F76", far = "#213C64", mirror = "#6E6286",
    },
    {
        at = 21.5, lamps = 1.8, stars = 1, mist = 0.004,
        sun = "#9DB4E8", strength = 0.5, sky = "#46588F", side = "#3E4775", ground = "#2C3050",
        above = "#13214A", horizon = "#3A4A74", cloud = "#475682", shade = "#222E54", air = "#33446A",
        near = "#1B4A60", far = "#152E52", mirror = "#394C78",
    },
}

-- The ways of sun and moon: how high they stand, and to which side their light falls ("yaw"), in degrees. Hours after midnight go on from 24.
local sunWay <const> = {
    { at = 5.6, high = 3, yaw = -72 }, { at = 8, high = 16, yaw = -56 }, { at = 10, high = 32, yaw = -36 }, { at = 12.5, high = 46, yaw = 0 },
    { at = 15.5, high = 32, yaw = 28 }, { at = 18, high = 14, yaw = 38 }, { at = 19.5, high = 5, yaw = 46 }, { at = 20.2, high = 1, yaw = 50 },
}
local moonWay <const> = { { at = 20.2, high = 34, yaw = -48 }, { at = 24, high = 46, yaw = -20 }, { at = 29.6, high = 30, yaw = 30 } }

-- ---- the kinds of weather ----

local function copyNumbers(values, into)
    for name, value in pairs(values) do
        if type(value) == "number" and name ~= "line" then into[name] = value end       -- "line": where it stands in its file
    end
end

-- What each kind of weather is like, under the names of "people/weather.txt". If that file has no kinds, the weather is always this one.
--     cover, sun, light                           how grey the sky is; how much is left of the sun's light, and of all light
--     clouds, sight, mist                         how dark the shadows of clouds are; how far one sees, against a clear day; how dense mist is
--     wind, wet, drops, snow                      how far grass bends; how wet the ground is; drops of rain a second; whether snow falls, 1 or 0
local clearSky <const> = { cover = 0, sun = 1, light = 1, clouds = 0.45, sight = 1, mist = 0, wind = 5, wet = 0, drops = 0, snow = 0 }
local kinds <const> = {}
local kindNames <const> = {}                            -- in all languages
local usual                                             -- the first kind in the file: what another kind doesn't say is as in this one

local function readKinds()
    local rows = Asset.rows "people/weather"
    if #rows == 0 then rows[1] = { kind = "clear", name = { "Clear", "晴" }, below = {} } end
    for _, row in ipairs(rows) do
        usual = usual or row.kind
        local kind = {}
        copyNumbers(kinds[usual] or clearSky, kind)
        for _, below in ipairs(row.below) do
            copyNumbers(below, kind)
            kind.lightning = below.lightning or kind.lightning          -- two numbers: least and most seconds from one lightning to the next
        end
        kinds[row.kind] = kind
        kindNames[row.kind] = row.name
        day.weathers[#day.weathers + 1] = row.kind
    end
end
readKinds()
day.weather = usual

-- ---- what hour and weather change ----

local rainSound <const> = Sound.idOf "Play_Rain"
local endOfRain <const> = Sound.idOf "Stop_Rain"
local thunder <const> = Sound.idOf "Play_Thunder"
local effects                                           -- fog, wind, and what rain does
local environment                                       -- the light without a lamp, and the colour of fog
local sunLight                                          -- also the moon's
local rain
local flash                                             -- the light of lightning
local snow
local areas                                             -- parts of the map with a look of their own
local skyMaterial
local waterMaterial
local softMaterials                                     -- smoke, spray and flakes, which have no light of their own
local windowMaterial
local lanternMaterial
local pointLights                                       -- those of lamps, each with its own brightness
local glows = {}                                        -- small lights without shadows: the own brightness of each
local streetLight                                       -- which windows throw into the streets
local sunView                                           -- looks from the sun for what lies in the shade
local sunViewHour                                       -- the hour at which it last looked

-- ---- how things stand ----

local hourNow = {}                                      -- what "hours" says, blended for the present hour
local weatherNow = {}                                   -- what "kinds" says, blended while one kind of weather becomes another
local sunHeight                                         -- of sun or moon, in degrees over the horizon
local storedLight                                       -- which light the ground of the coast has now: "day" or "dusk"
local nextPart                                          -- the number of that one of "parts" which comes next, one in each frame; nil between two changes
local untilChange = 0                                   -- seconds until the light changes again
local isSettled = false                                 -- whether nothing changes any more
local blendTime = 0                                     -- when the weather last came nearer to what it becomes
local beganFrame = 0                                    -- the frame in which "begin" last set hour and weather all at once
local untilThunder = -1                                 -- seconds
local isRainHeard = false

-- ---- whose hour and weather she has ----

-- Those of the town, unless she has her own. Her hour is the town's and "hoursAhead" more; with "holdsTime" it stands still. Her weather is the
-- town's unless "holdsWeather", "isDry" or "pastWeather" keeps hers.
local town                                              -- nil before "day.follow": hour and weather are her own until then
local hoursAhead = 0
local holdsTime = false                                 -- her hour stays: the player wants it so, or it has to be night ("day.darken")
local holdsWeather = false                              -- her weather stays, for the same reasons
local isDry = false                                     -- no rain comes before the morning
local pastWeather                                       -- the town's weather that doesn't come to her: hers stays until the town's is another one

-- ---- the look of an hour ----

local function readColour(hex)
    local values = {}
    for i = 1, 3 do values[i] = tonumber(hex:sub(i * 2, i * 2 + 1), 16) / 255 end
    return values
end
for _, hour in ipairs(hours) do
    for name, value in pairs(hour) do
        if type(value) == "string" then
            hour[name] = readColour(value)
            hourNow[name] = { 0, 0, 0, 1 }              -- filled by "blendHour"
        end
    end
end
copyNumbers(kinds[day.weather], weatherNow)

-- Stations are the entries of "hours", or of the way of sun or moon. Returns the two between which an hour lies, and how much of the time between
-- them has passed, from 0 to 1.
local function between(stations, hour)
    for i = 1, #stations - 1 do
        local from, to = stations[i], stations[i + 1]
        if hour < to.at then return from, to, math.max(0, (hour - from.at) / (to.at - from.at)) end
    end
    return stations[#stations], stations[#stations], 0
end

-- The night lies between the last station and the first one.
local function blendHour()
    local hour, first, last = day.hour, hours[1], hours[#hours]
    local from, to, part = between(hours, hour)
    if hour < first.at or hour >= last.at then
        local hoursSinceLast, hoursBetween = (hour - last.at) % 24, 24 + first.at - last.at
        from, to = last, first
        part = hoursSinceLast / hoursBetween
    end
    for name, value in pairs(from) do
        if type(value) == "table" then
            for i = 1, 3 do hourNow[name][i] = value[i] + (to[name][i] - value[i]) * part end
        else
            hourNow[name] = value + (to[name] - value) * part
        end
    end
end

local function placeSun()
    local hour, way = day.hour, sunWay
    if hour < sunWay[1].at or hour >= sunWay[#sunWay].at then
        way = moonWay
        if hour < 12 then hour = hour + 24 end
    end
    local from, to, part = between(way, hour)
    sunHeight = from.high + (to.high - from.high) * part
    day.lightYaw = from.yaw + (to.yaw - from.yaw) * part
    sunLight.transform.eulerAngles = { sunHeight, day.lightYaw, 0 }
end

local function readHour()
    blendHour()
    placeSun()
end

-- ---- what is seen and heard of hour and weather ----

-- Under clouds colours turn into a cool grey of the same brightness, and at night into a deep blue, against which lamps are warm.
-- The share is how much of the colour turns, from 0 to 1.
local function clouded(colour, share)
    local brightness = colour[1] * 0.3 + colour[2] * 0.59 + colour[3] * 0.11    -- to the eye, which sees green best and blue least
    local grey = brightness * (0.55 + 0.45 * weatherNow.light)    -- the darkest weather would leave 55 % of it
    local night = hourNow.stars                         -- 0 by day, 1 at night
    -- Of the grey, red, green and blue get 94, 100 and 108 % by day, and 58, 89 and 162 % at night.
    local red, green, blue = grey * (0.94 - 0.36 * night), grey * (1 - 0.11 * night), grey * (1.08 + 0.54 * night)
    return { colour[1] + (red - colour[1]) * share, colour[2] + (green - colour[2]) * share, colour[3] + (blue - colour[3]) * share, 1 }
end

-- Sets a colour or a number of a material. Only for this scene: another one gets its materials as their files say.
local function paint(material, name, value)
    if type(value) == "table" then material:setColour(name, value) else material:setFloat(name, value) end
end

-- Comes first among "parts": the others need what "readHour" blends.
local function tintLight()
    readHour()
    day.wet = weatherNow.wet
    sunLight.colour = Colour(hourNow.sun[1], hourNow.sun[2], hourNow.sun[3], 1)
    effects:SetDirectionLightStrength(hourNow.strength * weatherNow.sun)
    local cover = weatherNow.cover
    environment.skyColour = clouded(hourNow.sky, cover * 0.6)
    environment.equatorColour = clouded(hourNow.side, cover * 0.6)
    environment.groundColour = clouded(hourNow.ground, cover * 0.5)
    environment.ambientIntensity = 0.95 * weatherNow.light
    environment.fogColour = clouded(hourNow.air, cover * 0.85)
end

local function paintSky()
    local cover = weatherNow.cover
    paint(skyMaterial, "_Above", clouded(hourNow.above, cover * 0.85))
    local horizon = hourNow.horizon
    if cover > 0 then horizon = clouded(horizon, cover * 0.85) end
    paint(skyMaterial, "_Horizon", horizon)
    paint(skyMaterial, "_Cloud", clouded(hourNow.cloud, cover * 0.9))
    paint(skyMaterial, "_Shade", clouded(hourNow.shade, cover * 0.9))
    paint(skyMaterial, "_Sun", hourNow.sun)
    paint(skyMaterial, "_Cover", cover)
    paint(skyMaterial, "_Stars", hourNow.stars)
end

-- Clouds take colour from the sea, and more from the sky that is seen in it. Foam and all that is soft are as bright as that sky.
local function paintWater()
    local cover = weatherNow.cover
    paint(waterMaterial, "_Near", clouded(hourNow.near, cover * 0.45))
    paint(waterMaterial, "_Far", clouded(hourNow.far, cover * 0.45))
    paint(waterMaterial, "_Sky", clouded(hourNow.mirror, cover * 0.8))
    local horizon = clouded(hourNow.horizon, cover * 0.85)
    horizon[4] = (1 - cover) * (1 - 0.75 * hourNow.stars)     -- as much light as "materials/sky.glsl" has there
    paint(waterMaterial, "_Horizon", horizon)
    local skyLight = math.min(1, (hourNow.mirror[1] + hourNow.mirror[2] + hourNow.mirror[3]) / 2.1)     -- full when the three are 0.7 on average
    local bright = skyLight * (0.6 + 0.4 * weatherNow.light)  -- the darkest weather would leave 60 % of it
    paint(waterMaterial, "_Foam", { 0.918 * bright, 0.965 * bright, 0.949 * bright, 1 })    -- in full light as in "materials/water.glsl"
    -- A little bluer than white.
    for _, material in ipairs(softMaterials) do paint(material, "_Color", { bright, bright, math.min(1, bright * 1.1), 1 }) end
    paint(waterMaterial, "_Waves", 1 + cover * 1.2)     -- under a closed sky 2.2 times as high as under a clear one
end

local function lightWindows()
    local lit = math.max(hourNow.lamps, weatherNow.cover * 1.1)         -- under a grey sky lamps are on by day, too
    day.lamps = lit
    -- 1 by day, when no light is on behind the panes, which are blue then; 0 once lamps are nearly as bright as in the evening.
    local unlit = 1 - math.max(0, math.min(1, (lit - 0.3) / 0.6))
    paint(windowMaterial, "_Color", { 1 - 0.45 * unlit, 1 - 0.34 * unlit, 1 - 0.05 * unlit, 1 })
    paint(windowMaterial, "_Glow", { 0.69 * lit, 0.415 * lit, 0.157 * lit, 1 })         -- warm lamplight
    local flame = 0.35 + 0.65 * lit                     -- lanterns of paper glow a little by day, too
    local paler = math.min(1.15, flame)                 -- at night green and blue still rise when red is full: the orange gets paler
    paint(lanternMaterial, "_Glow", { math.min(1, flame), 0.6 * paler, 0.27 * paler, 1 })
    local light = lit > 1.15 and "dusk" or "day"        -- stored for the coast with its lamps, and without
    if storedLight ~= light then
        storedLight = light
        SC_MultiLightmap.SetLightMap(light)
    end
end

local function lightLamps() for _, lamp in ipairs(pointLights) do lamp.light.intensity = lamp.own * day.lamps end end

-- The small lights of the coast come and go with the coast, also while the hour stays: new ones get the brightness of the hour.
local function greetGlows()
    for glow in pairs(RD_FakerPointLight.FakePointLights) do
        if not glows[glow] then
            glows[glow] = glow.Intensity
            glow.Intensity = glows[glow] * day.lamps
        end
    end
end

local function lightGlows()
    greetGlows()
    for glow, own in pairs(glows) do
        if glow:alive() then glow.Intensity = own * day.lamps else glows[glow] = nil end
    end
end

-- Windows throw light into the streets from dusk on. And the sun looks again for what lies in the shade there.
local function lightStreets()
    streetLight.Strength = math.max(0, day.lamps - 1) * 1.25
    if math.abs(day.hour - sunViewHour) > 0.1 then      -- the sun has moved on by six minutes
        sunViewHour = day.hour
        sunView:RefreshDepthData()
    end
end

local function moveAir()
    effects.endDistance = 3000 * weatherNow.sight
    effects.fogDensity = hourNow.mist + weatherNow.mist
    effects.force = weatherNow.wind
    AudioManager.SetRTPCValue("Wind", weatherNow.wind)
    local cloudShadows = weatherNow.clouds * math.min(1, sunHeight / 40)      -- how dark they are: fainter while the sun is lower than 40 degrees
    effects.cloudTexSpeedDarkness = { 0.004, 0.0015, cloudShadows, 0 }  -- the first two: how fast they move
    for _, area in ipairs(areas) do area.isUseArea = weatherNow.sight > 0.7 end   -- bad weather looks alike everywhere
end

local function letRain()
    rain.rainMaskIntensity = weatherNow.wet
    local isWet = weatherNow.wet > 0.02
    -- Wet ground mirrors if the sea does.
    if rain.EnableRain ~= isWet then effects:SetRain(isWet, waterMaterial:hasKeyword("_USE_WATER_REFLECTION")) end
    rain.particleNumber = math.floor(weatherNow.drops)
    if isRainHeard ~= (weatherNow.drops > 100) then     -- mist only makes the ground damp
        isRainHeard = not isRainHeard
        AudioManager.PostEvent2D(isRainHeard and rainSound or endOfRain)
    end
end

-- All parts in one frame would be felt: while the hours pass, each part has a frame of its own.
local parts <const> = { tintLight, paintSky, paintWater, lightWindows, lightLamps, lightGlows, lightStreets, moveAir, letRain }

local function applyAll() for _, apply in ipairs(parts) do apply() end end

local function applyNext()
    local number = nextPart
    nextPart = nil                                      -- if this part fails, the next change begins with the first one again
    parts[number]()
    if number < #parts then nextPart = number + 1 end
end

-- ---- changes ----

-- From now on the weather turns into this kind.
local function change(kind)
    day.weather = kinds[kind] and kind or usual
    isSettled = false
    blendTime = Time.game
    local lightning = kinds[day.weather].lightning or { 1e6, 1e6 }      -- seconds: as good as never
    rain.minInterval, rain.maxInterval = lightning[1], lightning[2]
end

-- The name of a time or a kind of weather, in the present language.
function day.called(key) return kindNames[key] and kindNames[key][words.number()] or words[key] end

-- The number of what the player chose last: in "day.times" for "time", in "day.weathers" for "weather". A newer version may have had longer lists.
function day.chosen(setting)
    local keys = day[setting .. "s"]
    local number = Settings.getInt(setting, 1)
    if keys[number] then return number end
    Log.warning(("The setting %s = %s isn't known here: it is %s"):format(setting, number, keys[1]))
    return 1
end

-- Shows hour and weather at once, where nobody sees them change. Only snow on the ground still melts or grows slowly.
local function settle()
    nextPart = nil
    copyNumbers(kinds[day.weather], weatherNow)
    applyAll()
end

-- As if it had been like this for a while: where it snows, snow lies.
local function laySnow()
    snow.snowGenerated = weatherNow.snow * 0.9          -- how much of the ground is white
    snow.isSnow = weatherNow.snow > 0
end

local function begin()
    beganFrame = Time.frame
    settle()
    laySnow()
end

local function holdAsChosen() day.hold(day.times[day.chosen "time"], day.weathers[day.chosen "weather"]) end

function day.init()
    effects, environment = RD_RenderEffectController.Instance, SceneEnvironment.current
    sunLight, rain, snow = Scene.findObject("Directional Light"):get(Light), Scene.find(RD_RainFlashController), Scene.find(RD_SnowController)
    flash = rain.sceneObject:get(Light)
    streetLight, sunView, sunViewHour = Scene.find(ClusterLamps), Scene.find(RD_LightDepthManager), -1
    skyMaterial, waterMaterial = Asset.load("materials/sky", Material), Asset.load("materials/water", Material)
    softMaterials = {
        Asset.load("effects/foam", Material), Asset.load("effects/mist", Material),
        Asset.load("effects/low-mist", Material), Asset.load("effects/flake", Material),
    }
    windowMaterial, lanternMaterial = Asset.load("materials/lit-window", Material), Asset.load("materials/lantern", Material)
    pointLights, areas = {}, Scene.findAll(RD_PostProcessArea)
    for _, light in ipairs(Scene.findAll(Light)) do
        if light.kind == LightKind.point and light.enabled then pointLights[#pointLights + 1] = { light = light, own = light.intensity } end
    end
    glows = {}
    storedLight = nil
    holdAsChosen()
    begin()
end

-- Hour and weather go on as in that town. If she has it for herself, her hour stays what it was: the first of an evening, or what she chose.
function day.follow(world)
    town = world
    day.isShared = world.IsShared
    hoursAhead = day.hour - world.Hour
    if day.isShared then
        hoursAhead = 0
        day.hold("passes", "changes")
    end
end

-- The town has told what it noted of her: her evening goes on where she left it.
function day.recall()
    if not day.isShared and not holdsTime then hoursAhead = deeds.get "minutes ahead" / 60 end
end

-- Holds a time of day, by its name in "day.times": "passes" lets go of it. Where others are, everybody has the same, and nothing is held.
local function holdTime(time)
    if day.isShared then time = "passes" end
    holdsTime = heldHours[time] ~= nil
    day.hour = heldHours[time] or day.hour
    if town and not day.isShared then
        hoursAhead = day.hour - town.Hour
        deeds.set("minutes ahead", math.floor(hoursAhead * 60 + 0.5))
    end
    isSettled = false
end

-- Holds a time of day, and also a kind of weather, by its name in "day.weathers": "changes" lets go of it.
function day.hold(time, weather)
    holdTime(time)
    pastWeather = nil
    holdsWeather = not day.isShared and kinds[weather] ~= nil
    if holdsWeather and day.weather ~= weather then change(weather) end
end

-- Hour and weather are again as the player has chosen. A new evening ("isNew") begins at its first hour; in one that goes on it stays dry until morning.
function day.goOn(isNew)
    if isNew then day.hour = firstHour end
    isDry = not isNew and not day.isShared
    holdAsChosen()
    if town and not day.isShared then pastWeather = town.Weather end    -- the weather that she has now stays until the town's changes
end

function day.chooseTime(number)
    Settings.setInt("time", number)
    holdTime(day.times[number])
end

function day.chooseWeather(number)
    Settings.setInt("weather", number)
    local kind = day.weathers[number]
    holdsWeather = not day.isShared and kinds[kind] ~= nil
    pastWeather = nil
    isDry = false
    if holdsWeather then change(kind) end
end

-- Whether lanterns are the brightest now.
function day.isNight() return day.hour >= nightfall or day.hour < nightEnds end

-- Hour and weather are there at once, and stay.
function day.set(hour, weather)
    day.hour = heldHours[hour] or hour
    holdsTime, holdsWeather = true, true
    change(weather)
    begin()
end

-- Where lanterns are to be seen it is night, whatever the player has chosen, until "day.goOn"; a night that has begun stays as it is. The sky is
-- clear, unless the player holds the weather.
function day.darken()
    if not holdsWeather then change(usual) end
    if not day.isNight() then day.hour = nightfall end
    holdsTime, holdsWeather = true, true
    settle()
end

-- The sky clears, and stays clear until the morning; where others are, until the town's weather changes. IsUnseen: nobody sees it, so it clears at once.
-- Weather that the player holds stays.
function day.clear(isUnseen)
    if holdsWeather then return end
    change(usual)
    pastWeather = town and town.Weather or nil
    isDry = not day.isShared
    if isUnseen then settle() end
end

-- ---- in each frame ----

-- Thunder is heard a while after its lightning is seen.
local function hearThunder(delta)
    if flash.intensity > 2 and untilThunder < 0 then untilThunder = 0.6 + math.random() * 2.5 end
    if untilThunder < 0 then return end
    untilThunder = untilThunder - delta
    if untilThunder < 0 then AudioManager.PostEvent2D(thunder) end
end

-- The town's weather comes to her, unless she keeps her own. What kept it may have ended: the town's has changed, or it is morning.
local function followWeather()
    if town and town.Weather ~= pastWeather then pastWeather = nil end
    isDry = isDry and (day.hour < nightEnds or day.hour > afternoon)
    if not town or holdsWeather or isDry or pastWeather then return end
    if town.Weather ~= day.weather and kinds[town.Weather] then change(town.Weather) end
end

-- The weather comes nearer to what it becomes.
local function blendWeather()
    local part = 1 - 0.05 ^ ((Time.game - blendTime) / secondsToChange)    -- 5 % of the difference are left after "secondsToChange"
    blendTime = Time.game
    for name, value in pairs(kinds[day.weather]) do
        if type(value) == "number" and weatherNow[name] ~= value then
            local isThere = math.abs(value - weatherNow[name]) < 0.002
            weatherNow[name] = isThere and value or weatherNow[name] + (value - weatherNow[name]) * part
            isSettled = false
        end
    end
end

function day.update(delta)
    hearThunder(delta)
    if Time.frame <= beganFrame + 2 then laySnow() end  -- again: a new scene has taken the snow away
    snow.isSnow = kinds[day.weather].snow > 0
    if town and not holdsTime then day.hour = (town.Hour + hoursAhead) % 24 end
    untilChange = untilChange - delta
    if nextPart then return applyNext() end
    if untilChange > 0 then return end
    untilChange = secondsBetweenChanges
    followWeather()
    if isSettled then return greetGlows() end
    isSettled = holdsTime                               -- unless the weather still changes
    blendWeather()
    nextPart = 1
end

return day

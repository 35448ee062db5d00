-- What the publisher tells players on the title screen: one notice after the other, each with a picture if it has one.
local ui, words = require "bay.ui", require "bay.words"

local notices = {}
local kind <const>, titlePicture <const>, once <const> = "1", 10001, 1
local width <const>, edge <const>, pictureHeight <const>, textHeight <const>, textWidth <const> = 880, 40, 300, 300, 776

-- Some wait until their time has come, or until somebody looks for them.
local function isDue(notice)
    local now <const>, from <const>, to <const> = os.time(), notice:GetStartTime(), notice:GetEndTime()
    return notice:GetAutoShow() and now >= from and (to == 0 or now <= to)
end

-- Some are read once, the others once after each start of the program.
local function wasRead(notice)
    local at = Settings.getInt("notice " .. notice:GetNoticeID())
    return at > 0 and (notice:GetShowType() == once or at >= os.time() - Time.real)
end

-- Gives the height of all that it has put there. On a phone less of the picture is seen, and longer texts scroll.
local function fill(page, notice, tall)
    local _, bytes = notice:GetResContent(titlePicture)
    local _, sprite = VersionNoticeUtil.TryParseSprite(bytes)
    local y = 0
    if sprite then
        y = math.min(pictureHeight, tall * 0.28)
        local frame = SceneObject("Frame", page.transform)
        ui.pin(frame:add(RectMask), 0, 0, width, y)
        local picture = ui.pin(SceneObject("Picture", frame.transform):add(Image), 0, (y - pictureHeight) / 2, width, pictureHeight)
        picture.sprite, picture.pointerTarget = sprite, false
    end
    local most = math.min(textHeight, tall - y - 260)
    ui.label(page.transform, 36, edge, y + 28, width - edge * 2, ui.accent).text = notice:GetTitle()
    local scroll = Asset.load("UI/ScrollView", ObjectTemplate):instantiate(page.transform):get(ScrollView)
    local text = ui.label(scroll.content, 24, 0, 0, textWidth, ui.paper)
    -- Links come in a dark blue, for light pages.
    text.text = notice:GetContent():gsub("(<link=[^>]*>)<color=blue>", "%1<color=" .. ui.accent .. ">")
    text.align, text.pointerTarget = "Left, Top", true
    text.linkClicked:add(function(click) App.openAddress(click.link) end)
    local high = text:measure(text.text, textWidth).y + 4
    text.rect.size = { textWidth, high }
    ui.pin(scroll, edge - 8, y + 92, width - edge * 2 + 16, math.min(high, most) + 16)
    scroll.sceneObject:get(Image).colour = "#00000000"
    return y + 108 + math.min(high, most)
end

-- Opens those that are new, if the game has a service for them. The menu shows each page, and hears when the last one is read.
function notices.open(canvas, show, done)
    VersionNoticeUtil.ShowNoticeList(words.platformCodes[words.number()], kind, function(list)
        local waiting = {}
        for _, notice in ipairs(list or {}) do if isDue(notice) and not wasRead(notice) then waiting[#waiting + 1] = notice end end
        table.sort(waiting, function(a, b) return a:GetPriority() > b:GetPriority() end)

        -- While one is read the next one is fetched. Whoever is faster has the title until it comes.
        local isReading, read, come = false, nil, nil                       -- come: it is there already
        local function fetch()
            local notice = table.remove(waiting, 1)
            if not notice then return end
            VersionNoticeUtil.ShowNoticeContent(notice, nil, nil, function()
                if notice:NoContent() then fetch() elseif isReading then come = notice else read(notice) end
            end)
        end

        function read(notice)
            isReading, come = true, nil
            local page = ui.plate(canvas.transform, 0, 0, width, 0, "#1C2333F5", { 0.5, 0.5 })
            local bottom = fill(page, notice, canvas.referenceSize.y)
            ui.button(page.transform, #waiting > 0 and "more" or "done", width - edge - 240, bottom + 24, 240, function()
                Settings.setInt("notice " .. notice:GetNoticeID(), os.time())
                isReading = false
                if come then read(come) else done() end
                page.sceneObject:destroy()
            end, true)
            page.transform.size = { width, bottom + 24 + 56 + 32 }
            show(page.sceneObject)
            fetch()
        end
        fetch()
    end)
end

return notices

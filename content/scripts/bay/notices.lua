-- What the publisher tells players on the title screen: one notice after the other, each with a picture if it has one.
local ui, words = require "bay.ui", require "bay.words"

local notices = {}
local kind <const> = "1"                                -- of the notices that are for the title
local titlePicture <const> = 10001                      -- the number that its picture has in a notice
local showsOnce <const> = 1                             -- how a notice says that it is to be read only once

-- Units of a page.
local pageWidth <const> = 880
local margin <const> = 40
local pictureHeight <const> = 300
local textWidth <const> = 776
local mostTextHeight <const> = 300

-- Whether a notice may open by itself now. Some wait until their time has come, or until somebody looks for them.
local function isDue(notice)
    local now, from, to = os.time(), notice:GetStartTime(), notice:GetEndTime()
    return notice:GetAutoShow() and now >= from and (to == 0 or now <= to)
end

-- Whether a notice needs no more reading. Some are read once, the others once after each start of the program.
local function wasRead(notice)
    local readAt = Settings.getInt("notice " .. notice:GetNoticeID())
    return readAt > 0 and (notice:GetShowType() == showsOnce or readAt >= os.time() - Time.real)
end

-- Puts the picture of a notice at the top and gives its height; 0 without a picture. On a phone less of the picture is seen.
local function addPicture(page, notice, screenHeight)
    local _, bytes = notice:GetResContent(titlePicture)
    local _, sprite = VersionNoticeUtil.TryParseSprite(bytes)
    if not sprite then return 0 end
    local seenHeight = math.min(pictureHeight, screenHeight * 0.28)
    local frame = SceneObject("Frame", page)
    ui.pin(frame:add(RectMask), 0, 0, pageWidth, seenHeight)
    local picture = ui.pin(SceneObject("Picture", frame.transform):add(Image), 0, (seenHeight - pictureHeight) / 2, pageWidth, pictureHeight)
    picture.sprite, picture.pointerTarget = sprite, false
    return seenHeight
end

-- Gives the height of the text that is seen, at the most so many units. Longer texts scroll.
local function addText(page, notice, top, most)
    local scroll = Asset.load("UI/ScrollView", ObjectTemplate):instantiate(page):get(ScrollView)
    local text = ui.label(scroll.content, 24, 0, 0, textWidth, ui.paper)
    -- Links come in a dark blue, for light pages.
    text.text = notice:GetContent():gsub("(<link=[^>]*>)<color=blue>", "%1<color=" .. ui.accent .. ">")
    text.align, text.pointerTarget = "Left, Top", true
    text.linkClicked:add(function(click) App.openAddress(click.link) end)
    local height = text:measure(text.text, textWidth).y + 4
    text.rect.size = { textWidth, height }
    local seenHeight = math.min(height, most)
    ui.pin(scroll, margin - 8, top, pageWidth - margin * 2 + 16, seenHeight + 16)
    scroll.sceneObject:get(Image).colour = "#00000000"
    return seenHeight
end

-- Gives the height of all that it has put there.
local function fill(page, notice, screenHeight)
    local top = addPicture(page, notice, screenHeight)
    ui.label(page, 36, margin, top + 28, pageWidth - margin * 2, ui.accent).text = notice:GetTitle()
    return top + 108 + addText(page, notice, top + 92, math.min(mostTextHeight, screenHeight - top - 260))
end

-- Those that are new, the most important first.
local function findNew(list)
    local new = {}
    for _, notice in ipairs(list or {}) do if isDue(notice) and not wasRead(notice) then new[#new + 1] = notice end end
    table.sort(new, function(a, b) return a:GetPriority() > b:GetPriority() end)
    return new
end

-- Opens those that are new, if the game has a service for them. The menu shows each page, and hears when the last one is read.
function notices.open(canvas, show, done)
    VersionNoticeUtil.ShowNoticeList(words.platformCodes[words.number()], kind, function(list)
        local waiting = findNew(list)

        -- While one notice is read the next one is fetched. Who has read the first before the next is there, sees the title until then.
        local isReading, read = false, nil
        local fetched                                   -- the next one, if it is there already
        local function fetch()
            local notice = table.remove(waiting, 1)
            if not notice then return end
            VersionNoticeUtil.ShowNoticeContent(notice, nil, nil, function()
                if notice:NoContent() then fetch() elseif isReading then fetched = notice else read(notice) end
            end)
        end

        function read(notice)
            isReading, fetched = true, nil
            local page = ui.plate(canvas.transform, 0, 0, pageWidth, 0, "#1C2333F5", { 0.5, 0.5 })
            local bottom = fill(page.transform, notice, canvas.referenceSize.y)
            ui.button(page.transform, #waiting > 0 and "more" or "done", pageWidth - margin - 240, bottom + 24, 240, function()
                Settings.setInt("notice " .. notice:GetNoticeID(), os.time())
                isReading = false
                if fetched then read(fetched) else done() end
                page.sceneObject:destroy()
            end, true)
            page.transform.size = { pageWidth, bottom + 24 + 56 + 32 }
            show(page.sceneObject)
            fetch()
        end
        fetch()
    end)
end

return notices

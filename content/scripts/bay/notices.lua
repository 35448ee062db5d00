-- What the publisher tells players on the title screen: one notice after the other, each with a picture if it has one.
local ui, words = require "bay.ui", require "bay.words"

local notices = {}
local kind <const> = "1"                                -- of the notices that are for the title
local titlePicture <const> = 10001                      -- the number that its picture has in a notice
local showsOnce <const> = 1                             -- how a notice says that it is to be read only once

-- Units of a page, which has from the top: a picture, the title, the text, and a button.
local pageWidth <const> = 880
local margin <const> = 40                               -- free at both sides of title and text
local pictureHeight <const> = 300
local titleTop <const> = 28                             -- below the picture
local textTop <const> = 92                              -- below the picture
local textWidth <const> = 776                           -- beside it is the bar to scroll with
local mostTextHeight <const> = 300
local padding <const> = 8                               -- round the text, in the field that scrolls it
local underText <const> = 168                           -- room that the screen needs below a text: for the button, and what is free round it
local buttonWidth <const> = 240
local buttonHeight <const> = 56

-- Whether a notice may open by itself now. Some wait until their time has come, or until somebody looks for them.
local function isDue(notice)
    local now, from, to = os.time(), notice:GetStartTime(), notice:GetEndTime()
    return notice:GetAutoShow() and now >= from and (to == 0 or now <= to)
end

-- Whether a notice needs no more reading. Some are read once, the others once after each start of the program.
local function wasRead(notice)
    local readAt = Settings.getInt("notice " .. notice:GetNoticeID())
    if readAt <= 0 then return false end
    local startedAt = os.time() - Time.real             -- the program
    return notice:GetShowType() == showsOnce or readAt >= startedAt
end

-- Puts the picture of a notice at the top, and gives the height of what is seen of it; 0 without a picture. A phone shows only its middle.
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

-- Adds the text, and gives the height of what is seen of it: at the most so many units. Longer texts scroll.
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
    ui.pin(scroll, margin - padding, top, pageWidth - margin * 2 + padding * 2, seenHeight + padding * 2)
    scroll.sceneObject:get(Image).colour = "#00000000"
    return seenHeight
end

-- Adds picture, title and text, and gives the height of all of them.
local function fill(page, notice, screenHeight)
    local seenHeight = addPicture(page, notice, screenHeight)
    ui.label(page, 36, margin, seenHeight + titleTop, pageWidth - margin * 2, ui.accent).text = notice:GetTitle()
    local top = seenHeight + textTop
    return top + padding * 2 + addText(page, notice, top, math.min(mostTextHeight, screenHeight - top - underText))
end

-- The notices that are to be read now, the most important first.
local function findNew(list)
    local new = {}
    for _, notice in ipairs(list or {}) do if isDue(notice) and not wasRead(notice) then new[#new + 1] = notice end end
    table.sort(new, function(a, b) return a:GetPriority() > b:GetPriority() end)
    return new
end

-- Opens the notices that are to be read now, one after the other. Calls show(page) with the page of each, and done() when one is read and no next one is there.
function notices.open(canvas, show, done)
    VersionNoticeUtil.ShowNoticeList(words.platformCodes[words.number()], kind, function(list)
        local waiting = findNew(list)

        -- While one notice is read the next one is fetched. Who has read the first before the next is there, sees the title until then.
        local isReading = false
        local fetched                                   -- the next notice, if it is there already
        local read
        local function fetch()
            local notice = table.remove(waiting, 1)
            if not notice then return end
            VersionNoticeUtil.ShowNoticeContent(notice, nil, nil, function()
                if notice:NoContent() then fetch() elseif isReading then fetched = notice else read(notice) end
            end)
        end

        function read(notice)
            isReading = true
            fetched = nil
            local page = ui.plate(canvas.transform, 0, 0, pageWidth, 0, "#1C2333F5", { 0.5, 0.5 })
            local buttonTop = fill(page.transform, notice, canvas.referenceSize.y) + 24
            ui.button(page.transform, #waiting > 0 and "more" or "done", pageWidth - margin - buttonWidth, buttonTop, buttonWidth, function()
                Settings.setInt("notice " .. notice:GetNoticeID(), os.time())
                isReading = false
                if fetched then read(fetched) else done() end
                page.sceneObject:destroy()
            end, true)
            page.transform.size = { pageWidth, buttonTop + buttonHeight + 32 }
            show(page.sceneObject)
            fetch()
        end
        fetch()
    end)
end

return notices

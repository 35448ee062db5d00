-- Lists with a turn of their own: a carousel, a table whose columns scroll together, a letter that grows, and the plain list that scripts fill.
local ui, rows, parts = require "bay.ui", require "bay.rows", require "showcase.parts"
local text, panel, image, drawn = parts.text, parts.panel, parts.image, parts.drawn

local function reel(page)
    local plate, wait, way = panel(page, "Carousel", 0, 0, 1186, 418), 2, 1
    local view = ui.pin(SceneObject("Carousel", plate):add(Image), 28, 80, 1130, 310)
    view.colour = "#00000000"
    view.sceneObject:add(RectMask)
    view.sceneObject:add(Carousel).cellInterval = 0.17
    local ring, cells = view.sceneObject:add(AnimationScrollView), {}
    local card = Asset.load("showcase/reel-card", ObjectTemplate):instantiate(plate)
    card.active = false
    ring:SetCreateWidegtFunc(function(cell, number) cells[number] = cell end)
    ring:SetRenderWidegtFunc(function(item)
        local face = cells[item % #cells + 1]           -- each item has its own among its neighbours
        face.sceneObject:getAllBelow(Image, true)[2].sprite = drawn[item + 1]
        face.sceneObject:getBelow(Label, true).text = drawn[item + 1].name
    end)
    ring.cellPrefab = card
    ring:SetItemNum(#drawn)
    ring:SelectCell(3)
    parts.update(page, function(delta)
        wait = wait - delta
        if wait > 0 then return end
        if ring.SelectedIndex >= #drawn - 1 then way = -1 elseif ring.SelectedIndex <= 0 then way = 1 end
        wait = 1.6
        ring:SelectCell(ring.SelectedIndex + way)
    end)
end

-- Gives a list rows of one line.
local function fill(list, count, says)
    local wide = list.transform.size.x - 24
    rows.serve(list, function()
        local line = text(nil, "", 20, 0, 0, wide)
        line.transform.size = { wide, 40 }
        return { object = line.sceneObject, line = line }
    end, function(row, number) row.line.text = says(number) end)
    list:RefreshPrefabSize()
    list:SetItemNum(count)
end

local function tide(page)
    local plate, wait = panel(page, "Columns that go together", 1212, 0, 580, 418), 2
    local all = ui.pin(Asset.load("showcase/table", ObjectTemplate):instantiate(plate):get(UIContainer), 28, 70, 524, 320)
    local head = all:GetHeader(0).StaticField
    head[1]:get(Label).text, head[2]:get(Label).text = "Day", "High water"
    local days, tides = all:GetLoopList(0), all:GetLoopList(1)
    fill(days, 120, function(day) return ("Day %d"):format(day, day) end)
    fill(tides, 120, function(day)
        local minutes = 372 + day * 50
        return ("%02d:%02d   %.1f m"):format(minutes // 60 % 24, minutes % 60, 2.1 + 0.6 * math.sin(day / 2.3))
    end)
    parts.update(page, function(delta)
        wait = wait - delta
        if wait > 0 or Input.isDown(Key.mouseLeft) then return end
        wait = 2.5
        tides:ScrollToView(math.random(100), 0)
    end)
end

local function letter(page)
    local plate, wait, lines = panel(page, "As large as its words", 0, 442, 580, 418), 0, 0
    local all = ui.pin(Asset.load("showcase/letter-view", ObjectTemplate):instantiate(plate):get(UIContainer), 28, 70, 524, 320)
    local view, says <const> = all:GetScrollRect(0), {
        "Dear Rosa,", "the wind has turned,", "and the nets are dry.", "Emil has paid in herrings.",
        "The cat is back,", "and heavier than before.", "Come when the lamp is lit.", "安娜 Anna",
    }
    parts.update(page, function(delta)
        wait = wait - delta
        if wait > 0 then return end
        lines, wait = lines % #says + 1, 1
        if lines == 1 then
            for number = 0, 1 do
                local above = all:GetRectTransform(number)
                for i = above.childCount - 1, 0, -1 do above:child(i).sceneObject:destroyNow() end
            end
        end
        local line = text(all:GetRectTransform(0), says[lines], 22, 0, 0, 400, ui.night)
        image(all:GetRectTransform(1), drawn[lines * 3], 0, 0, 56)
        view:RefreshContentLayout()
        view.sceneObject:get(UIScrollCtrl):SetTargetPos(line.transform, 0.8)
    end)
end

-- A script made all of it: the view, its content and its cells.
local function plain(page)
    local plate, wait, at = panel(page, "A list out of a script", 606, 442, 580, 418), 2, 0
    local view = ui.plate(plate, 28, 80, 524, 310, ui.slate)
    view.sceneObject:add(RectMask)
    local list = view.sceneObject:add(CellScrollView)
    list.content, list.horizontal = ui.pin(SceneObject("Content", view.transform):add(UIRect), 0, 0, 524, 0), false
    local cells, labels = view.sceneObject:add(LoopScrollRectLua), {}
    cells.UpdateLoopChildCallBack = function(child, item)
        labels[child + 1].text = ("%d   Lamp %s"):format(item + 1, item % 3 == 0 and "is lit" or "is dark")
    end
    for number = 1, 12 do                               -- as many as can be seen, and some more
        local cell = ui.plate(view.transform, 0, 0, 524, 54, "#34405E")
        labels[number] = text(cell.transform, "", 20, 20, 12, 480)
        cells:SetChild(cell.sceneObject)
    end
    cells:RefillFromStart(1000)
    parts.update(page, function(delta)
        wait = wait - delta
        if wait > 0 then return end
        at, wait = (at + 7) % 900, 2
        cells:ScrollToTime(at, 0.8)
    end)
end

-- Entries that come out when they are held for a moment, or pulled over the edge; until then the list scrolls.
local function takeOut(page)
    local plate, taken = panel(page, "Out of the list", 1212, 442, 580, 418), 0
    local view = ui.pin(Asset.load("UI/ScrollView", ObjectTemplate):instantiate(plate):get(ScrollView), 28, 80, 240, 310)
    local basket = ui.plate(plate, 300, 80, 252, 310, ui.slate)
    local says = text(basket.transform, "Into the basket", 20, 0, 16, 252, ui.quiet, TextAlign.centre)
    for number = 1, #drawn do
        local row = SceneObject("Row", view.content):add(Image)
        row.transform.size, row.colour = { 200, 96 }, "#2A3349"
        local one = image(row.transform, drawn[number], 54, 6, 84)
        one.pointerTarget = false
        local pull = row.sceneObject:add(CP_PetListDraggable)
        pull.m_CopySceneNode, pull.m_PassThroughDragSceneNode, pull.m_UnDragArea = one.sceneObject, view.sceneObject, view.transform
        pull.m_LuaOnEndDrag = function()
            if not basket.transform:contains(Input.mousePosition) then return end
            image(basket.transform, one.sprite, 16 + taken % 3 * 76, 60 + taken // 3 % 3 * 80, 68).pointerTarget = false
            taken = taken + 1
            says.text = ("%d in the basket"):format(taken)
        end
    end
    local wait = 1.5
    parts.update(page, function(delta)
        wait = wait - delta
        if wait > 0 or Input.isDown(Key.mouseLeft) then return end
        wait = 2
        view.position = { 0, view.position.y < 0.1 and 1 or view.position.y - 0.12 }
    end)
end

return { reel, tide, letter, plain, takeOut }

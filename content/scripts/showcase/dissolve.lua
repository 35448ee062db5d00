-- The houses breathe until somebody presses Space; from then on each press lets them go or come.
local dream, time = Scene.find(RD_MapDissolve), 0

function Update(delta)
    if not dream then return end
    if Input.wentDown(Key.space) then
        dream.dissovleValue, dream = 0, nil
        return
    end
    time = time + delta
    dream.dissovleValue = math.max(0, 0.12 - 0.16 * math.cos(time * 0.63))       -- above 0.4 nothing would be left to see
end

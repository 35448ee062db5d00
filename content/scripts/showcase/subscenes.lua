-- The pieces of a quarter come one after another.
local pieces = Scene.findObject("Pieces"):get(LevelPieces)
local shown, wait = 0, 0

function Update(delta)
    wait = wait - delta
    if shown < pieces.Count and wait <= 0 then
        pieces:Show(shown, true)
        shown, wait = shown + 1, 0.3
    end
    if Input.wentDown(Key.q) then pieces.Quality = 1 - pieces.Quality end
end

const WIDEST = 32
const NARROWEST = 8
const USUAL = 15
/** How much of the tile at the edge should be visible, as a share of its width */
const PEEK = { least: 0.12, most: 0.9 }

const GAPS = Array.from({ length: WIDEST - NARROWEST + 1 }, (_, index) => NARROWEST + index).sort(
  (a, b) => Math.abs(a - USUAL) - Math.abs(b - USUAL),
)

/** The space between tiles of a lane. If possible, a tile peeks in at the edge and shows that there are more. */
export function gapWithPeek(laneWidth: number, tileWidth: number): number {
  const peeks = (gap: number) => {
    const seen = (laneWidth % (tileWidth + gap)) / tileWidth
    return seen >= PEEK.least && seen <= PEEK.most
  }
  return GAPS.find(peeks) ?? USUAL
}

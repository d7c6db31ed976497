import { clamp } from '@/lib/checks'

const MAX = 10
const GAP_REM = 0.08

/** From the inside out, each a little fainter */
export const haloRingsOf = (haloLevel: unknown) =>
  Array.from({ length: clamp(Math.floor(Number(haloLevel)) || 0, 0, MAX) }, (_, at) => ({
    index: at + 1,
    inset: -Number((GAP_REM * (at + 1)).toFixed(2)),
    opacity: Number(Math.max(0.18, 0.62 - 0.045 * at).toFixed(3)),
  }))

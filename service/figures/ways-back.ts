/**
 * How training grows again after a setback: for how many days nothing is hard, for how many the length of runs is
 * limited, and to how many kilometres on the first one. Each day allows one more.
 */
export const WAYS_BACK = {
  dayOff: { easyDays: 0, limitedDays: 0, firstKm: Infinity },
  lessTraining: { easyDays: 7, limitedDays: 0, firstKm: Infinity },
  rest: { easyDays: 7, limitedDays: 21, firstKm: 5 },
  cold: { easyDays: 8, limitedDays: 3, firstKm: 4 },
  illness: { easyDays: 8, limitedDays: 21, firstKm: 4 },
  /** After 只能慢跑, which has no end of its own */
  onlyEasy: { easyDays: Infinity, limitedDays: 21, firstKm: 4 },
  break: { easyDays: 14, limitedDays: 42, firstKm: 8 },
}
export type WayBack = keyof typeof WAYS_BACK

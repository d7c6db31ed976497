import type { StrengthRecord, StrengthSummary } from '../../src/lib/api/strength.ts'
import { sumOf } from '../../src/lib/checks.ts'

/** The weight that could be lifted once, estimated from a set with several repetitions */
const singleRep = (weightKg: number, reps: number) => weightKg * (1 + (reps - 1) / 30)
/** Sets with more repetitions don't count, because they depend on endurance. */
const MAX_REPS = 12

function heaviest(records: readonly StrengthRecord[]): StrengthSummary['topE1rm'] {
  const best = new Map<string, number>()
  for (const { name, nameZh, sets } of records.flatMap(({ exercises }) => exercises)) {
    for (const { weightKg, reps } of sets) {
      if (!weightKg || !reps || reps > MAX_REPS) continue
      const key = nameZh ?? name
      best.set(key, Math.max(best.get(key) ?? 0, singleRep(weightKg, reps)))
    }
  }
  return [...best].map(([name, e1rmKg]) => ({ name, e1rmKg })).sort((a, b) => b.e1rmKg - a.e1rmKg)
}

/** `hasTrained` also counts sessions without a log of their sets. */
export const strengthSummary = (
  records: readonly StrengthRecord[],
  days: number,
  hasTrained: boolean,
): StrengthSummary => ({
  sessionCount: records.length,
  totalSets: sumOf(records.map(({ totalSets }) => totalSets)),
  totalVolumeKg: sumOf(records.map(({ volumeKg }) => volumeKg)),
  topE1rm: heaviest(records),
  flags:
    records.length || hasTrained
      ? []
      : [{ code: `NO_STRENGTH_${days}D`, message: `近 ${days} 天没有力量记录，每周练一两次就有用` }],
})

/*
 * Turns a run into the record by which it is judged, and measures how far its pace fell away.
 * seenOf needs a pace and gives null without one. lostAfter compares the two halves and repsLost
 * the repetitions; both give seconds per kilometre, above 0 when the runner slowed, and 0 when
 * there is too little to compare.
 */
import { meanOf } from '../../../src/lib/checks.ts'
import type { Glance, Run } from '../../figures/glance.ts'
import { KIND_OF_RUN, kindOf, usualFor, type RunKind, type Usual } from '../../figures/like-run.ts'
import { halvesOf } from '../../figures/runs.ts'
import { repsOf } from '../../figures/which-run.ts'
import { dayText, paceText } from '../../figures/words.ts'

/** One run as it is judged: what it was, how fast, and what is usual for its kind */

export interface Seen {
  glance: Glance
  run: Run
  when: string
  kind: RunKind
  /** 长跑 */
  name: string
  pace: number
  heart: number | null
  usual: Usual | null
}

export function seenOf(glance: Glance, run: Run): Seen | null {
  const pace = run.entry.paceSecondsPerKm
  // A pace of 0 ends here as well, so a Seen holds a pace that can be compared.
  if (!pace) return null
  const kind = kindOf(run)
  return {
    glance,
    run,
    when: dayText(run.day, glance.today),
    kind,
    name: KIND_OF_RUN[kind],
    pace,
    heart: run.entry.heartRate && Math.round(run.entry.heartRate),
    usual: usualFor(glance, run),
  }
}

/** Seconds per kilometre, and beats, that are no difference */
export const SAME_PACE = 5
export const SAME_HEART = 3

export const lostAfter = (run: Run): number => {
  const { first, second } = halvesOf(run) ?? {}
  return first?.pace && second?.pace ? Math.round(second.pace - first.pace) : 0
}

export const repsLost = (run: Run): number => {
  const paces = repsOf(run).flatMap(({ paceSecPerKm }) => paceSecPerKm ?? [])
  // Paces of 300, 302, 304, 310 and 314 give 312 for the last two less 302 for those before, so
  // 10.
  return paces.length > 2 ? Math.round(meanOf(paces.slice(-2))! - meanOf(paces.slice(0, -2))!) : 0
}

export function courseOf(run: Run): string {
  const { first, second } = halvesOf(run) ?? {}
  return `前半程${paceText(first?.pace)}，后半程${paceText(second?.pace)}`
}

export const wasSaid = ({ said }: Glance, text: string): boolean =>
  (said ?? '').replaceAll(/\s/g, '').includes(text.replaceAll(/\s/g, ''))

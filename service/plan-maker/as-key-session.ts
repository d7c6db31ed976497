/*
 * Turns a planned run into a key session and records it in two shared places. The design, with its
 * reason and its comparison to the last session of that kind, is pushed to `week.designs`, and the
 * returned session points to it through `designKeyId`. Outside lighter weeks the work segment then
 * goes into `soFar`, where the next session of the kind finds it, so sessions have to be made in
 * training order.
 */
import { paceClockText } from '../../src/training/quantities.ts'
import type { PlanFrame, PlannedSoFar, Week } from './frame.ts'
import type { PlanSegment, PlanSession } from './records.ts'
import { workKmOf } from './runs.ts'
import { kmText, paceLimitsText } from './texts.ts'
import { isTaperOrRace } from './arc.ts'
import {
  KEY_SESSION_KINDS,
  LIGHTER_WEEK_REASONS,
  REFERENCE_CASES,
  referenceCaseOf,
  TRAINED_RACE_PART,
  type KeySessionKind,
} from './key-sessions.ts'

/** Key sessions and the reasons for them */

const workText = ({ repeat = 1, distanceKm = 0 }: PlanSegment) =>
  `${repeat > 1 ? `${repeat}×` : ''}${kmText(distanceKm)}`

function progressionOf(work: PlanSegment, last: PlanSegment | undefined): string {
  if (!last) return '这类课第一次排，先把感觉找准。'
  const [before, km] = [workText(last), kmText(work.distanceKm!)]
  // After 5×1 km, 6×1 km gives `more` = 1 and `moreKm` = 0, so the text names only the sets. If
  // both change, it speaks of the length alone.
  const [more, moreKm] = [(work.repeat ?? 1) - (last.repeat ?? 1), work.distanceKm! - last.distanceKm!]
  if (!more && !moreKm) {
    const isFaster = work.pace !== last.pace
    return isFaster
      ? `量不变，配速换到 ${paceLimitsText(work.workPaceRange)}。`
      : `和上次一样是 ${before}，跑得更省力就是进步。`
  }
  if (!moreKm) return `上次 ${last.repeat} 组，这次 ${work.repeat} 组，每组一样长。`
  if (work.repeat) return `上次是 ${before}，这次每组${moreKm > 0 ? '拉长到' : '缩到'} ${km}。`
  return moreKm > 0 ? `上次 ${before}，这次再长一点。` : `上次 ${before}，这次短一些，让腿缓一缓。`
}

/**
 * A placeholder without an entry in `figures` would show up in the text as "undefined".
 */
const filled = (text: string, figures: Record<string, string>) =>
  text.replace(/\{(\w+)\}/g, (_place, name: string) => figures[name]!)

/**
 * Turns a run into a key session of its week. The reasons use the runner's own figures and refer to the last session of
 * that kind.
 */
export function asKeySession(
  kind: KeySessionKind,
  session: PlanSession,
  week: Week,
  frame: PlanFrame,
  soFar: PlannedSoFar,
): PlanSession {
  const { purpose, focus, stimulus, expected, invalidation, reasons } = KEY_SESSION_KINDS[kind]
  const part = session.segments!.find(({ segmentRole }) => segmentRole === 'work')!
  const isLong = kind === 'long' || kind === 'longRace'
  const workKm = kmText(workKmOf(part))
  const figures: Record<string, string> = {
    work: workText(part),
    workKm,
    pace: paceLimitsText(part.workPaceRange),
    threshold: paceClockText(frame.threshold)!,
    aim: frame.aimText,
    racePace: paceClockText(frame.racePace)!,
  }
  const keeping = LIGHTER_WEEK_REASONS[isTaperOrRace(week.phase) ? 'taper' : 'light'][isLong ? 0 : 1]!
  const keepsOnly = week.isLighter && kind !== 'test'
  // In week 3 the first threshold session is `w3-threshold`, the second `w3.2-threshold`.
  const before = week.designs.filter((design) => design.id.endsWith(`-${kind}`)).length
  const id = `w${week.number}${before ? `.${before + 1}` : ''}-${kind}`
  week.designs.push({
    id,
    purpose,
    note: filled(keepsOnly ? keeping : reasons[week.number % reasons.length]!, figures),
    progression: progressionOf(part, soFar.last[kind]),
    priority: week.designs.length && !isLong && kind !== 'test' ? 'optional' : 'required',
  })
  // Sessions of lighter weeks aren't recorded, so the next comparison is with the last full one.
  // This has to follow the push above: updated earlier, `last` would be this very session, and the
  // progression would find no change.
  if (!week.isLighter) {
    soFar.counts[kind] = (soFar.counts[kind] ?? 0) + 1
    soFar.last[kind] = part
  }
  const example = frame.request.wantsEliteCasebook ? REFERENCE_CASES[kind] : undefined
  const raceSegment = frame.aim.km ? TRAINED_RACE_PART[kind] : undefined
  const isBrief = frame.request.reasoningEffort === 'none'
  return {
    ...session,
    purpose,
    sessionRole: 'KEY',
    designKeyId: id,
    task: { focus, ...(raceSegment && { raceSegment }) },
    ...(!isBrief && {
      workShape: { stimulus },
      detail: { dose: `这节课占 ${workKm}`, expected, invalidation },
    }),
    ...(example && { casebookSource: referenceCaseOf(kind, example) }),
  }
}

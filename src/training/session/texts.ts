/*
 * Turns a planned session, its segments and its workout tree into short Chinese texts, with a few
 * numbers for rows and strips. The main zone leads to the type label, against which the purpose is
 * checked for repetition; the total distance leads to the volume text; texts of single segments
 * are joined into the structure. Nothing here changes its input or keeps state, so the functions
 * can be called in any order. Missing data give an empty text, null, 0 or a general word, and the
 * joining code drops empty parts.
 */
import type { AiPlanSession, PlanSegment, SegmentRecovery } from '@/lib/api/plan-sessions'
import { type TrainTaskNode } from '@/lib/api/records'
import { isWholeNumber, trimmedText } from '@/lib/checks'
import {
  formatDecimal1,
  formatDistanceKm,
  formatHoursMinutes,
  formatKm2,
  formatKmShort,
  formatSecondsText,
} from '@/lib/durations'
import {
  KEY_REP_MIN_KM,
  rewriteZoneNames,
  ZONE_KEYS,
  ZONE_TABLE_BY_SPORT,
  zoneName,
  zoneNameForSport,
  zoneNumber,
} from '../workout/zone-names'
import { sessionFacts } from './facts'
import { repsText } from './reps'
import { isPlannedRun, sportTypeLabel, strengthCategoryLabel } from '../workout/sport'
import { localizePaces } from '../workout/coach-words'
import { taskTargetText, trainTaskShape } from '../workout/targets'
import { trainTaskTotals } from '../workout/walk'

/**
 * Accepts numeric strings too; null, undefined and text that isn't a number give false.
 */
const isAboveZero = (value: unknown): boolean => Number(value) > 0
const isTechnique = (segment: PlanSegment) => segment.kind === 'technique'
/**
 * `||` and not `??`, so that a `repeat` of 0 also counts as once.
 */
const repeatOf = (segment: PlanSegment) => segment.repeat || 1
/**
 * Falsy parts are dropped, so callers can pass `condition && text`. Without any part the result is
 * empty, not a pair of empty brackets.
 */
const inBrackets = (parts: readonly unknown[]) => {
  const text = parts.filter(Boolean).join(' · ')
  return text && `（${text}）`
}

// ---- The workout tree ----

export function stepAmountText(node: TrainTaskNode | null | undefined): string | null {
  const totals = trainTaskTotals(node)
  if (!totals) return null
  // Distance goes before time, and an empty text becomes null so that callers can use `??`.
  return (totals.km > 0 ? formatKm2(totals.km) : formatHoursMinutes(totals.seconds)) || null
}

export function taskAmountText(node: TrainTaskNode | null | undefined): string | null {
  return taskTargetText(node) ?? stepAmountText(node)
}

export function sessionHeadline(session: {
  trainTask?: TrainTaskNode | null
  activityType?: string | null
}): string | null {
  const { trainTask, activityType } = session
  const { reps } = sessionFacts({ trainTask, activityType })
  // The headline of the workout's shape goes first, then the repeats, and the plain amount only if
  // there are neither.
  return (
    trainTaskShape(trainTask, { activityType }).headline ??
    (reps ? repsText(reps) : taskAmountText(trainTask))
  )
}

// ---- Zone and kind ----

function strongestZone(segments: readonly PlanSegment[]): string | null {
  let strongest: string | null = null
  for (const { zone } of segments) {
    // The strict comparison keeps the first of several equally hard zones.
    if (zone && zoneNumber(zone) > zoneNumber(strongest)) strongest = zone
  }
  return strongest
}

/**
 * Sources in order: key repeats, the session's own zone, a purpose that is exactly a zone name,
 * the hardest segment. `sessionTypeLabel` builds on the result, so a new order also changes names.
 */
export function sessionMainZone(session: AiPlanSession): string | null {
  const segments = session.segments ?? []
  const repeated = segments.filter((segment) => repeatOf(segment) > 1)
  const hasKeyReps = repeated.some((segment) => (segment.distanceKm ?? 0) >= KEY_REP_MIN_KM)
  // One long repeat is enough, and then all repeated segments compete: 5 × 1 km in Z3 with 4 × 0.2
  // km in Z5 gives Z5.
  const keyZone = hasKeyReps ? strongestZone(repeated) : null
  if (keyZone) return keyZone
  // An invalid zone such as `easy` has no number above 0 and is passed over.
  if (zoneNumber(session.zone) > 0) return session.zone!
  const purpose = trimmedText(session.purpose)
  const table = ZONE_TABLE_BY_SPORT[session.activityType ?? ''] ?? 'RUNNING_PACE'
  // The whole trimmed purpose must equal the name; a sentence that merely contains it doesn't
  // count.
  const named = purpose && ZONE_KEYS.find((zone) => zoneName(zone, table) === purpose)
  return named || strongestZone(segments)
}

/**
 * Keys must be in lower case, because `labelIn` lowers the value before it looks it up.
 */
const AUX_TYPE_LABELS: Record<string, string> = {
  metcon: '代谢循环',
  tabata: '代谢循环',
  core: '核心',
  plyometric: '爆发力',
  ssc: '爆发力',
  power: '爆发力',
  agility: '技术',
  technique: '技术',
  drill: '技术',
  mobility: '灵活性',
}
const FORMAT_LABELS: Record<string, string> = { tabata: '代谢循环', circuit: '循环训练' }
/**
 * Repeats in other zones get the plain zone name.
 */
const INTERVAL_LABELS: Record<string, string> = { Z3: '阈值间歇', Z4: '临界配速间歇', Z5: '最大摄氧量间歇' }

/**
 * An unknown or missing key gives undefined, which lets `??` go on to the next table.
 */
const labelIn = (labels: Record<string, string>, key: string | null | undefined) =>
  labels[trimmedText(key).toLowerCase()]

export function sessionTypeLabel(session: AiPlanSession): string {
  const { activityType } = session
  if (activityType === 'STRENGTH') return '力量'
  if (activityType === 'OTHER') {
    // From the most specific field to the most general: a circuit with the `auxType` ssc is called
    // 爆发力, not 循环训练. If none fits, the zone or the sport gives the label below.
    const label =
      strengthCategoryLabel(session.conditioningKind) ??
      labelIn(AUX_TYPE_LABELS, session.auxType) ??
      labelIn(FORMAT_LABELS, session.format)
    if (label) return label
  }
  if (!activityType) return '跑'
  const zone = sessionMainZone(session)
  if (!zone) return activityType === 'RUN' ? '跑' : sportTypeLabel(activityType)
  // Repeats of any length count here, unlike in `sessionMainZone`: 6 × 0.2 km in a session with
  // the zone Z4 make it 临界配速间歇.
  const isInterval = session.segments?.some((segment) => repeatOf(segment) > 1)
  return (isInterval && INTERVAL_LABELS[zone]) || zoneNameForSport(zone, activityType) || '跑'
}

// ---- Volume ----

/** How many times `recovery` takes place, if the segment has one */
export const recoveriesOf = (segment: PlanSegment): number =>
  Math.max(0, repeatOf(segment) - (segment.recovery?.afterLast ? 0 : 1))

/** The whole distance, with recoveries */
export function sessionTotalKm(
  session: Pick<AiPlanSession, 'segments' | 'segmentsTruncated' | 'distanceKm'>,
): number | null {
  const { segments, segmentsTruncated, distanceKm } = session
  // A truncated list lacks segments, so its sum would be too small.
  if (!segments?.length || segmentsTruncated) return distanceKm && distanceKm > 0 ? distanceKm : null
  const km = segments.reduce((sum, segment) => {
    // 5 × 1 km with recoveries of 0.4 km has four of them, 6.6 km in all; with `afterLast` there
    // are five, and 7 km.
    const recoveryKm = (segment.recovery?.distanceKm ?? 0) * recoveriesOf(segment)
    return sum + (segment.distanceKm ?? 0) * repeatOf(segment) + recoveryKm
  }, 0)
  // Rounding to 10 m removes the remnants of floating-point sums. A sum of 0 means that no
  // distance is known, hence null.
  return km > 0 ? Math.round(km * 100) / 100 : null
}

export function sessionVolumeText(session: AiPlanSession, { technique = true } = {}): string {
  const { activityType, distanceKm, durationMin, segments } = session
  // Strength is measured in time even with a distance, other training only without one.
  const isTimed = activityType === 'STRENGTH' || (activityType === 'OTHER' && !distanceKm)
  if (isTimed || (!distanceKm && !segments?.length))
    return durationMin ? `${formatDecimal1(durationMin)} 分钟` : ''
  if (!segments?.length) return formatDistanceKm(distanceKm)
  const distance = formatDistanceKm(sessionTotalKm(session))
  const techniqueCount = segments.filter(isTechnique).length
  // `technique: false` works only if there is a distance; otherwise the count of items is all
  // there is to show.
  if (!techniqueCount || (distance && !technique)) return distance
  return distance ? `${distance} · 技术` : `${techniqueCount} 项技术`
}

// ---- Segments ----

export function segmentAmountText(segment: Pick<PlanSegment, 'distanceKm' | 'durationS'>): string {
  const { distanceKm, durationS } = segment
  return distanceKm && distanceKm > 0 ? formatKmShort(distanceKm) : formatSecondsText(durationS)
}

export function segmentDoseText(segment: Pick<PlanSegment, 'distanceKm' | 'durationS'>): string {
  const { distanceKm, durationS } = segment
  // `Number.isFinite` is false for null and undefined too, which is why the `!` holds.
  const time = Number.isFinite(durationS) ? `${Math.round(durationS!)} 秒` : ''
  return [time, formatDistanceKm(distanceKm)].filter(Boolean).join(' / ')
}

/** Both have the same zone and the same distance or, without a distance, the same time. */
export function sameZoneAndDistance(a: PlanSegment, b: PlanSegment): boolean {
  const distance = a.distanceKm ?? 0
  if (a.zone !== b.zone || distance !== (b.distanceKm ?? 0)) return false
  return distance > 0 || (a.durationS ?? 0) === (b.durationS ?? 0)
}

/**
 * Shared by the table and the comparison in `recoveryStepText`, which must use the same text.
 */
const STANDING = '站立休息'

/** 组间慢跑 300 米; in other sports 组间恢复 300 米 */
export function recoveryStepText(
  recovery: SegmentRecovery | null | undefined,
  activityType?: string | null,
): string {
  const jog = isPlannedRun({ activityType }) ? '慢跑' : '恢复'
  const mode = labelIn({ jog, walk: '走', stand: STANDING }, recovery?.mode)
  const distance = formatDistanceKm(recovery?.distanceKm)
  const time = formatSecondsText(recovery?.durationS)
  if (!mode && !distance && !time) return ''
  // Standing covers no distance, so only the time is added.
  if (mode === STANDING) return `组间${mode}${time && ` ${time}`}`
  // Without a known mode, a distance alone is taken for jogging, but as soon as there is a time
  // the neutral 恢复 is used.
  const known = mode ?? (distance && !time ? jog : '恢复')
  return `组间${known}${distance && ` ${distance}`}${time && ` · ${distance && '约 '}${time}`}`
}

export function sessionSegmentText(segment: PlanSegment, activityType?: string | null): string {
  // Technique is described by its dose, not by zone and pace, so it has to return before those are
  // read.
  if (isTechnique(segment)) {
    const { name, sets, durationS, reps, restS } = segment
    return `${name || '技术训练'}${inBrackets([
      isAboveZero(sets) && `${sets} 组`,
      isAboveZero(durationS) && `每组 ${durationS} 秒`,
      isAboveZero(reps) && `每组 ${reps} 次`,
      isAboveZero(restS) && `组间 ${restS} 秒`,
    ])}`
  }
  const { kind, zone, pace, paceBand } = segment
  const head = kind === 'recovery' ? '恢复' : zoneNameForSport(zone, activityType) || '跑'
  const amount = [head, segmentAmountText(segment)].filter(Boolean).join(' ')
  const repeat = repeatOf(segment) > 1 ? `×${segment.repeat}` : ''
  return amount + repeat + inBrackets([localizePaces(pace ?? ''), paceBand && `区间 ${paceBand}`])
}

/** How many times in a row the work and recovery at `start` occur; 0 if there is no such pair */
function countPairs(segments: readonly PlanSegment[], start: number): number {
  const [work, recovery] = segments.slice(start)
  // Any `kind` on the work step marks it as one to be listed by itself. Two equal steps are no
  // pair, or four equal repeats would read as two with recoveries.
  if (!work || !recovery || work.kind || sameZoneAndDistance(work, recovery)) return 0
  let count = 1
  // Only complete pairs count: work, jog, work, jog, work gives 2, and the caller lists the last
  // step alone.
  for (let next = start + 2; next + 1 < segments.length; next += 2) {
    if (!sameZoneAndDistance(segments[next]!, work) || !sameZoneAndDistance(segments[next + 1]!, recovery))
      break
    count += 1
  }
  return count
}

export function sessionStructureText(session: AiPlanSession): string {
  const { activityType, zone, pace } = session
  const segments = (session.segments ?? []).filter((segment) => !isTechnique(segment))
  if (!segments.length) {
    // With technique alone there is no structure; `sessionVolumeText` would otherwise put the
    // number of items here.
    if (session.segments?.length) return ''
    const name = zoneNameForSport(zone, activityType)
    return `${name} ${sessionVolumeText(session)}${inBrackets([localizePaces(pace ?? '')])}`.trim()
  }

  const texts: string[] = []
  // The header has no increment, because a folded block moves on by all its steps and a single one
  // by 1. Each path through the body must advance `index`, or the loop never ends.
  for (let index = 0; index < segments.length;) {
    const segment = segments[index]!
    const text = sessionSegmentText(segment, activityType)
    const { recovery } = segment
    const hasRecovery = isAboveZero(recovery?.distanceKm) || isAboveZero(recovery?.durationS)
    // A step with its own recovery isn't paired with the next one, as it would then have two
    // recoveries.
    const pairs = hasRecovery ? 0 : countPairs(segments, index)
    // A pair that occurs once stays as two steps; folding needs at least two in a row.
    if (pairs > 1) {
      texts.push(`${pairs}×${text}（组间 ${sessionSegmentText(segments[index + 1]!, activityType)}）`)
      index += pairs * 2
      continue
    }
    texts.push(hasRecovery ? `${text}（组间 ${segmentDoseText(recovery!)}）` : text)
    index += 1
  }
  return texts.join(' → ')
}

export function firstRepPaces(
  session: Pick<AiPlanSession, 'segments'>,
): NonNullable<PlanSegment['repPaces']> {
  // Returns the session's own array, not a copy, so callers shouldn't change it.
  return session.segments?.find((segment) => segment.repPaces?.length)?.repPaces ?? []
}

/** Says that the coach's pace lies outside the zone and was kept; empty if it lies within */
export function paceOutsideBandNote(segment: PlanSegment): string {
  const gap = segment.paceOutsideBand?.gapSecPerKm
  // A gap of 0 and a missing one both mean that there is nothing to note.
  if (!gap) return ''
  const zone = zoneName(segment.paceOutsideBand?.zone || segment.zone, 'RUNNING_PACE') || '这一档'
  return `比${zone}区间${gap > 0 ? '慢' : '快'} ${Math.abs(gap)} 秒，Orv教练给的，没改`
}

// ---- Technique, sets and warm-up ----

interface TechniqueItem {
  name: string
  dose: string
  rest: string
}

export function sessionTechniqueItems(session: AiPlanSession): TechniqueItem[] {
  return (session.segments ?? []).filter(isTechnique).map(({ name, sets, durationS, reps, restS }) => {
    const setsText = isAboveZero(sets) ? `${sets} 组` : ''
    // 20 seconds and 10 reps give 20 秒/10 次; with 3 sets the dose becomes 3 组×20 秒/10 次.
    const work = [durationS && `${durationS} 秒`, reps && `${reps} 次`].filter(Boolean).join('/')
    return {
      name: name || '技术训练',
      dose: [setsText, work].filter(Boolean).join('×'),
      rest: isAboveZero(restS) ? `组间 ${restS} 秒` : '',
    }
  })
}

export function auxiliarySummaryText(session: AiPlanSession): string {
  return sessionTechniqueItems(session)
    .map(({ name, dose, rest }) => name + inBrackets([dose, rest]))
    .join('；')
}

/**
 * The first value within its range wins: repeats, then rounds, then the sum of the exercises'
 * sets. 0 means that no strip is shown.
 */
export function sessionSetCount(session: AiPlanSession): number {
  const { activityType, rounds, exercises, segments } = session
  // Only the first repeated segment is looked at, even if its count turns out to be out of range.
  const repeat = segments?.find((segment) => repeatOf(segment) > 1)?.repeat
  if (isWholeNumber(repeat, 2, 12)) return repeat
  if (activityType !== 'STRENGTH' && activityType !== 'OTHER') return 0
  if (isWholeNumber(rounds, 2, 12)) return rounds
  const sets = (exercises ?? []).reduce(
    (sum, exercise) => sum + (isWholeNumber(exercise.sets, 1, 12) ? exercise.sets : 0),
    0,
  )
  // Too many sets give 0 instead of a shortened count, which would be false.
  return sets <= 24 ? sets : 0
}

export const isWarmup = (segment: PlanSegment): boolean =>
  segment.segmentRole === 'warmup' || segment.kind === 'warmup'

/**
 * Trimming matters beyond looks: `warmupDrillsText` compares the beginning of each drill with a
 * name.
 */
export const drillsOf = (segment: PlanSegment): string[] =>
  (segment.drills ?? []).map(trimmedText).filter(Boolean)

export interface WarmupDrills {
  text: string
  cues: { name: string; cue: string }[]
}

export function warmupDrillsText(session: AiPlanSession, segment: PlanSegment): WarmupDrills {
  if (!isWarmup(segment)) return { text: '', cues: [] }
  const drills = drillsOf(segment)
  const { reps, m } = segment.strides ?? {}
  const strides = reps && m ? `${reps}×${m} 米加速` : ''
  const cues = (session.segments ?? []).flatMap(({ kind, name, cue }) => {
    // A drill may have its dose behind the name, as in 高抬腿 ×2, so its beginning is compared and
    // not the whole text.
    const isShown = kind === 'technique' && name && cue && drills.some((drill) => drill.startsWith(name))
    return isShown ? [{ name, cue }] : []
  })
  return { text: [drills.join('、'), strides].filter(Boolean).join(' · '), cues }
}

// ---- Reasons ----

/** The coach's reason, unless his intent already says it. */
export function sessionWhyText(session: Pick<AiPlanSession, 'detail' | 'coachIntent'>): string {
  const why = trimmedText(session.detail?.why)
  // An empty `why` is contained in any text and so also ends as an empty result.
  return trimmedText(session.coachIntent).includes(why) ? '' : why
}

export function findIntensityKeySession<T extends { id?: unknown }>(
  plan: { intensityKeySessions?: readonly T[] | null } | null | undefined,
  session: Pick<AiPlanSession, 'designKeyId'> | null | undefined,
): T | null {
  const id = trimmedText(session?.designKeyId)
  // The check of `id` comes first, so a session without a key never matches a design with an empty
  // id.
  return (id && plan?.intensityKeySessions?.find((design) => design.id === id)) || null
}

/**
 * Covers spaces and both Chinese and Latin punctuation. The result is for comparing only, not for
 * display.
 */
const withoutPunctuation = (text: string) => text.replace(/[\s。.、，,；;：:！!？?（）()【】[\]]/g, '')

/** What the session is for, unless its type label says the same */
export function sessionPurposeText(session: AiPlanSession): string {
  // Zone names are rewritten before the comparison because the type label uses them as well: Z2。
  // becomes 有氧基础。 and is then recognised as a repetition.
  const purpose = rewriteZoneNames(trimmedText(session.purpose), session.activityType)
  return withoutPunctuation(purpose) === withoutPunctuation(sessionTypeLabel(session)) ? '' : purpose
}

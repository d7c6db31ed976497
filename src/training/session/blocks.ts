/*
 * Turns a planned session into the blocks shown beside its run and into a list of the coach's
 * reasons. Blocks come from two places: the session's own fields give the main and the
 * cross-training block, while its segments give the technique blocks and the warm-up drills that
 * are matched with them. Values of uncertain type first pass through small readers that return
 * undefined for what they can't use, and the later steps filter on that. The reasons take a
 * separate path, in which order decides which of two similar texts is kept.
 */
import type { AiPlanSession, PlanSegment, SessionExercise } from '@/lib/api/plan-sessions'
import { isRecord, isWholeNumber, trimmedText } from '@/lib/checks'
import { formatSecondsText } from '@/lib/durations'
import { withoutUndefined } from './display'
import { drillsOf, isWarmup } from './texts'
import { isCrossTrainingKind } from '../workout/sport'
import { trailingRepeatCount } from '../workout/coach-words'

/** What a session contains besides its run: exercises, drills, cross training, and the coach's reasons */

type AuxCategory = 'plyometric' | 'core' | 'metcon' | 'mobility' | 'technique'
export type AuxKind = AuxCategory | 'strength' | 'cross'

export interface AuxItem {
  name: string
  dose: string
  load?: string
  rest?: string
  cue?: string
  moveKey?: string
  why?: string
  auxType?: string
  note?: string
  /** 1 to 12; missing if there are more */
  sets?: number
  repsLabel?: string
}

/**
 * The main block alone has exercises, format and rounds; technique blocks have just items. Main
 * and cross blocks can both carry blocks, meta and note.
 */
export interface AuxBlock {
  kind: AuxKind
  title: string
  format?: string
  rounds?: number
  roundRestS?: number
  exercises?: AuxItem[]
  items?: AuxItem[]
  blocks?: string[]
  meta?: string
  note?: string
}

// ---- Values, which plans store in several forms ----

const textOf = (value: unknown): string | undefined => {
  // Zero is kept, as “0”. A string comes back untrimmed, so callers that compare or cut it must
  // trim it themselves.
  if (typeof value === 'number') return Number.isFinite(value) ? String(value) : undefined
  return typeof value === 'string' && value.trim() ? value : undefined
}

const countOf = (value: unknown): number | undefined => (isWholeNumber(value) ? value : undefined)

const keyOf = (value: unknown): string => textOf(value)?.trim().toLowerCase() ?? ''

const textsOf = (list: readonly unknown[] | null | undefined): string[] =>
  (list ?? []).filter((text): text is string => typeof text === 'string' && text.trim() !== '')

const restOf = (seconds: unknown): string | undefined => {
  const text = textOf(seconds)
  // A rest of 0 counts as none. Text that isn't a number passes this check, because comparisons
  // with NaN are false.
  if (!text || Number(text) <= 0) return undefined
  return formatSecondsText(Number(text)) || `${text} 秒`
}

function auxItem(
  source: SessionExercise & PlanSegment,
  sets: number | undefined,
  seconds: number | undefined,
): AuxItem {
  const reps = textOf(source.reps)
  const secondsText = seconds ? `${seconds} 秒` : undefined
  // Above 12 sets the dose still gives the number, but sets and repsLabel stay undefined: 20 sets
  // of 45 seconds have just the dose “20 组 × 45 秒”.
  const hasStrip = sets !== undefined && sets <= 12
  return {
    name: textOf(source.name)?.trim() ?? '',
    dose: [sets && `${sets} 组`, reps ? `${reps} 次` : secondsText].filter(Boolean).join(' × '),
    load: textOf(source.load),
    rest: restOf(source.restS ?? source.restSeconds),
    cue: textOf(source.cue),
    moveKey: textOf(source.moveKey),
    sets: hasStrip ? sets : undefined,
    repsLabel: hasStrip ? (reps ?? secondsText) : undefined,
  }
}

// ---- Categories ----

const CATEGORY_BY_AUX_TYPE: Record<string, AuxCategory> = {
  plyometric: 'plyometric',
  ssc: 'plyometric',
  power: 'plyometric',
  core: 'core',
  metcon: 'metcon',
  tabata: 'metcon',
  mobility: 'mobility',
  flexibility: 'mobility',
  technique: 'technique',
  drill: 'technique',
  agility: 'technique',
}

/**
 * The first match wins, so a text with both 爆发 and 核心 is plyometric. Technique has no pattern,
 * being the fallback.
 */
const CATEGORY_BY_WORDS: [RegExp, AuxCategory][] = [
  [/增强式|SSC|爆发/, 'plyometric'],
  [/核心/, 'core'],
  [/代谢|tabata/i, 'metcon'],
  [/灵活|柔韧/, 'mobility'],
]

/**
 * A known auxType outranks the words of the text. The result “technique” can also mean that
 * nothing was recognised, which is why mainKindOf and hasAuxiliaryContent don't take it as a sign
 * of technique work.
 */
export function auxiliaryCategory(text: string | null | undefined, auxType?: string | null): AuxCategory {
  const byWords = () => CATEGORY_BY_WORDS.find(([words]) => words.test(text ?? ''))?.[1]
  return CATEGORY_BY_AUX_TYPE[keyOf(auxType)] ?? byWords() ?? 'technique'
}

/** In the order in which their blocks are shown */
const CATEGORY_TITLES: Record<AuxCategory, string> = {
  plyometric: '爆发力',
  core: '核心',
  metcon: '代谢循环',
  technique: '技术',
  mobility: '灵活性',
}

/** If the fields of a session name several kinds, the first in this list counts. */
const SESSION_KINDS: AuxCategory[] = ['metcon', 'core', 'plyometric', 'technique', 'mobility']

function mainKindOf(session: AiPlanSession, format: string): Pick<AuxBlock, 'kind' | 'title'> {
  if (session.activityType === 'STRENGTH') return { kind: 'strength', title: '力量' }
  const marks = [keyOf(session.conditioningKind), keyOf(session.auxType), format === 'tabata' ? 'tabata' : '']
  // The search runs over SESSION_KINDS and not over the marks, so the order of that list decides:
  // conditioningKind “core” with format “tabata” gives metcon. An empty mark has no category and
  // matches nothing.
  const stated = SESSION_KINDS.find((kind) => marks.some((mark) => CATEGORY_BY_AUX_TYPE[mark] === kind))
  const kind = stated ?? auxiliaryCategory(session.purpose, session.auxType)
  if (!stated && kind === 'technique') return { kind: 'strength', title: '辅助训练' }
  const title = CATEGORY_TITLES[kind]
  return { kind, title: kind === 'metcon' && format === 'tabata' ? `Tabata · ${title}` : title }
}

// ---- Blocks ----

const CIRCUIT_NAMES: Record<string, string> = { tabata: 'Tabata ', circuit: '循环 ' }

function hasAuxiliaryContent(session: AiPlanSession): boolean {
  const { exercises, blocks, conditioningKind, auxType, format, rounds } = session
  const { intent, why, intensityNote, placement, progression } = session
  const notes = [
    conditioningKind,
    auxType,
    format,
    rounds,
    intent,
    why,
    intensityNote,
    placement,
    progression,
  ]
  const hasContent = exercises?.length || blocks?.length || notes.some(Boolean)
  // auxType already counts among the notes, so this last check matters when just the purpose hints
  // at a kind, such as 灵活性拉伸.
  return Boolean(hasContent) || auxiliaryCategory(session.purpose, auxType) !== 'technique'
}

function mainBlock(session: AiPlanSession): AuxBlock | null {
  const format = keyOf(session.format)
  const circuit = CIRCUIT_NAMES[format]
  const rounds = countOf(session.rounds)
  const roundRestS = countOf(session.roundRestS)
  const exercises = (session.exercises ?? []).filter(isRecord).map((exercise) => {
    // In a tabata or circuit a round counts as one set of every exercise, so an exercise without
    // sets takes the number of rounds. In other formats its sets stay unknown.
    const sets = countOf(exercise.sets) ?? (circuit ? rounds : undefined)
    return withoutUndefined(auxItem(exercise, sets, countOf(exercise.durationS) ?? countOf(exercise.workS)))
  })
  const blocks = textsOf(session.blocks)
  const note = [
    ['目的', session.intent],
    ['安排', session.placement],
    ['进阶', session.progression],
    ['理由', session.why],
  ]
    .filter(([, text]) => trimmedText(text))
    .map(([label, text]) => `${label}：${trimmedText(text)}`)
    .join('\n')
  // An intensity note alone makes no block; it serves as meta when there are neither rounds nor a
  // rest between them.
  if (!exercises.length && !note && !blocks.length && !rounds) return null

  const roundsText = rounds && `${circuit ?? ''}${rounds} 轮`
  const restText = roundRestS && `轮间休息 ${restOf(roundRestS)}`
  return withoutUndefined({
    ...mainKindOf(session, format),
    format: format || undefined,
    rounds,
    roundRestS,
    exercises: exercises.length ? exercises : undefined,
    blocks: blocks.length ? blocks : undefined,
    meta: [roundsText, restText].filter(Boolean).join(' · ') || textOf(session.intensityNote),
    note: note || undefined,
  })
}

const techniqueItem = (segment: PlanSegment): AuxItem =>
  withoutUndefined({
    ...auxItem(segment, countOf(segment.sets), countOf(segment.durationS)),
    why: textOf(segment.why),
    auxType: textOf(segment.auxType),
    note: textOf(segment.note),
  })

/**
 * `matched`: the warm-up's drills, with details from the technique items of the same name. `unmatched`: the other
 * technique items.
 */
function matchDrills(drills: readonly string[], items: readonly AuxItem[]) {
  // A copy, because splice below would otherwise remove items from the caller's bucket.
  const unmatched = [...items]
  const matched = drills.map((drill): AuxItem => {
    const repeats = trailingRepeatCount(drill)
    // The name must not be empty, since every string starts with an empty one. Set counts have to
    // agree only if both are known: “高抬腿 ×2” takes an item with 2 sets or none, but not one with
    // 3.
    const index = unmatched.findIndex(
      ({ name, sets }) => name && drill.startsWith(name) && (!repeats || !sets || sets === repeats),
    )
    // Taking the item out lets it serve one drill at most; a second drill of the same name stays
    // bare unless another item fits.
    const [item] = index < 0 ? [] : unmatched.splice(index, 1)
    return item
      ? { ...item, dose: drill.slice(item.name.length).trim() || item.dose }
      : { name: drill, dose: '' }
  })
  return { matched, unmatched }
}

function techniqueBlocks(segments: readonly PlanSegment[], warmupInline: boolean): AuxBlock[] {
  const buckets: Record<AuxCategory, AuxItem[]> = {
    plyometric: [],
    core: [],
    metcon: [],
    technique: [],
    mobility: [],
  }
  for (const segment of segments) {
    if (segment.kind === 'technique') {
      buckets[auxiliaryCategory(segment.category, segment.auxType)].push(techniqueItem(segment))
    }
  }
  const drills = segments.filter(isWarmup).flatMap(drillsOf)
  const { matched, unmatched } = matchDrills(drills, buckets.technique)
  buckets.technique = warmupInline ? unmatched : [...matched, ...unmatched]
  return (Object.keys(CATEGORY_TITLES) as AuxCategory[])
    .filter((kind) => buckets[kind].length)
    .map((kind) => ({ kind, title: CATEGORY_TITLES[kind], items: buckets[kind] }))
}

function crossBlock(session: AiPlanSession, isAuxiliary: boolean): AuxBlock | null {
  const blocks = textsOf(session.blocks)
  const meta = textOf(session.intensityNote)
  const note = textOf(session.why)
  const isCross = isCrossTrainingKind(session.activityType, session.activitySubType)
  // An auxiliary session already lists its lines in the main block. Without such lines, a meta or
  // note makes a block just for cross training, so a plain run with a why gets none.
  const hasOwnLines = blocks.length > 0 && !isAuxiliary
  if (!hasOwnLines && !(isCross && (blocks.length || meta || note))) return null
  return withoutUndefined<AuxBlock>({
    kind: 'cross',
    title: '交叉训练',
    blocks: blocks.length ? blocks : undefined,
    meta,
    note,
  })
}

/** `warmupInline`: the warm-up shows its drills itself, so the blocks leave them out. */
export function sessionAuxBlocks(session: AiPlanSession, { warmupInline = false } = {}): AuxBlock[] {
  const isAuxiliary = session.activityType === 'OTHER' && hasAuxiliaryContent(session)
  const main = isAuxiliary || session.activityType === 'STRENGTH' ? mainBlock(session) : null
  const technique = techniqueBlocks(session.segments ?? [], warmupInline)
  const cross = crossBlock(session, isAuxiliary)
  return [main, ...technique, cross].filter((block) => block !== null)
}

// ---- Reasons ----

export interface WhySection {
  label: string
  text: string
  tone?: 'stop'
}

/**
 * For comparing only; the text shown keeps its punctuation.
 */
const withoutPunctuation = (text: string) => text.replace(/[\s。.、，,；;：:！!？?「」]/g, '')

/** The coach's reasons under their labels, without any that repeats an earlier one */
export function sessionWhySections(
  session: AiPlanSession | null | undefined,
  design?: { note?: string | null; progression?: string | null } | null,
  race?: { segments?: readonly { id?: unknown; label?: string | null }[] | null } | null,
): WhySection[] {
  if (!session) return []
  const { detail, task, workShape } = session
  const raceSegment = task?.raceSegment && race?.segments?.find(({ id }) => id === task.raceSegment)
  const focusLabel = raceSegment && raceSegment.label ? `练比赛的「${raceSegment.label}」` : '练什么'
  // Earlier rows win over later ones that say the same, so the order here decides under which
  // label a text appears.
  const reasons: [string, string | null | undefined, 'stop'?][] = [
    ['这节课是', design?.note],
    [focusLabel, task?.focus],
    ['排在这里', detail?.why],
    ['在这一周的角色', detail?.role],
    ['和前几周比', design?.progression],
    ['这个量的考虑', workShape?.doseWhy],
    ['这周计划给的量', detail?.dose],
    ['想练的身体系统', workShape?.stimulus],
    ['少了会怎样', detail?.less],
    ['多了会怎样', detail?.more],
    ['练完应该看到', detail?.expected],
    ['出现这些就要改', detail?.invalidation, 'stop'],
    ['依据', detail?.evidence],
  ]

  const said: string[] = []
  return reasons.flatMap(([label, source, tone]): WhySection[] => {
    const text = trimmedText(source)
    const words = withoutPunctuation(text)
    // The empty check comes first: an empty string is contained in every text, so storing one
    // would drop all later reasons. A longer text that contains an earlier one is dropped too:
    // after “提高阈值”, “提高阈值，稳住跑姿” isn't shown.
    if (!words || said.some((earlier) => earlier.includes(words) || words.includes(earlier))) return []
    said.push(words)
    return [{ label, text, ...(tone && { tone }) }]
  })
}

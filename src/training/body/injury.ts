import type { InjuryChoices, InjuryStatus } from '@/lib/api/injuries'
import type { TrainSetDetails } from '@/lib/api/records'
import { strengthCategoryOf, type StrengthKind } from '../strength/category'
import { isPlannedRun } from '../workout/sport'
import { optionLabel, toOptions, type Option } from './options'

/** The texts of injury records, and how much training an injury permits: the same for the app and the service. */

/** How a runner trains with an injury, and the colours of each status */
export const INJURY_TRAINING_STATUSES = [
  { value: 'NORMAL', label: '照常练', tone: 'info', zone: '--info-foreground' },
  { value: 'REDUCED', label: '减量练', tone: 'warning', zone: '--warning-foreground' },
  { value: 'STOPPED', label: '停练', tone: 'danger', zone: '--destructive' },
  { value: 'RECOVERED', label: '已恢复', tone: 'success', zone: '--success-foreground' },
] as const satisfies readonly (Option<InjuryStatus> & { tone: string; zone: string })[]

export const injuryStatusLabel = (status: string | null | undefined): string =>
  optionLabel(INJURY_TRAINING_STATUSES, status) || '—'

export const injuryStatusTone = (status: string | null | undefined) =>
  INJURY_TRAINING_STATUSES.find(({ value }) => value === status)?.tone ?? 'success'

interface Hurt {
  status: string
  painScore?: number | null
}

const SEVERITY: Readonly<Record<string, number>> = { STOPPED: 3, REDUCED: 2, NORMAL: 1 }

/** Ordered by status, 停练 first; with the same status, the most painful one comes first. */
export const worstFirst = <Injury extends Hurt>(injuries: readonly Injury[]): Injury[] =>
  [...injuries].sort(
    (a, b) =>
      (SEVERITY[b.status] ?? 0) - (SEVERITY[a.status] ?? 0) || (b.painScore ?? -1) - (a.painScore ?? -1),
  )
export const worstInjury = <Injury extends Hurt>(injuries: readonly Injury[]): Injury | undefined =>
  worstFirst(injuries)[0]

// ---- How much training injuries permit ----

interface Course extends Hurt {
  /** The latest trend, if the record names it separately */
  trend?: string | null
  /** Oldest first */
  events?: readonly { kind: string; trend?: string | null }[] | null
}

export const lastCheckin = <Event extends { kind: string }>(
  events: readonly Event[] | null | undefined,
): Event | undefined => events?.filter(({ kind }) => kind === 'CHECKIN').at(-1)

export const isGettingWorse = ({ trend, events }: Course): boolean =>
  (trend ?? lastCheckin(events)?.trend) === 'WORSE'

const ALLOWED_TRAINING = ['all', 'less', 'no-run', 'nothing'] as const

/** How much of the plan is allowed. `no-run` also rules out lifting and jumping. */
export type AllowedTraining = (typeof ALLOWED_TRAINING)[number]

export const leastAllowed = (each: readonly AllowedTraining[]): AllowedTraining =>
  ALLOWED_TRAINING[Math.max(0, ...each.map((one) => ALLOWED_TRAINING.indexOf(one)))]!

export interface TrainingAllowance<Injury> {
  allowed: AllowedTraining
  /** The injury that limits training; null if everything is allowed */
  injury: Injury | null
}

/** Of 10. More pain than this rules out running, unless the injury has healed. */
const PAIN_TO_RUN_WITH = 3

function allowedWith(injury: Course): AllowedTraining {
  const { status, painScore } = injury
  if (status === 'RECOVERED') return 'all'
  if (status === 'STOPPED') return 'nothing'
  if ((painScore ?? 0) > PAIN_TO_RUN_WITH || isGettingWorse(injury)) return 'no-run'
  return status === 'REDUCED' ? 'less' : 'all'
}

/** How much training the injuries permit, and the one that limits it most */
export function allowanceOf<Injury extends Course>(injuries: readonly Injury[]): TrainingAllowance<Injury> {
  const allowed = leastAllowed(injuries.map(allowedWith))
  const worst = allowed !== 'all' && worstInjury(injuries.filter((injury) => allowedWith(injury) === allowed))
  return { allowed, injury: worst || null }
}

export const allowsRuns = (allowed: AllowedTraining): boolean => allowed === 'all' || allowed === 'less'

/** Whether somebody with these injuries may run */
export const mayRunWith = (injuries: readonly Course[]): boolean => allowsRuns(allowanceOf(injuries).allowed)

/** Strength training that doesn't strain the legs */
const GENTLE: readonly StrengthKind[] = ['CORE', 'MOBILITY']

/**
 * Whether a session is ruled out, given how much training is allowed. Somebody who mustn't run mustn't lift weights or
 * jump, either.
 */
export function isRuledOutBy(allowed: AllowedTraining, details: TrainSetDetails): boolean {
  if (allowed !== 'no-run') return allowed === 'nothing'
  const strength = strengthCategoryOf({ details })
  return strength ? !GENTLE.includes(strength) : isPlannedRun(details)
}

/** The worst injury of each runner, by user id */
export function worstByRunner<Injury extends Hurt & { userId: number }>(
  injuries: readonly Injury[],
): Map<number, Injury> {
  const worst = new Map<number, Injury>()
  for (const injury of injuries) {
    const known = worst.get(injury.userId)
    worst.set(injury.userId, known ? worstInjury([known, injury])! : injury)
  }
  return worst
}

// ---- The injury form ----

export const INJURY_OPTIONS = {
  regions: toOptions(
    ['FOOT', '足'],
    ['ANKLE', '踝'],
    ['SHIN', '小腿'],
    ['KNEE', '膝'],
    ['THIGH', '大腿'],
    ['HIP', '髋臀'],
    ['BACK', '腰背'],
    ['UPPER', '上半身'],
    ['OTHER', '其他'],
  ),
  sides: toOptions(['LEFT', '左'], ['RIGHT', '右'], ['BOTH', '两侧']),
}

interface InjuryField<Value> {
  label: string
  options: readonly Option[]
  /** Any number of them may be chosen. */
  several: Value extends readonly string[] ? true : false
  /** The section of the form */
  among: 'pain' | 'more'
  /** The form shows no title for it, because it belongs to what stands above it. */
  isUntitled?: true
  /** Left out of an injury's heading, to keep it short. */
  isLeftOutOfHeading?: true
}

/**
 * An injury's fields with a fixed choice of values, besides its site and status, in the order of each section of the
 * form. A new field needs a row here and a type in `InjuryChoices`: the form, the injury's heading, the coach's card
 * and the service use these rows.
 */
export const INJURY_FIELDS: { readonly [Key in keyof InjuryChoices]: InjuryField<InjuryChoices[Key]> } = {
  impact: {
    label: '跑步影响',
    several: false,
    among: 'more',
    options: toOptions(
      ['NONE', '不影响'],
      ['AFTER', '跑完才疼'],
      ['DURING', '跑着疼但能跑完'],
      ['STOPS', '疼得要停下'],
      ['WALKING', '走路都疼'],
    ),
  },
  injuryType: {
    label: '伤病类型',
    several: false,
    among: 'more',
    options: toOptions(
      ['MUSCLE', '肌肉拉伤'],
      ['TENDON', '肌腱问题'],
      ['LIGAMENT', '韧带扭伤'],
      ['JOINT', '关节'],
      ['BONE', '骨（疑似应力性骨折）'],
      ['FASCIA', '筋膜'],
      ['CRAMP', '抽筋'],
      ['SKIN', '磨伤水泡'],
      ['UNKNOWN', '说不清'],
    ),
  },
  painKinds: {
    label: '怎么疼',
    several: true,
    among: 'pain',
    isUntitled: true,
    options: toOptions(
      ['STABBING', '刺痛'],
      ['ACHING', '酸痛'],
      ['DULL', '钝痛'],
      ['BURNING', '灼痛'],
      ['SWELLING', '肿胀'],
      ['NUMB', '麻木'],
      ['STIFF', '僵硬'],
    ),
  },
  painTiming: {
    label: '痛感时机',
    several: true,
    among: 'pain',
    isLeftOutOfHeading: true,
    options: toOptions(
      ['START', '起跑时'],
      ['DURING', '跑中'],
      ['AFTER', '跑完'],
      ['MORNING', '第二天早上'],
      ['STAIRS', '上下楼'],
      ['ALWAYS', '一直疼'],
    ),
  },
  onset: {
    label: '受伤起因',
    several: false,
    among: 'more',
    options: toOptions(
      ['SUDDEN', '突然（某一下）'],
      ['GRADUAL', '慢慢加重'],
      ['IMPACT', '摔倒撞到'],
      ['UNKNOWN', '不清楚'],
    ),
  },
  medical: {
    label: '就医情况',
    several: false,
    among: 'more',
    options: toOptions(['NONE', '没看医生'], ['PLANNED', '打算去看'], ['SEEN', '看过医生']),
  },
  treatments: {
    label: '处理方式',
    several: true,
    among: 'more',
    isUntitled: true,
    isLeftOutOfHeading: true,
    options: toOptions(
      ['REST', '休息'],
      ['ICE', '冰敷'],
      ['STRETCH', '拉伸放松'],
      ['PHYSIO', '理疗康复'],
      ['MEDICATION', '吃药'],
      ['SUPPORT', '护具或贴扎'],
    ),
  },
}

export const INJURY_FIELD_KEYS = Object.keys(INJURY_FIELDS) as (keyof InjuryChoices)[]

/** A value for each field; null, or an empty list, if nothing was chosen */
export const injuryChoices = (choices: Partial<InjuryChoices>): InjuryChoices =>
  Object.fromEntries(
    INJURY_FIELD_KEYS.map((key) => [
      key,
      INJURY_FIELDS[key].several ? [...(choices[key] ?? [])] : (choices[key] ?? null),
    ]),
  ) as unknown as InjuryChoices

/** The valid choices in data from elsewhere. Missing fields and unknown codes are left out. */
export const validInjuryChoices = (choices: Record<string, unknown>): Partial<InjuryChoices> =>
  Object.fromEntries(
    INJURY_FIELD_KEYS.flatMap((key) => {
      const { options, several } = INJURY_FIELDS[key]
      const codes = [choices[key]].flat().filter((code) => options.some(({ value }) => value === code))
      return codes.length ? [[key, several ? codes : codes[0]]] : []
    }),
  )

/** The text of each choice; unknown codes are left out. */
export const injuryChoiceLabels = (key: keyof InjuryChoices, choices: Partial<InjuryChoices>): string[] =>
  [choices[key] ?? []]
    .flat()
    .map((code) => optionLabel(INJURY_FIELDS[key].options, code))
    .filter(Boolean)

export type InjuryRegion = (typeof INJURY_OPTIONS.regions)[number]['value']

/** The parts offered for each region; runners can type any other. */
export const INJURY_SITE_PARTS: Readonly<Record<InjuryRegion, readonly string[]>> = {
  FOOT: ['足底筋膜', '足跟', '足弓', '前脚掌', '脚趾', '脚背'],
  ANKLE: ['跟腱', '踝外侧', '踝内侧', '踝前侧'],
  SHIN: ['胫骨内侧', '胫骨前侧', '小腿肚', '小腿外侧'],
  KNEE: ['髌骨', '髌腱', '膝内侧', '膝外侧（髂胫束）', '膝后'],
  THIGH: ['大腿前侧', '大腿后侧（腘绳肌）', '大腿内侧', '大腿外侧'],
  HIP: ['臀部', '髋前侧', '髋外侧', '坐骨', '腹股沟'],
  BACK: ['下背', '上背', '骶髂'],
  UPPER: ['肩', '颈', '手臂', '胸肋'],
  OTHER: [],
}

type MaybeText = string | null | undefined

/** 双侧膝 · 髌腱 */
export function formatInjurySite(region: MaybeText, part?: MaybeText, side?: MaybeText): string {
  const partText = part?.trim() ?? ''
  const regionText = region === 'OTHER' ? '' : optionLabel(INJURY_OPTIONS.regions, region)
  if (!regionText) return partText
  const sideText = side === 'BOTH' ? '双侧' : optionLabel(INJURY_OPTIONS.sides, side)
  return [sideText + regionText, partText].filter(Boolean).join(' · ')
}

// ---- The record ----

export interface InjurySymptoms {
  impact?: string | null
  painKinds?: readonly string[] | null
  /** 0 to 10 */
  painScore?: number | null
}

/** Symptoms with which the runner should see a doctor */
export function injuryWarningSigns(report: InjurySymptoms | null | undefined): string[] {
  const { impact, painKinds, painScore } = report ?? {}
  const signs = [
    impact === 'WALKING' && '走路都疼',
    painKinds?.includes('NUMB') && '麻木',
    painKinds?.includes('SWELLING') && '肿胀',
    (painScore ?? 0) >= 7 && `疼痛 ${painScore} 分`,
  ]
  return signs.filter((sign) => typeof sign === 'string')
}

/** Removes an event's quote if it repeats the record's note word for word. */
export function dropRepeatedQuote<Item extends { quote?: string | null }>(item: Item, note: MaybeText): Item {
  const quote = item.quote?.trim()
  return quote && quote === note?.trim() ? { ...item, quote: null } : item
}

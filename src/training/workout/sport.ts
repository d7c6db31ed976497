import { trimmedText } from '@/lib/api/records'
import type { IntensityZone, TrainSet, TrainSetDetails, TrainTaskNode } from '@/lib/api/records'
import { formatClock, formatClockWithUnit, parseDurationSeconds } from '@/lib/durations'
import { momentMillis, zonedTimeOfDay } from '@/lib/time'
import { paceClockText, type Quantity } from '../quantities'
import { zoneIntensityClass } from '../zones/anchors'

/** What every view calls sports, zones and the steps of a workout. */

type MaybeText = string | null | undefined

// ---- Sports ----

export const SPORT_TYPES = [
  { key: 'RUN', labelZh: '跑步', icon: '🏃', aliases: ['跑步', 'running', 'run'] },
  { key: 'RIDE', labelZh: '骑行', icon: '🚴', aliases: ['骑行', 'cycling', 'ride', 'bike'] },
  { key: 'STRENGTH', labelZh: '力量训练', icon: '💪', aliases: ['力量训练', 'strength', 'gym', 'lift'] },
  { key: 'SWIM', labelZh: '游泳', icon: '🏊', aliases: ['游泳', 'swim', 'swimming'] },
  { key: 'OTHER', labelZh: '其他', icon: '🏃', aliases: ['其他', 'other'] },
] as const

export type SportTypeInfo = (typeof SPORT_TYPES)[number]
export type SportType = SportTypeInfo['key']

const sportsByKey = new Map<string, SportTypeInfo>(SPORT_TYPES.map((sport) => [sport.key, sport]))
const sportsByAlias = new Map<string, SportTypeInfo>(
  SPORT_TYPES.flatMap((sport) => sport.aliases.map((alias) => [alias.toLowerCase(), sport] as const)),
)

const SUB_SPORT_LABELS = new Map(
  Object.entries({
    indoor_running: '室内跑步',
    obstacle_run: '障碍赛跑',
    street_running: '路跑',
    track_running: '田径场跑步',
    trail_running: '越野跑',
    treadmill_running: '跑步机跑步',
    ultra_run: '超长距离跑',
    virtual_run: '虚拟跑步',
    bmx: 'BMX 骑行',
    cyclocross: '越野自行车',
    downhill_biking: '速降骑行',
    e_bike_fitness: '电助力健身骑行',
    e_bike_mountain: '电助力山地骑行',
    e_enduro_mtb: '电助力耐力山地骑行',
    enduro_mtb: '耐力山地骑行',
    gravel_cycling: '碎石路骑行',
    indoor_cycling: '室内骑行',
    mountain_biking: '山地骑行',
    recumbent_cycling: '卧式自行车',
    road_biking: '公路骑行',
    track_cycling: '场地自行车',
    virtual_ride: '虚拟骑行',
    lap_swimming: '泳池游泳',
    open_water_swimming: '公开水域游泳',
    bouldering: '抱石',
    elliptical: '椭圆机',
    indoor_cardio: '室内有氧',
    hiit: '高强度间歇训练',
    indoor_climbing: '室内攀岩',
    indoor_rowing: '室内划船',
    meditation: '冥想',
    mobility: '灵活性训练',
    pilates: '普拉提',
    stair_climbing: '登阶训练',
    badminton: '羽毛球',
    pickleball: '匹克球',
    tennis: '网球',
    tabletennis: '乒乓球',
    table_tennis: '乒乓球',
    yoga: '瑜伽',
    hiking: '徒步',
    walk: '步行',
    walking: '步行',
    health_monitor: '健康监测',
    sedentary: '健康监测',
  }),
)

const subSportLabel = (name: MaybeText) => SUB_SPORT_LABELS.get(canonicalName(name).toLowerCase())

/** Devices write the same sport as "Trail Running", trail-running or TRAIL_RUNNING. */
const canonicalName = (name: MaybeText): string =>
  trimmedText(name)
    .toUpperCase()
    .replace(/[\s-]+/g, '_')

export function sportTypeInfo(sport: MaybeText): SportTypeInfo {
  const name = trimmedText(sport)
  return (
    sportsByKey.get(name.toUpperCase()) ?? sportsByAlias.get(name.toLowerCase()) ?? sportsByKey.get('OTHER')!
  )
}

export const normalizeSportType = (sport: MaybeText): SportType => sportTypeInfo(sport).key
export const sportTypeLabel = (sport: MaybeText): string => sportTypeInfo(sport).labelZh

/** The label of a sport or of a device's finer one; an unknown name stands for itself. */
export function sportLabel(sport: MaybeText): string {
  const name = trimmedText(sport)
  if (!name) return sportTypeLabel(name)
  return (
    sportsByKey.get(name.toUpperCase())?.labelZh ??
    subSportLabel(name) ??
    sportsByAlias.get(name.toLowerCase())?.labelZh ??
    name
  )
}

export function strengthSubSportLabel(sport: MaybeText, subSport: MaybeText): string | null {
  const key = normalizeSportType(sport)
  return ((key === 'STRENGTH' || key === 'OTHER') && subSportLabel(subSport)) || null
}

// ---- How an activity counts ----

export type TrainingKind = 'running' | 'cross' | 'auxiliary' | 'recovery_other'

const KIND_NAMES: Record<Exclude<TrainingKind, 'running'>, string> = {
  cross: `ELLIPTICAL INDOOR_CARDIO INDOOR_ROWING STAIR_CLIMBING HIKING LAP_SWIMMING OPEN_WATER_SWIMMING BMX CYCLOCROSS
    DOWNHILL_BIKING E_BIKE_FITNESS E_BIKE_MOUNTAIN E_ENDURO_MTB ENDURO_MTB GRAVEL_CYCLING INDOOR_CYCLING
    MOUNTAIN_BIKING RECUMBENT_CYCLING ROAD_BIKING TRACK_CYCLING VIRTUAL_RIDE`,
  auxiliary: `STRENGTH STRENGTH_TRAINING TRAINING FITNESS_EQUIPMENT POWER AGILITY CORE METCON MOBILITY HIIT PILATES PLYO
    PLYOMETRIC TECHNIQUE TABATA`,
  recovery_other: `YOGA MEDITATION WALK WALKING BOULDERING INDOOR_CLIMBING BADMINTON TENNIS PICKLEBALL TABLE_TENNIS
    TABLETENNIS HEALTH_MONITOR SEDENTARY`,
}

const kindsByName = new Map(
  Object.entries(KIND_NAMES).flatMap(([kind, names]) =>
    names.split(/\s+/).map((name) => [name, kind as TrainingKind] as const),
  ),
)

const KIND_BY_SPORT: Record<SportType, TrainingKind> = {
  RUN: 'running',
  RIDE: 'cross',
  SWIM: 'cross',
  STRENGTH: 'auxiliary',
  OTHER: 'recovery_other',
}

const RUNNING_NAME = /RUNNING|^(?:ULTRA|VIRTUAL|OBSTACLE)_RUN$/

/** The finest name that is known decides, and the sport where none is. */
export function trainingKindOf(
  sport: MaybeText,
  subSport?: MaybeText,
  finerSubSport?: MaybeText,
): TrainingKind {
  const name = canonicalName(finerSubSport) || canonicalName(subSport)
  const kind = kindsByName.get(name)
  if (kind) return kind
  if (RUNNING_NAME.test(name)) return 'running'
  return kindsByName.get(canonicalName(sport)) ?? KIND_BY_SPORT[normalizeSportType(sport)]
}

export const isCrossTrainingKind = (sport: MaybeText, subSport?: MaybeText): boolean =>
  trainingKindOf(sport, subSport) === 'cross'

/** A watch also records how the runner slept and sat. */
export const isTrainingType = (sport: MaybeText): boolean =>
  !['HEALTH_MONITOR', 'SEDENTARY'].includes(canonicalName(sport))

// ---- Intensity zones ----

export const ZONE_KEYS = [
  'Z1',
  'Z2',
  'Z3',
  'Z4',
  'Z5',
  'Z6',
  'Z7',
] as const satisfies readonly IntensityZone[]

/** The tables bear the names of the intensity types of a step. */
const ZONE_NAMES = {
  RUNNING_PACE: [
    '恢复强度',
    '有氧基础',
    '阈值强度',
    '临界配速附近',
    '最大摄氧量强度',
    '重复跑',
    '冲刺或激活',
  ],
  CYCLING_POWER: ['主动恢复', '耐力骑', '节奏骑', '阈值骑', '最大摄氧', '无氧耐力', '神经肌肉冲刺'],
  SWIMMING_PACE: ['恢复游', '有氧基础游', '有氧阈值', '无氧阈值', '最大摄氧', '重复游', '冲刺'],
} as const

export type ZoneTable = keyof typeof ZONE_NAMES

export const ZONE_TABLE_BY_SPORT: Readonly<Record<string, ZoneTable | undefined>> = {
  RUN: 'RUNNING_PACE',
  RIDE: 'CYCLING_POWER',
  SWIM: 'SWIMMING_PACE',
}

/** Repeats of at least this length decide the key zone of a session. */
export const KEY_REP_MIN_KM = 0.4

/** Empty for an unknown zone or table. */
export function zoneName(zone: MaybeText, table: MaybeText): string {
  const names: readonly string[] | undefined = ZONE_NAMES[table as ZoneTable]
  return names?.[ZONE_KEYS.indexOf(zone as IntensityZone)] ?? ''
}

export const zoneLabel = zoneName

/** A session that names no sport is a run. */
export const zoneNameForSport = (zone: MaybeText, sport?: MaybeText): string =>
  zoneName(zone, ZONE_TABLE_BY_SPORT[sport || 'RUN'])

export function zoneFromRunningName(name: MaybeText): IntensityZone | undefined {
  const index = (ZONE_NAMES.RUNNING_PACE as readonly string[]).indexOf(trimmedText(name))
  return ZONE_KEYS[index]
}

/** 3 for Z3; 0 without a zone, -1 for what is none. */
export function zoneNumber(zone: MaybeText): number {
  const number = Number(trimmedText(zone).slice(1))
  return Number.isNaN(number) ? -1 : number
}

/** Names in place of zone keys; "Z2 有氧基础跑" says its name only once. */
export function rewriteZoneNames(text: MaybeText, sport?: MaybeText): string {
  return ZONE_KEYS.reduce((rewritten, zone) => {
    const name = zoneNameForSport(zone, sport)
    return name ? rewritten.replace(new RegExp(`${zone}(?:[ \\t\\u3000]*${name})?`, 'g'), name) : rewritten
  }, text ?? '')
}

export const zoneCssVar = (zone: MaybeText): string =>
  `--intensity-${zoneIntensityClass(trimmedText(zone).toUpperCase())}`

// ---- Strength categories ----

export const STRENGTH_CATEGORIES = [
  { key: 'POWER', label: '爆发力', measure: '次数、距离、时长' },
  { key: 'AGILITY', label: '技术', measure: '次数、距离、时长' },
  { key: 'CORE', label: '核心', measure: '次数、保持时长' },
  { key: 'MOBILITY', label: '灵活性', measure: '活动时长' },
  { key: 'METCON', label: '代谢循环', measure: '轮次、时长、间歇' },
] as const

export type StrengthCategory = (typeof STRENGTH_CATEGORIES)[number]['key']

export function strengthCategoryLabel(category: MaybeText): string | null {
  const key = trimmedText(category).toUpperCase()
  return STRENGTH_CATEGORIES.find((entry) => entry.key === key)?.label ?? null
}

export const isStrengthCategory = (value: unknown): value is StrengthCategory =>
  STRENGTH_CATEGORIES.some(({ key }) => key === value)

// ---- The workout tree ----

type MaybeNode = TrainTaskNode | null | undefined

export const isGroupNode = (node: MaybeNode): boolean => Array.isArray(node?.children)

export const childrenOf = (node: MaybeNode): TrainTaskNode[] =>
  Array.isArray(node?.children) ? node.children : []

export function repeatCountOf(node: MaybeNode): number {
  const count = node?.repeatance
  return Number.isFinite(count) && count! >= 1 ? Math.round(count!) : 1
}

const RECOVERY_NAME = /恢复|休息|间歇慢跑|^歇$/

/** 恢复强度 is a zone to run in, not a rest. */
export function isRecoveryStep(node: MaybeNode): boolean {
  const name = trimmedText(node?.name)
  return !isGroupNode(node) && name !== '恢复强度' && RECOVERY_NAME.test(name)
}

/** Warm-up, cool-down and recoveries */
export const isAroundWork = (step: MaybeNode): boolean =>
  isRecoveryStep(step) || ['热身', '放松'].includes(trimmedText(step?.name))

export interface RepeatBlock {
  repeats: number
  work: TrainTaskNode
  recovery: TrainTaskNode | null
  steps: TrainTaskNode[]
}

function outermostRepeats(node: MaybeNode): TrainTaskNode[] {
  const children = childrenOf(node)
  return node && children.length && repeatCountOf(node) > 1 ? [node] : children.flatMap(outermostRepeats)
}

/** The one block of repeats that a workout is built around; null when it has none or several. */
export function singleRepeatBlock(tree: MaybeNode): RepeatBlock | null {
  const [block, another] = outermostRepeats(tree)
  if (!block || another) return null
  const steps = childrenOf(block)
  const last = steps.at(-1)!
  return {
    repeats: repeatCountOf(block),
    work: steps[0]!,
    recovery: steps.length > 1 && isRecoveryStep(last) ? last : null,
    steps,
  }
}

// ---- The intensity of a step ----

const isPercentage = (value: number | undefined) => Number.isFinite(value) && value! >= 1 && value! <= 100

/** A pace as clocks, a power in watts, or a percentage of the runner's threshold; empty when there is none. */
export function intensityText(
  step: Pick<TrainTaskNode, 'intensityType' | 'intensityValue'> | null | undefined,
): string {
  const { intensityType: type, intensityValue: value } = step ?? {}
  if (!value || type === 'NO_SET') return ''
  const { mode, zone, from, to } = value
  if (type === 'MAXIMUM_HEART_RATE') {
    return isPercentage(from) && isPercentage(to) ? `最大心率 ${from}-${to}%` : ''
  }
  if (!mode) return ''
  if (mode === 'ZONE' && zone) return zoneLabel(zone, type)
  if (typeof from !== 'number' || typeof to !== 'number') return ''

  const isAbsolute = mode === 'ABSOLUTE'
  if (type === 'CYCLING_POWER') return isAbsolute ? `${from}-${to} W` : `FTP ${from}-${to}%`
  const { unit, threshold } =
    type === 'RUNNING_PACE' ? { unit: '公里', threshold: '阈值配速' } : { unit: '100 米', threshold: 'CSS' }
  if (!isAbsolute) return `${threshold} ${from}-${to}%`
  const upper = formatClockWithUnit(to, unit)
  return from === to && type === 'RUNNING_PACE' ? upper : `${formatClock(from)}–${upper}`
}

/** Whether any step says how hard it is, so that the pace of the whole session need not. */
export const hasTrainingTarget = (node: MaybeNode): boolean =>
  isGroupNode(node)
    ? childrenOf(node).some(hasTrainingTarget)
    : node?.targetType !== undefined && intensityText(node) !== ''

// ---- Pace, unit and description texts ----

const CLOCK = String.raw`\d{1,2}:\d{2}`
const CLOCK_RANGE = new RegExp(String.raw`(^|[^\d:])(${CLOCK})\s*[-–~—]\s*(${CLOCK})(?![\d:])`, 'g')
const ANY_CLOCK = new RegExp(CLOCK, 'g')
const ONLY_CLOCKS = new RegExp(`^${CLOCK}(?:–${CLOCK})?$`)

const clockRange = (a: string, b: string) =>
  parseDurationSeconds(a) <= parseDurationSeconds(b) ? `${a}–${b}` : `${b}–${a}`

/** The faster pace first in every range of two clocks. */
export const orderClockRanges = (text: string): string =>
  text.replace(CLOCK_RANGE, (_, before: string, a: string, b: string) => before + clockRange(a, b))

const PER_KM = /\s{0,9}\/\s{0,9}(?:km\b|公里)/gi
const withChinesePerKm = (text: string) => text.replace(PER_KM, '/公里')

/** 5:30-5:00 becomes 5:00–5:30/公里. */
export function formatPaceText(text: MaybeText): string {
  const pace = orderClockRanges(withChinesePerKm(trimmedText(text)))
  return ONLY_CLOCKS.test(pace) ? `${pace}/公里` : pace
}

export const formatPaceLabel = formatPaceText

/** 慢于 5'45 /公里, 3'50–3'55 /公里; words that name no pace stand alone. */
export function paceFromText(text: MaybeText): Quantity | null {
  const pace = orderClockRanges(trimmedText(text).replace(PER_KM, ''))
  const value = pace.replace(ANY_CLOCK, (clock) => paceClockText(parseDurationSeconds(clock)) ?? clock)
  return pace ? { value, unit: value === pace ? '' : '/公里' } : null
}

/** Units as the coach writes them (5km @ 4:30/km) in the runner's words. */
export function localizeUnits(text: MaybeText): string {
  const localized = withChinesePerKm(text ?? '')
    .replace(/(\d)\s*km\b/gi, '$1 公里')
    .replace(/(\d)\s*mins?\b/gi, '$1 分钟')
    .replace(/(\d)\s*m\b(?!\/)/g, '$1 米')
    .replace(/\s{0,9}@\s{0,9}/g, ' · ')
  return orderClockRanges(localized)
}

export function paceRangeFromText(text: MaybeText): string | null {
  const [first, second] = trimmedText(text).match(/\d{1,2}:[0-5]\d/g) ?? []
  return first && second ? clockRange(first, second) : (first ?? null)
}

/** Descriptions hold plain text, or the coach's notes as JSON, of which only the reason is for the runner. */
export function parseWhyField(description: MaybeText): { text: string | null; why: string | null } {
  const text = trimmedText(description)
  if (!text) return { text: null, why: null }
  if (!/^[{[]/.test(text)) return { text, why: null }
  try {
    const { why } = JSON.parse(text) as { why?: unknown }
    return { text: null, why: trimmedText(why) || null }
  } catch {
    return { text: null, why: null }
  }
}

export const isPlaceholderSessionName = (name: MaybeText): boolean =>
  /^(?:ai generated session)?$/i.test(trimmedText(name))

/** The 3 of 高抬腿 ×3 组 */
export function trailingRepeatCount(text: MaybeText): number | null {
  const count = /[×x*]\s*(\d+)\s*[组次趟]?$/.exec((text ?? '').trim())?.[1]
  return count ? Number(count) : null
}

// ---- When and where a session is ----

type TimePlaceDetails = Pick<TrainSetDetails, 'scheduledTime' | 'slot' | 'location'> | null | undefined

export const SLOT_TEXTS: Readonly<Record<string, string | undefined>> = { AM: '上午', PM: '下午' }

function scheduledTimeOf(details: TimePlaceDetails): string | null {
  const time = trimmedText(details?.scheduledTime)
  return /^(?:[01]\d|2[0-3]):(?:00|15|30|45)$/.test(time) ? time : null
}

export interface SessionTimePlace {
  time: string | null
  location: string | null
}

export const sessionTimeAndPlace = (details: TimePlaceDetails): SessionTimePlace => ({
  time: scheduledTimeOf(details) ?? SLOT_TEXTS[trimmedText(details?.slot).toUpperCase()] ?? null,
  location: trimmedText(details?.location) || null,
})

export function sessionTimePlaceText(details: TimePlaceDetails): string {
  const { time, location } = sessionTimeAndPlace(details)
  return [time, location].filter(Boolean).join(' · ')
}

export interface TeamPlanOfDay {
  date: string
  id: number | string
  rawTeam?: Pick<TrainSet, 'details' | 'earliestMatchedStart' | 'createdAt'> | null
}

const AFTER_EVERY_CLOCK = '99'

function startClock(plan: TeamPlanOfDay, timeZone?: string | null): string {
  const scheduled = scheduledTimeOf(plan.rawTeam?.details)
  if (scheduled) return `${scheduled}:00.000`
  const start = plan.rawTeam?.earliestMatchedStart
  return (start?.includes('T') && zonedTimeOfDay(start, timeZone)) || AFTER_EVERY_CLOCK
}

const compare = <T extends string | number>(a: T, b: T) => (a < b ? -1 : Number(a > b))

/** By day, then by the time planned or the first start of a member, then in the order they were made. */
export function sortTeamPlansByClock<T extends TeamPlanOfDay>(
  plans: readonly T[],
  timeZone?: string | null,
): T[] {
  const keyed = plans.map((plan) => {
    const created = momentMillis(plan.rawTeam?.createdAt)
    return { plan, clock: startClock(plan, timeZone), created: Number.isNaN(created) ? Infinity : created }
  })
  keyed.sort(
    (a, b) =>
      compare(a.plan.date, b.plan.date) ||
      compare(a.clock, b.clock) ||
      compare(a.created, b.created) ||
      Number(a.plan.id) - Number(b.plan.id),
  )
  return keyed.map(({ plan }) => plan)
}

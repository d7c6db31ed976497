/*
 * Turns the sport names that users, plans and devices write into a sport type, a Chinese label and
 * a kind of training. Sport names are trimmed and matched by key and then by alias, with OTHER as
 * the fallback. Names of sub-sports first go through `canonicalName`, so that spelling variants
 * meet in one form before the label and kind tables are searched. The kind of training is taken
 * from the most specific name and falls back to the sport. The tables are built once when the
 * module loads and aren't changed by the functions here.
 */
import { trimmedText } from '@/lib/checks'

/** The names of all sports, and how each counts as training */

type MaybeText = string | null | undefined

// ---- Sports ----

export const SPORT_TYPES = [
  { key: 'RUN', labelZh: '跑步', icon: '🏃', aliases: ['跑步', 'running', 'run'] },
  { key: 'RIDE', labelZh: '骑行', icon: '🚴', aliases: ['骑行', 'cycling', 'ride', 'bike'] },
  { key: 'STRENGTH', labelZh: '力量训练', icon: '💪', aliases: ['力量训练', 'strength', 'gym', 'lift'] },
  { key: 'SWIM', labelZh: '游泳', icon: '🏊', aliases: ['游泳', 'swim', 'swimming'] },
  { key: 'OTHER', labelZh: '其他', icon: '🏃', aliases: ['其他', 'other'] },
] as const

/**
 * Derived from the table, so a sport added there extends both types, and `KIND_BY_SPORT` then
 * fails to compile until the sport has a kind.
 */
export type SportTypeInfo = (typeof SPORT_TYPES)[number]
export type SportType = SportTypeInfo['key']

const sportsByKey = new Map<string, SportTypeInfo>(SPORT_TYPES.map((sport) => [sport.key, sport]))
/**
 * Keys are lower-cased here, so lookups must lower-case the name too. An alias listed under two
 * sports would belong to the later one.
 */
const sportsByAlias = new Map<string, SportTypeInfo>(
  SPORT_TYPES.flatMap((sport) => sport.aliases.map((alias) => [alias.toLowerCase(), sport] as const)),
)

/**
 * Keys must be lower case with underscores, because `subSportLabel` searches in that form; a key
 * such as "Trail Running" would never be found.
 */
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

/**
 * "Trail-Running" becomes TRAIL_RUNNING and then trail_running, which gives 越野跑. `canonicalName`
 * is declared further down, so this mustn't be called while the module is still loading.
 */
const subSportLabel = (name: MaybeText) => SUB_SPORT_LABELS.get(canonicalName(name).toLowerCase())

/** Devices write the same sport as "Trail Running", trail-running or TRAIL_RUNNING. */
const canonicalName = (name: MaybeText): string =>
  trimmedText(name)
    .toUpperCase()
    .replace(/[\s-]+/g, '_')

/**
 * "Bike" is no key, but its alias gives RIDE; a blank or unknown name gives OTHER. The `!` holds
 * as long as the table keeps its OTHER entry.
 */
export function sportTypeInfo(sport: MaybeText): SportTypeInfo {
  const name = trimmedText(sport)
  return (
    sportsByKey.get(name.toUpperCase()) ?? sportsByAlias.get(name.toLowerCase()) ?? sportsByKey.get('OTHER')!
  )
}

export const normalizeSportType = (sport: MaybeText): SportType => sportTypeInfo(sport).key
export const sportTypeLabel = (sport: MaybeText): string => sportTypeInfo(sport).labelZh

/** The label of a sport, or of the more specific one that a device names; an unknown name stays as it is. */
export function sportLabel(sport: MaybeText): string {
  const name = trimmedText(sport)
  // A blank name gets the label of OTHER, whereas an unknown one such as "Kayak" is returned
  // trimmed.
  if (!name) return sportTypeLabel(name)
  return (
    sportsByKey.get(name.toUpperCase())?.labelZh ??
    subSportLabel(name) ??
    sportsByAlias.get(name.toLowerCase())?.labelZh ??
    name
  )
}

/**
 * Blank and unknown sports resolve to OTHER, so they pass as well: "gym" with "yoga" gives 瑜伽,
 * while RUN with "yoga" gives null.
 */
export function strengthSubSportLabel(sport: MaybeText, subSport: MaybeText): string | null {
  const key = normalizeSportType(sport)
  return ((key === 'STRENGTH' || key === 'OTHER') && subSportLabel(subSport)) || null
}

// ---- How an activity counts ----

export type TrainingKind = 'running' | 'cross' | 'auxiliary' | 'recovery_other'

/**
 * Names must be in canonical form and the strings must not start or end with white space: the
 * split would then yield an empty name, and `trainingKindOf` would find a kind for activities that
 * have no sub-sport.
 */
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

/**
 * The last resort, for sports whose names say nothing more specific.
 */
const KIND_BY_SPORT: Record<SportType, TrainingKind> = {
  RUN: 'running',
  RIDE: 'cross',
  SWIM: 'cross',
  STRENGTH: 'auxiliary',
  OTHER: 'recovery_other',
}

/**
 * TRAIL_RUNNING matches by its ending, but names in _RUN must be listed one by one. Plain RUN
 * doesn't match and gets its kind from the sport.
 */
const RUNNING_NAME = /RUNNING|^(?:ULTRA|VIRTUAL|OBSTACLE)_RUN$/

/** The most specific name decides if it is known, else the sport. */
export function trainingKindOf(
  sport: MaybeText,
  subSport?: MaybeText,
  finerSubSport?: MaybeText,
): TrainingKind {
  // The finer name replaces the other unless it is blank. If it is unknown, the coarser sub-sport
  // isn't tried; the sport decides.
  const name = canonicalName(finerSubSport) || canonicalName(subSport)
  const kind = kindsByName.get(name)
  if (kind) return kind
  if (RUNNING_NAME.test(name)) return 'running'
  // The sport itself may be a name from the kind table: HIKING gives cross here, although as a
  // sport type it would count as OTHER and so as recovery_other.
  return kindsByName.get(canonicalName(sport)) ?? KIND_BY_SPORT[normalizeSportType(sport)]
}

/** A planned session that has neither a sport nor a `conditioningKind` is a run. */
export const isPlannedRun = (details: {
  /**
   * Null and an empty string are read as RUN, but the conditioning kind is looked up first: CORE
   * without a type is auxiliary, so not a run.
   */
  activityType?: string | null
  conditioningKind?: string | null
}): boolean => trainingKindOf(details.activityType || 'RUN', details.conditioningKind) === 'running'

export const isCrossTrainingKind = (sport: MaybeText, subSport?: MaybeText): boolean =>
  trainingKindOf(sport, subSport) === 'cross'

/** Watches also record health data and sitting, which aren't training. */
export const isTrainingType = (sport: MaybeText): boolean =>
  !['HEALTH_MONITOR', 'SEDENTARY'].includes(canonicalName(sport))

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

/**
 * Compares exactly, unlike `strengthCategoryLabel`, which trims and ignores case: "core" has a
 * label but fails this guard.
 */
export const isStrengthCategory = (value: unknown): value is StrengthCategory =>
  STRENGTH_CATEGORIES.some(({ key }) => key === value)

export type ActivityIcon = 'dumbbell' | 'bike' | 'waves' | 'heart-pulse' | 'footprints' | 'activity'

export interface ActivityKind {
  icon: ActivityIcon
  label: string
}

const UNKNOWN: ActivityKind = { icon: 'activity', label: '训练' }

/** The first match counts. English words match only as a whole, so that "score" isn't taken for core training. */
const KINDS: [RegExp, ActivityKind][] = [
  [
    /\b(strength|gym|conditioning|lift|core|hiit|pilates|mobility|power|agility|plyo|plyometric|tabata|metcon|training|fitness_equipment)\b|力量|体能|核心|深蹲|健身|举重|抗阻/i,
    { icon: 'dumbbell', label: '力量' },
  ],
  [
    /\b(ride|bike|biking|cycling|bmx|mtb|cyclocross|virtual_ride|indoor_cycling)\b|骑行|单车|自行车/i,
    { icon: 'bike', label: '骑行' },
  ],
  [
    /\b(swim|swimming|lap_swimming|open_water_swimming)\b|游泳|泳池|公开水域/i,
    { icon: 'waves', label: '游泳' },
  ],
  [
    /\b(elliptical|cardio|indoor_cardio|rowing|indoor_rowing|stair|stair_climbing|aerobic)\b|椭圆机|有氧|划船|爬楼|登阶|操课/i,
    { icon: 'heart-pulse', label: '有氧' },
  ],
  [
    /\b(run|running|treadmill|track|trail|ultra_run|virtual_run|indoor_running)\b|跑|田径/i,
    { icon: 'footprints', label: '跑步' },
  ],
]
const INDOORS = /treadmill|indoor|室内|跑步机/i

/** The device's type counts more than the runner's title: a run called "Tempo training" stays a run. */
export function classifyActivityKind(activity: {
  sportType?: string | null
  activityType?: string | null
  name?: string | null
}): ActivityKind {
  const { sportType, activityType, name } = activity
  const everything = [sportType, activityType, name].filter((text) => text?.trim()).join(' ')
  for (const text of [sportType, activityType, everything]) {
    const kind = text && KINDS.find(([words]) => words.test(text))?.[1]
    if (!kind) continue
    return kind.icon === 'footprints' && INDOORS.test(everything) ? { ...kind, label: '室内跑' } : kind
  }
  return UNKNOWN
}

import { type IntensityZone } from '@/lib/api/records'
import { trimmedText } from '@/lib/checks'
import { zoneIntensityClass } from '../zones/anchors'

/** Names and numbers of the intensity zones */

type MaybeText = string | null | undefined

export const ZONE_KEYS = [
  'Z1',
  'Z2',
  'Z3',
  'Z4',
  'Z5',
  'Z6',
  'Z7',
] as const satisfies readonly IntensityZone[]

/** By the intensity type of a step */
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

/** If a repeat is at least this long, the hardest repeat gives the session its main zone. */
export const KEY_REP_MIN_KM = 0.4

/** Empty for an unknown zone or table. */
export function zoneName(zone: MaybeText, table: MaybeText): string {
  const names: readonly string[] | undefined = ZONE_NAMES[table as ZoneTable]
  return names?.[ZONE_KEYS.indexOf(zone as IntensityZone)] ?? ''
}

/** Sessions without a sport count as runs. */
export const zoneNameForSport = (zone: MaybeText, sport?: MaybeText): string =>
  zoneName(zone, ZONE_TABLE_BY_SPORT[sport || 'RUN'])

export function zoneFromRunningName(name: MaybeText): IntensityZone | undefined {
  const index = (ZONE_NAMES.RUNNING_PACE as readonly string[]).indexOf(trimmedText(name))
  return ZONE_KEYS[index]
}

/** 3 for Z3, 0 without a zone, -1 for Zx */
export function zoneNumber(zone: MaybeText): number {
  const number = Number(trimmedText(zone).slice(1))
  return Number.isNaN(number) ? -1 : number
}

/** Replaces zone keys by their names: "Z2 有氧基础跑" becomes "有氧基础跑". */
export function rewriteZoneNames(text: MaybeText, sport?: MaybeText): string {
  return ZONE_KEYS.reduce((rewritten, zone) => {
    const name = zoneNameForSport(zone, sport)
    return name ? rewritten.replace(new RegExp(`${zone}(?:[ \\t\\u3000]*${name})?`, 'g'), name) : rewritten
  }, text ?? '')
}

export const zoneCssVar = (zone: MaybeText): string =>
  `--intensity-${zoneIntensityClass(trimmedText(zone).toUpperCase())}`

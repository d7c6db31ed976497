/*
 * Turns an injury's site into spots for the body map. A record without a region code is first
 * compared with the names on the map; otherwise the region comes from its code or from words in
 * the text, and then part and side are added. One injury can give two spots, or none if no region
 * is found.
 */
import type { InjuryRecord } from '@/lib/api/injuries'
import { INJURY_SITE_PARTS, type InjuryRegion } from './injury.ts'
import { SPOT_TARGETS, type BodySpot } from './spots.ts'

/** Where an injury lies on the body map, even if the runner typed its site. */

const SITE_WORDS: readonly (readonly [InjuryRegion, ...string[]])[] = [
  ['SHIN', '小腿', '胫骨'],
  ['THIGH', '大腿', '腘绳肌', '股四头'],
  ['KNEE', '膝', '髌', '髂胫束'],
  ['ANKLE', '踝', '跟腱'],
  ['FOOT', '足', '脚'],
  ['HIP', '髋', '臀', '坐骨', '腹股沟'],
  ['BACK', '腰', '背', '骶髂'],
  ['UPPER', '肩', '颈', '臂', '胸', '手'],
]

/** 右膝 of 右膝 · 膝外侧（髂胫束） */
export const shortSite = (site: string): string => site.split(' · ')[0]!

type Site = Pick<InjuryRecord, 'bodySite' | 'bodyRegion' | 'bodyPart' | 'side'>

export function injuryRegionOf({ bodyRegion, bodySite }: Site): InjuryRegion | null {
  const region = bodyRegion?.trim().toUpperCase()
  // The first matching row wins, so 脚踝 becomes ANKLE although it also contains 脚, a word of FOOT.
  const found =
    SITE_WORDS.find(([known]) => known === region) ??
    SITE_WORDS.find(([, ...words]) => words.some((word) => bodySite.includes(word)))
  return found?.[0] ?? null
}

function sidesOf({ side, bodySite }: Site): BodySpot['side'][] {
  if (side === 'BOTH' || /双|两/.test(bodySite)) return ['LEFT', 'RIGHT']
  if (side === 'LEFT' || side === 'RIGHT') return [side]
  if (bodySite.includes('左')) return ['LEFT']
  // A null side is kept, and the map then marks both sides.
  return [bodySite.includes('右') ? 'RIGHT' : null]
}

const TARGETS = Object.values(SPOT_TARGETS).flat()

/** Empty if the site isn't on the map */
export function injurySpots(site: Site): BodySpot[] {
  // 左胫骨 gets the shin bone's own spot here; the word search would find just SHIN, without a part,
  // which the map shows as 小腿.
  const target = site.bodyRegion ? undefined : TARGETS.find(({ name }) => name === site.bodySite)
  if (target) return [target.spot]
  const region = injuryRegionOf(site)
  if (!region) return []
  const named = INJURY_SITE_PARTS[region].find((known) => site.bodySite.includes(known))
  // Without this, 左手腕 would have no part and be marked at the first UPPER place, the chest.
  const isOfArm = region === 'UPPER' && /[手肘腕]/.test(site.bodySite)
  const part = site.bodyPart || named || (isOfArm ? '手臂' : undefined)
  return sidesOf(site).map((side) => ({ region, side, ...(part && { part }) }))
}

import type { TrainingSegment } from '@/lib/api/segments'

/** What a segment is called: by the runner's team, or else by whoever created it */

const NUMBER = String.raw`(\d+(?:\.\d+)?)\s*`
const KILOMETRES = new RegExp(String.raw`${NUMBER}km\b`, 'gi')
const METRES = new RegExp(String.raw`${NUMBER}m\b`, 'g')

export const segmentNameWithUnits = (name: string | null | undefined) =>
  name
    ? name
        .replace(KILOMETRES, (_, number: string) => `${Number(number)} 公里`)
        .replace(METRES, (_, number: string) => `${Number(number)} 米`)
    : '赛段'

export const segmentDisplayName = (
  segment: Pick<TrainingSegment, 'name' | 'displayName'> | null | undefined,
) => segment?.displayName?.trim() || segmentNameWithUnits(segment?.name)

import type { SegmentKind } from '@/lib/api/segments'

/** The kinds of ground by which segments are filtered. Many segments have no kind. */
const TERRAINS = [
  { value: 'all', label: '全部', kind: null },
  { value: 'track', label: '跑道', kind: 'TRACK_400' },
  { value: 'flat', label: '平路', kind: 'FLAT' },
  { value: 'hill', label: '爬坡', kind: 'HILL' },
] as const satisfies readonly { value: string; label: string; kind: SegmentKind | null }[]
export type Terrain = (typeof TERRAINS)[number]['value']

interface OfKind {
  kind?: SegmentKind | null
}

export function filterByTerrain<T>(
  list: readonly T[],
  terrain: Terrain,
  segmentOf: (one: T) => OfKind,
): readonly T[] {
  const wanted = TERRAINS.find(({ value }) => value === terrain)!.kind
  return wanted ? list.filter((one) => segmentOf(one).kind === wanted) : list
}

/** Each chip has the number of segments that it shows. Empty if there is nothing to choose. */
export function terrainChips<T>(list: readonly T[], segmentOf: (one: T) => OfKind) {
  const chips = TERRAINS.flatMap(({ value, label }) => {
    const count = filterByTerrain(list, value, segmentOf).length
    return count || value === 'all' ? [{ value, label: `${label} ${count}` }] : []
  })
  return chips.length > 1 ? chips : []
}

import { API_BASE_URL } from '@/lib/host/api-base'
import { isRecord } from '@/lib/checks'
import type { LngLatPoint } from '../coordinates'
import { decodePolylineLngLat } from '../polyline'

/** Roads from large to small, then bridges, parks, and fine lines such as contours */
const LAYERS = ['avenues', 'streets', 'lanes', 'paths', 'bridges', 'parks', 'contours'] as const
type Layer = (typeof LAYERS)[number]

/**
 * The file with the streets and waters of our own map. Lines are encoded polylines, all positions are WGS-84, and every
 * field is optional. `water` has the shores of each lake or river: one closed line for a lake, two banks in the same
 * direction for a river.
 */
export type MapBackgroundFile = Partial<Record<Layer, string[]>> & {
  water?: string[][]
  places?: [name: string, longitude: number, latitude: number][]
}

type Lines = LngLatPoint[][]

export type MapBackground = Record<Layer, Lines> & {
  water: Lines[]
  places: { name: string; position: LngLatPoint }[]
}

const FILE_URL: string = import.meta.env.VITE_MAP_BACKGROUND_URL ?? `${API_BASE_URL}/map-background`

let reading: Promise<MapBackground | null> | null = null

/**
 * Loaded once for each page. Null if there is no file or it failed to load: maps then show no streets. After a failure
 * the next map tries again.
 */
export const loadMapBackground = () =>
  (reading ??= readBackground().catch(() => {
    reading = null
    return null
  }))

async function readBackground(): Promise<MapBackground | null> {
  if (!FILE_URL) return null
  const answer = await fetch(FILE_URL)
  if (!answer.ok) throw new Error(`No map background: ${answer.status}`)
  return parseBackground(await answer.json())
}

/** Leaves out entries that can't be drawn */
export function parseBackground(file: unknown): MapBackground {
  const fields = isRecord(file) ? file : {}
  const layers = Object.fromEntries(LAYERS.map((layer) => [layer, linesOf(fields[layer])]))
  return {
    ...(layers as Record<Layer, Lines>),
    water: list(fields.water)
      .map(linesOf)
      .filter((shores) => shores.length),
    places: list(fields.places).flatMap((place) => {
      const [name, longitude, latitude] = list(place)
      return typeof name === 'string' && typeof longitude === 'number' && typeof latitude === 'number'
        ? [{ name, position: [longitude, latitude] as LngLatPoint }]
        : []
    }),
  }
}

const list = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

const linesOf = (value: unknown): Lines =>
  list(value)
    .map((text) => (typeof text === 'string' ? decodePolylineLngLat(text) : []))
    .filter((line) => line.length > 1)

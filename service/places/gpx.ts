/*
 * Picks track and route points out of GPX text with regular expressions, in the order of the text.
 * A point without usable coordinates is left out, while one without a readable height stays, with
 * null.
 */
import type { Position } from '../runs/city.ts'

/** Reads the course of a race from a GPX file. Times are ignored. */

export interface CoursePoint {
  position: Position
  height: number | null
}

const POINT = /<(?:trkpt|rtept)\b([^>]*?)(?:\/>|>([\s\S]*?)<\/(?:trkpt|rtept)>)/g
const numberIn = (text: string | undefined, pattern: RegExp) => Number(pattern.exec(text ?? '')?.[1] ?? NaN)

export function parseGpx(text: string): CoursePoint[] {
  return [...text.matchAll(POINT)].flatMap(([, attributes, inner]) => {
    const latitude = numberIn(attributes, /\blat="([^"]+)"/)
    const longitude = numberIn(attributes, /\blon="([^"]+)"/)
    const height = numberIn(inner, /<ele>\s*([-\d.]+)/)
    // Written as negations so that NaN, which `numberIn` gives for a missing attribute, is
    // rejected too.
    if (!(Math.abs(latitude) <= 90) || !(Math.abs(longitude) <= 180)) return []
    return [{ position: [longitude, latitude] as Position, height: Number.isFinite(height) ? height : null }]
  })
}

export const gpxName = (text: string) => /<name>\s*(?:<!\[CDATA\[)?([^<\]]+)/.exec(text)?.[1]?.trim() ?? ''

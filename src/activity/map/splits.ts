import type { SlopeSpan } from '../chart/slopes'
import type { SampleSpan } from '@/training/track'

/** How a track is cut into stretches of one colour each. Neighbours share a sample, so that the line has no gaps. */

function cutAt(cuts: readonly number[], last: number): SampleSpan[] {
  const spans: SampleSpan[] = []
  let from = 0
  for (const to of [...cuts, last]) {
    if (to <= from) continue
    spans.push({ from, to })
    from = to
  }
  return spans
}

export function splitEvenly(count: number, parts: number): SampleSpan[] {
  const last = count - 1
  const cuts = Array.from({ length: parts - 1 }, (_, cut) => Math.round((last * (cut + 1)) / parts))
  return cutAt(cuts, last)
}

/**
 * Cuts a track into parts of equal distance, as far as the samples allow; if the distance isn't known, into parts with
 * equally many samples.
 */
export function splitByDistance(distance: Float64Array, most: number): SampleSpan[] {
  const last = distance.length - 1
  const parts = Math.min(most, last)
  const [start, end] = [distance[0]!, distance[last]!]
  if (!(end > start)) return splitEvenly(distance.length, parts)

  const cuts: number[] = []
  let index = 0
  for (let part = 1; part < parts; part += 1) {
    const goal = start + ((end - start) * part) / parts
    while (index < last && distance[index]! < goal) index += 1
    cuts.push(index)
  }
  return cutAt(cuts, last)
}

/** If a stretch begins one sample after the end of the previous one, it is extended back to that end. */
export function joinNeighbours<Stretch extends { span: SampleSpan }>(stretches: readonly Stretch[]) {
  let reached = 0
  return stretches.map((stretch): Stretch => {
    const { from, to } = stretch.span
    const isNext = from - reached === 1
    const span = { from: isNext ? reached : from, to }
    reached = to
    return { ...stretch, span }
  })
}

/** Every climb and descent, and the parts before, between and after them */
export function gradeSections(count: number, slopes: readonly SlopeSpan[]) {
  const sections: { span: SampleSpan; slope?: SlopeSpan }[] = []
  let reached = 0
  const fillUntil = (to: number) => {
    if (to > reached) sections.push({ span: { from: reached, to } })
  }
  for (const section of joinNeighbours(slopes.map((slope) => ({ span: slope, slope })))) {
    fillUntil(section.span.from)
    sections.push(section)
    reached = section.span.to
  }
  fillUntil(count - 1)
  return sections
}

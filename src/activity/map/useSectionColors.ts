import { computed } from 'vue'
import { useChartInk } from '@/charts'
import { mixOnPaper } from '@/maps/panel/paper/ink'
import type { ChartFocus } from '../chart/focus'
import type { SampleSpan } from '@/training/track'
import type { RouteSection } from './sections'

/** How much of its colour a section keeps if it isn't selected */
const FADED = 0.25

const overlap = (one: SampleSpan, other: SampleSpan) => one.from <= other.to && other.from <= one.to

/** A selection on the chart keeps its colours on the map; everything else steps back. */
export function useSectionColors(sections: () => readonly RouteSection[], focus: ChartFocus) {
  const ink = useChartInk()
  return computed(() => {
    const { brushed } = focus
    const { color: resolve } = ink.value
    const isFaded = ({ span }: RouteSection) =>
      brushed.length > 0 && !brushed.some((selected) => overlap(selected, span))
    return sections().map((section) =>
      isFaded(section)
        ? mixOnPaper(resolve(section.color), resolve('--background'), FADED)
        : `var(${section.color})`,
    )
  })
}

import { computed } from 'vue'
import { useChartInk } from '@/charts'
import { mixOnPaper } from '@/maps/panel/paper/ink'
import type { ChartFocus } from '../chart/focus'
import type { SampleSpan } from '@/training/track'
import type { RouteSection } from './sections'

/** How much of its colour a faded section keeps */
const FADED = 0.25

const overlap = (one: SampleSpan, other: SampleSpan) => one.from <= other.to && other.from <= one.to

/** While something is selected on the chart, sections of the map that don't belong to it are faded. */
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

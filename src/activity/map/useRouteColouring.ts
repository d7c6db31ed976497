import { computed, ref, shallowRef, watch } from 'vue'
import { stretchAt, type ChartedActivity } from '../chart/figures'
import type { ChartFocus } from '../chart/focus'
import { gradeColouring } from './grades'
import { heartRateColouring, paceColouring } from './measures'
import type { Colouring, RouteSection } from './sections'
import { intensityColouring, structureColouring } from './segments'

/**
 * How the route is coloured, and which of its sections is selected or under the pointer. Choosing a section on the map
 * zooms the chart to it; pointing at one moves the chart's cursor.
 */
export function useRouteColouring(activity: () => ChartedActivity, focus: ChartFocus) {
  const colourings = computed(() =>
    [structureColouring, intensityColouring, paceColouring, heartRateColouring, gradeColouring].map(
      (colouringOf) => colouringOf(activity()),
    ),
  )
  const chosen = ref<Colouring['key']>('structure')
  const colouring = computed(() => {
    const possible = colourings.value.filter(({ missing }) => !missing)
    const empty = colourings.value.find(({ key }) => key === 'intensity')!
    return possible.find(({ key }) => key === chosen.value) ?? possible[0] ?? empty
  })
  const sections = computed(() => colouring.value.sections())

  // Another colouring has other sections, so `present` ignores a section that is no longer among them.
  const selected = shallowRef<RouteSection | null>(null)
  const hovered = shallowRef<RouteSection | null>(null)
  const present = (section: RouteSection | null) =>
    section && sections.value.includes(section) ? section : null

  function select(section: RouteSection | undefined) {
    selected.value = section ?? null
    if (!section) return
    const { seconds } = activity().track
    focus.visible = { min: seconds[section.span.from]!, max: seconds[section.span.to]! }
  }
  /** Moves the chart's cursor to the middle of the section. */
  function hover(section: RouteSection | undefined) {
    hovered.value = section ?? null
    focus.hovered = section ? (section.span.from + section.span.to) >> 1 : null
  }

  watch(
    () => focus.picked,
    (picked) => {
      selected.value = (picked && stretchAt(sections.value, picked.sample)) ?? null
    },
  )
  watch(
    () => focus.located,
    (located) => {
      if (!located) return
      chosen.value = 'grade'
      selected.value = sections.value.find(({ slope }) => slope?.from === located.slope.from) ?? null
    },
  )

  return {
    colourings,
    chosen,
    colouring,
    sections,
    selected: computed(() => present(selected.value)),
    hovered: computed(() => present(hovered.value)),
    select,
    hover,
  }
}

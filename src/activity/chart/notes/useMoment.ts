import { computed, shallowRef } from 'vue'
import type { TrainNote } from '@/lib/api/schedule'
import { stretchAt, type ChartFigures } from '../figures'
import { nearestSample } from '../samples'
import { valueText } from '../series'
import type { ChartLanes } from '../useChartLanes'

interface Moment {
  offsetSeconds: number
  /** What was written there, when that is being changed */
  note: TrainNote | null
}

/** The one moment that the runner looks at more closely, with what the shown lanes measured there. */
export function useMoment(figures: () => ChartFigures, { shown, equivalents }: ChartLanes) {
  const moment = shallowRef<Moment | null>(null)
  const sample = computed(() =>
    moment.value ? nearestSample(figures().track.seconds, moment.value.offsetSeconds) : null,
  )
  const readings = computed(() => {
    const at = sample.value
    if (at === null) return []
    const measured = shown.value.filter(({ values }) => !Number.isNaN(values[at]))
    const equivalent = stretchAt(equivalents.value, at)
    return measured.flatMap((series) => {
      const { key, name, color, write, unit } = series
      const reading = { name, color, text: valueText(series, at) }
      if (key !== 'pace' || !equivalent) return reading
      return [reading, { name: '等强配速', color: '--phase-4', text: write(equivalent.value) + unit }]
    })
  })
  return {
    moment,
    sample,
    readings,
    openAt: (at: number) => {
      moment.value = { offsetSeconds: Math.round(figures().track.seconds[at]!), note: null }
    },
    openNote: (note: TrainNote) => {
      moment.value = { offsetSeconds: note.offsetSeconds, note }
    },
    close: () => {
      moment.value = null
    },
  }
}

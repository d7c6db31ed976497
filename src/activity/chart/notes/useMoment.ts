import { computed, ref } from 'vue'
import { useUnsavedWork } from '@/lib/form'
import type { TrainNote } from '@/lib/api/schedule'
import { stretchAt, type ChartFigures } from '../figures'
import { nearestSample } from '../samples'
import { valueText } from '../series'
import type { ChartLanes } from '../useChartLanes'
import { isNoteChanged, noteDraftOf, type NoteDraft } from './notes'

/** A note that is being written or changed */
export interface NoteInProgress {
  offsetSeconds: number
  note: TrainNote | null
  draft: NoteDraft
}

export interface LaneReading {
  name: string
  color: string
  text: string
}

/**
 * The moment selected in the chart, with the values of the shown lanes there, and the note that is being written. A
 * note with changes keeps its own moment if another one is selected.
 */
export function useSelectedMoment(
  figures: () => ChartFigures,
  { shown, equivalents }: ChartLanes,
  trainId?: number,
) {
  /** Seconds since the start */
  const moment = ref<number | null>(null)
  const writing = ref<NoteInProgress | null>(null)
  const hasWords = () => writing.value !== null && isNoteChanged(writing.value.draft, writing.value.note)
  const unsaved = useUnsavedWork<NoteInProgress | null>({
    name: trainId ? `note:${trainId}` : null,
    read: () => (hasWords() ? writing.value : null),
    restore: (typed) => {
      writing.value = typed
    },
  })

  const sample = computed(() =>
    moment.value === null ? null : nearestSample(figures().track.seconds, moment.value),
  )
  const readings = computed((): LaneReading[] => {
    const at = sample.value
    if (at === null) return []
    const measured = shown.value.filter(({ values }) => !Number.isNaN(values[at]))
    const pace = measured.find(({ key }) => key === 'pace')
    const equivalent = pace && stretchAt(equivalents.value, at)
    const leading = pace ? [pace, ...measured.filter((series) => series !== pace)] : measured
    return [
      ...leading.map((series) => ({ ...series, text: valueText(series, at) })),
      ...(equivalent
        ? [{ name: '等强配速', color: '--phase-4', text: pace.write(equivalent.value) + pace.unit }]
        : []),
    ]
  })

  /** Selects another moment, or none; an editor without changes is closed. */
  function look(seconds: number | null) {
    moment.value = seconds
    if (!hasWords()) writing.value = null
  }
  function write(offsetSeconds: number, note: TrainNote | null = null) {
    moment.value = offsetSeconds
    writing.value = { offsetSeconds, note, draft: noteDraftOf(note) }
  }
  /** Closes selection and editor without asking */
  function finish() {
    moment.value = null
    writing.value = null
    unsaved.end()
  }
  return {
    unsaved,
    moment,
    writing,
    sample,
    readings,
    lookAt: (at: number) => look(Math.round(figures().track.seconds[at]!)),
    lookAway: () => look(null),
    write,
    async openNote(note: TrainNote) {
      const isOpen = writing.value?.note?.id === note.id
      if (!isOpen && (await unsaved.mayClose())) write(note.offsetSeconds, note)
    },
    finish,
    async close() {
      if (await unsaved.mayClose()) finish()
    },
  }
}

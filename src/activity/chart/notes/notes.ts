import type { TrainNote } from '@/lib/api/schedule'
import { parseTypedNumber } from '@/lib/typed-text'

/** What a runner noted at a moment: a text, and figures that the runner named */

type Metric = NonNullable<TrainNote['metrics']>[number]

/** A note that is being written: its numbers may still be text. */
export interface NoteDraft {
  note: string
  metrics: { label: string; value: string | number }[]
}

export const noteDraftOf = (note: TrainNote | null): NoteDraft => ({
  note: note?.note ?? '',
  metrics: (note?.metrics ?? []).map((metric) => ({ ...metric })),
})

const contentKey = ({ note, metrics }: NoteDraft) =>
  JSON.stringify([note, metrics.filter(({ label, value }) => label || value !== '')])

/** Whether closing the editor would lose something */
export const isNoteChanged = (draft: NoteDraft, note: TrainNote | null) =>
  contentKey(draft) !== contentKey(noteDraftOf(note))

const numberOf = (value: string | number) => parseTypedNumber(String(value))

/** The name of the first named figure whose typed value isn't a number */
export const invalidFigure = ({ metrics }: NoteDraft): string | undefined =>
  metrics
    .find(({ label, value }) => label.trim() && String(value).trim() && !Number.isFinite(numberOf(value)))
    ?.label.trim()

/** What is sent, or null if there is nothing to send. A figure needs a name and a number. */
export function noteContentOf({ note, metrics }: NoteDraft): Pick<TrainNote, 'note' | 'metrics'> | null {
  const text = note.trim()
  const kept = metrics
    .map(({ label, value }): Metric => ({ label: label.trim(), value: numberOf(value) }))
    .filter(({ label, value }) => label && Number.isFinite(value))
  return text || kept.length ? { note: text || null, metrics: kept.length ? kept : null } : null
}

export const metricTexts = ({ metrics }: TrainNote): string[] =>
  (metrics ?? []).map(({ label, value }) => `${label} ${value}`)

const LONGEST_LABEL = 10

function shorten(text: string): string {
  const line = text.replace(/\s+/g, ' ').trim()
  return line.length > LONGEST_LABEL ? `${line.slice(0, LONGEST_LABEL)}…` : line
}

/** The lines on the note's pin, shortened */
export const pinLines = (note: TrainNote): string[] => {
  const lines = [note.note ?? '', ...metricTexts(note)].map(shorten).filter(Boolean)
  return lines.length ? lines : ['标注']
}

/*
 * Reads, saves and deletes the notes of an activity. Reads and writes use the same key, so a write
 * marks as outdated what the lists show. Saving compares three versions of a note, the one opened,
 * the one typed and the one now stored, and asks the runner only where they conflict. If an answer
 * is lost, the stored list tells whether the write took effect.
 */
import { computed } from 'vue'
import { answerWith, dataOf } from '@/lib/requests/envelope'
import { invalidate, useRead } from '@/lib/requests/read'
import { scheduleApi, trainingKeys, type TrainNote } from '@/lib/api/schedule'
import { useWrite } from '@/lib/requests/write'
import { askToOverwrite, conflictingFields, isSame, mergeFields, type UnsavedWork } from '@/lib/form'
import { activityKeyForSubject, requestsFor, useSubject } from '@/training/reading'

const notesKey = (trainId: number | undefined) => trainingKeys.activity(trainId ?? null, 'notes')

/**
 * Without an id the key holds null and `when` holds the read back, which is why `trainId()!` is
 * sound.
 */
function useStored(trainId: () => number | undefined) {
  const subject = useSubject()
  return useRead(
    () => activityKeyForSubject(notesKey(trainId()), subject),
    () => requestsFor(subject).notes(trainId()!),
    { when: () => trainId() !== undefined },
  )
}
/** The notes of an activity; empty until they have loaded, and without an id */
export function useActivityNotes(trainId: () => number | undefined) {
  const { data } = useStored(trainId)
  return computed(() => data.value ?? [])
}

type Content = Omit<TrainNote, 'id'>

const listNotes = (trainId: number) => dataOf(scheduleApi.listTrainNotes(trainId))
/**
 * Drops the id and turns omitted parts into null, so that a missing figure list and a null one
 * compare as equal.
 */
const contentOf = ({ offsetSeconds, note = null, metrics = null }: Content): Content => ({
  offsetSeconds,
  note,
  metrics,
})
const isSameNote = (one: Content, other: Content) => isSame(contentOf(one), contentOf(other))
const PART_NAMES = { note: '文字', metrics: '自定义数据' }

/** Creates a note, or changes `opened`, which is the note as it was when its editor opened. */
export function useNoteSaving(trainId: () => number, form: UnsavedWork) {
  const { data } = useStored(trainId)
  return form.useWrite(
    (note: Content, opened: TrainNote | null) =>
      opened ? scheduleApi.updateTrainNote(opened.id, note) : scheduleApi.createTrainNote(trainId(), note),
    {
      failed: '保存失败',
      touches: () => [notesKey(trainId())],
      quiet: true,
      needsRecord: true,
      async overLatest(note, opened) {
        const stored = opened && (await listNotes(trainId())).find(({ id }) => id === opened.id)
        // A note that was deleted elsewhere is created again.
        if (!stored) return [note, null]
        const now = contentOf(stored)
        // If the stored note is what this form last sent without an answer, nobody else has changed it.
        const sent = form.lost.value?.sent[0] as Content | undefined
        // Taking the stored note as the base keeps the runner from being asked about their own
        // earlier attempt.
        const before = contentOf(sent && isSameNote(sent, now) ? now : opened)
        const conflicts = conflictingFields(note, before, now)
        if (conflicts.length) {
          // Refreshes the list before asking, so the newer version appears even if the runner
          // declines.
          void invalidate(...notesKey(trainId()))
          if (!(await askToOverwrite(conflicts.map((part) => PART_NAMES[part as 'note'])))) return null
        }
        // Parts that the runner left alone keep their stored value.
        return [mergeFields(note, before, now), opened]
      },
      known: () => data.value,
      async findSent([sent, opened], isNew) {
        if (opened) return null
        // The lost answer would have held the id, so a created note is recognised by being new and
        // having the same content.
        const created = (await listNotes(trainId())).find((one) => isNew(one) && isSameNote(one, sent))
        return created && answerWith(created)
      },
    },
  )
}

export const useNoteRemoval = (trainId: () => number) =>
  useWrite(scheduleApi.deleteTrainNote, {
    failed: '删除失败',
    touches: () => [notesKey(trainId())],
    // A deletion counts as done once the id is missing from the list, whoever deleted the note.
    isDone: async ([noteId]) => (await listNotes(trainId())).every(({ id }) => id !== noteId),
  })

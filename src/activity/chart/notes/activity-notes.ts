import { computed } from 'vue'
import { unwrapEnvelope } from '@/lib/requests/envelope'
import { useRead } from '@/lib/requests/read'
import { scheduleApi, trainingKeys, type TrainNote } from '@/lib/api/schedule'
import { useWrite } from '@/lib/requests/write'
import { isSame, type Unsaved } from '@/lib/form'
import { activityKeyOf, askedOf, useSubject } from '@/training/reading'

const notesKey = (trainId: number | undefined) => trainingKeys.activity(trainId ?? null, 'notes')

/** What stands at the moments of one activity; nothing for one that isn't stored. */
export function useActivityNotes(trainId: () => number | undefined) {
  const subject = useSubject()
  const { data } = useRead(
    () => activityKeyOf(notesKey(trainId()), subject),
    () => askedOf(subject).notes(trainId()!),
    { when: () => trainId() !== undefined },
  )
  return computed(() => data.value ?? [])
}

type Content = Omit<TrainNote, 'id'>

const listNotes = async (trainId: number) => unwrapEnvelope(await scheduleApi.listTrainNotes(trainId)).data
const isSameNote = (one: Content, other: Content) =>
  (['offsetSeconds', 'note', 'metrics'] as const).every((part) =>
    isSame(one[part] ?? null, other[part] ?? null),
  )

/** Over an earlier one, where its id is given */
export const useNoteSaving = (trainId: () => number, form: Unsaved) =>
  form.useWrite(
    (note: Content, noteId?: number) =>
      noteId ? scheduleApi.updateTrainNote(noteId, note) : scheduleApi.createTrainNote(trainId(), note),
    {
      failed: '保存失败',
      touches: () => [notesKey(trainId())],
      quiet: true,
      needsRecord: true,
      async findLost([sent, noteId], [note]) {
        const written = noteId ? null : (await listNotes(trainId())).find((one) => isSameNote(one, sent))
        return written ? scheduleApi.updateTrainNote(written.id, note) : null
      },
    },
  )

export const useNoteRemoval = (trainId: () => number) =>
  useWrite(scheduleApi.deleteTrainNote, {
    failed: '删除失败',
    touches: () => [notesKey(trainId())],
    isDone: async ([noteId]) => (await listNotes(trainId())).every(({ id }) => id !== noteId),
  })

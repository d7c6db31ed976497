import { computed } from 'vue'
import { scheduleApi, type TrainNote } from '@/lib/api/schedule'
import { unwrapEnvelope } from '@/lib/api/envelope'
import { changed, useRead } from '@/lib/api/read'

const notesKey = (trainId: number | undefined) => ['activity', trainId, 'notes']

/** What stands at the moments of one activity; nothing for one that isn't stored. */
export function useActivityNotes(trainId: () => number | undefined) {
  const { data } = useRead(
    () => notesKey(trainId()),
    () => scheduleApi.listTrainNotes(trainId()!),
    { when: () => trainId() !== undefined },
  )
  return computed(() => data.value?.content ?? [])
}

/** Over an earlier one, where its id is given */
export async function saveNote(trainId: number, note: Omit<TrainNote, 'id'>, noteId?: number) {
  unwrapEnvelope(
    await (noteId ? scheduleApi.updateTrainNote(noteId, note) : scheduleApi.createTrainNote(trainId, note)),
  )
  await changed(...notesKey(trainId))
}

export async function deleteNote(trainId: number, noteId: number) {
  unwrapEnvelope(await scheduleApi.deleteTrainNote(noteId))
  await changed(...notesKey(trainId))
}

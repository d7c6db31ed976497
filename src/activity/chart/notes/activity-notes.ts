import { computed } from 'vue'
import { useRead } from '@/lib/api/read'
import { scheduleApi, trainingKeys, type TrainNote } from '@/lib/api/schedule'
import { useWrite } from '@/lib/api/write'

const notesKey = (trainId: number | undefined) => trainingKeys.activity(trainId ?? null, 'notes')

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
export const useNoteSaving = (trainId: () => number) =>
  useWrite(
    (note: Omit<TrainNote, 'id'>, noteId?: number) =>
      noteId ? scheduleApi.updateTrainNote(noteId, note) : scheduleApi.createTrainNote(trainId(), note),
    { failed: '保存失败', touches: () => [notesKey(trainId())], quiet: true },
  )

export const useNoteRemoval = (trainId: () => number) =>
  useWrite(scheduleApi.deleteTrainNote, { failed: '删除失败', touches: () => [notesKey(trainId())] })
